import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { appLink, isBusy, leaveOpenPages } from '../../domain/home/app_link'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { ActivationModel } from '../../models/camera/activation_model'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { openActivation } from './onboarding_routes'
import { onboardingTexts as texts } from './onboarding_texts'
import { CheckImeiUseCase, codeProblemOf } from './scan/check_imei_use_case'
import { imeiInCode } from './scan/device_code'

/** With the end of its number, which is printed on the device. */
const questionAbout = ({ deviceName, imei }: ActivationModel) => ({
  title: texts.addQuestion(deviceName, imei.slice(-4)),
  message: texts.addHint,
  action: texts.add,
})

export const appLinks = [
  /** The code on a device, read by the phone's own camera. */
  appLink({
    find: ({ href }) => (/^\d+$/.test(href) ? undefined : imeiInCode(href)),
    async open(get, imei, source) {
      const feedback = get(Feedback)
      try {
        const activation = await feedback.whileLoading(get(CheckImeiUseCase).check(imei, false), texts.checking)
        if (source === 'outside' && !(await feedback.dialog(QuestionDialog, questionAbout(activation)))) return
        if (isBusy(get) && !(await leaveOpenPages(get))) return
        const known = get(LocalCamerasUseCase).cameras.find(activation.physicalDeviceIdentifier)
        openActivation(get(Router), activation, known)
      } catch (error) {
        feedback.showFailure(error, texts.codeProblems[codeProblemOf(error)])
      }
    },
  }),
]
