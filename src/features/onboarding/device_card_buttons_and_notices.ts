import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { createLazyComponent } from '../../kernel/lazy_component'
import { Router } from '../../kernel/router'
import { deviceCardSetupTexts as texts } from './card/device_card_setup_texts'
import { DeviceReplacementProgressStore } from './card/device_replacement_progress_store'
import {
  canMovePlanToNewDevice,
  canResumeDeviceSetup,
  MovePlanToNewDeviceButton,
  ResumeDeviceSetupButton,
  resumeDeviceSetup,
  SetDeviceLocationButton,
  shouldAskForDeviceLocation,
} from './card/setup_buttons'
import { deviceActivationRoute } from './onboarding_routes'

const ReplacementStrip = createLazyComponent(() => import('./card/device_replacement_progress_notice'))

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'above',
    key: 'replacement',
    isShown: (camera, { get }) =>
      camera.activeDeviceReplacement !== undefined &&
      get(DeviceReplacementProgressStore).noticeOf(camera) !== undefined,
    changes: get => get(DeviceReplacementProgressStore).changes,
    heightRem: 3,
    Content: ReplacementStrip,
  },
  {
    place: 'button',
    key: 'activate',
    isShown: (camera, { get }) => canResumeDeviceSetup(camera, get),
    Content: ResumeDeviceSetupButton,
    // A tap on the card does the same as its button, because the device has nothing to show before its setup is
    // complete.
    tap: {
      label: name => texts.setupOf(name),
      open: (get, camera) =>
        resumeDeviceSetup(camera, {
          router: get(Router),
          analytics: get(AnalyticsUseCase),
          gatekeeper: get(Gatekeeper),
        }),
      load: () => deviceActivationRoute.load(),
    },
  },
  { place: 'button', key: 'oldPlan', isShown: canMovePlanToNewDevice, Content: MovePlanToNewDeviceButton },
  { place: 'button', key: 'place', isShown: shouldAskForDeviceLocation, Content: SetDeviceLocationButton },
]
