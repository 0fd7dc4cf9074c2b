import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { appLink, isBusy, leaveOpenPages } from '../../domain/home/app_link'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { openActivation } from './onboarding_routes'
import { onboardingTexts as texts } from './onboarding_texts'
import { CheckImeiUseCase, codeProblemOf } from './scan/check_imei_use_case'
import { imeiInCode } from './scan/device_code'

export const appLinks = [
  /** The code on a device, read by the phone's own camera. */
  appLink({
    find: ({ href }) => (/^\d+$/.test(href) ? undefined : imeiInCode(href)),
    async open(get, imei) {
      const feedback = get(Feedback)
      if (isBusy(get) && !(await leaveOpenPages(get))) return
      try {
        const activation = await feedback.whileLoading(get(CheckImeiUseCase).check(imei, false), texts.checking)
        const known = get(LocalCamerasUseCase).cameras.find(activation.physicalDeviceIdentifier)
        openActivation(get(Router), activation, known)
      } catch (error) {
        feedback.showFailure(error, texts.codeProblems[codeProblemOf(error)])
      }
    },
  }),
]
