import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { closeOpenPages, defineDeepLinkHandler, hasOpenPageOrDialog } from '../../domain/home/deep_link_handler'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { ActivationModel } from '../../models/camera/device_activation_model'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { openDeviceActivation } from './onboarding_routes'
import { onboardingTexts as texts } from './onboarding_texts'
import { CheckImeiUseCase, classifyImeiCheckError } from './scan/check_imei_use_case'
import { extractImeiFromQrCode } from './scan/device_code'

/**
 * Returns the question whether to add the device from a link. It contains the last digits of the IMEI, which the user
 * can compare with the number on the device.
 */
const confirmationFor = ({ deviceName, imei }: ActivationModel) => ({
  title: texts.addQuestion(deviceName, imei.slice(-4)),
  message: texts.addHint,
  action: texts.add,
})

export const deepLinkHandlers = [
  /** Handles the link in a device's QR code if the user scans it with the phone's own camera app. */
  defineDeepLinkHandler({
    find: ({ href }) => (/^\d+$/.test(href) ? undefined : extractImeiFromQrCode(href)),
    async open(get, imei, source) {
      const feedback = get(Feedback)
      try {
        const activation = await feedback.whileLoading(get(CheckImeiUseCase).check(imei, false), texts.checking)
        if (source === 'outside' && !(await get(Feedback).dialog(ConfirmationDialog, confirmationFor(activation))))
          return
        if (hasOpenPageOrDialog(get) && !(await closeOpenPages(get))) return
        const listedDevice = get(LocalCamerasUseCase).cameras.find(activation.physicalDeviceIdentifier)
        openDeviceActivation(get(Router), activation, listedDevice)
      } catch (error) {
        // For an unknown IMEI, the error code is the same as for a removed device. So `showFailure` would show the wrong text.
        const problem = texts.codeProblems[classifyImeiCheckError(error)]
        if (AppFailure.from(error).kind !== 'cancelled') feedback.showMessage(problem, { type: 'error' })
      }
    },
  }),
]
