import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { DeviceCardPart } from '../../domain/home/device_card_part'
import { lazyComponent } from '../../kernel/lazy_component'
import { Router } from '../../kernel/router'
import { onboardingCardTexts as texts } from './card/card_texts'
import { ReplacementProgress } from './card/replacement_progress'
import {
  ActivationButton,
  canImportOldPlan,
  canResume,
  ImportPlanButton,
  lacksLocation,
  resumeActivation,
  SetLocationButton,
} from './card/setup_buttons'
import { activationRoute } from './onboarding_routes'

const ReplacementStrip = lazyComponent(() => import('./card/replacement_strip'))
const stripPx = 48

export const deviceCardParts: readonly DeviceCardPart[] = [
  {
    place: 'above',
    key: 'replacement',
    isShown: (camera, { get }) =>
      camera.activeDeviceReplacement !== undefined && get(ReplacementProgress).noticeOf(camera) !== undefined,
    changes: get => get(ReplacementProgress).changes,
    heightPx: textScale => stripPx * textScale,
    Content: ReplacementStrip,
  },
  {
    place: 'button',
    key: 'activate',
    isShown: (camera, { get }) => canResume(camera, get),
    Content: ActivationButton,
    // A tap on the card does the same as its button, because the device has nothing to show before its setup is
    // complete.
    tap: {
      label: name => texts.of(texts.onboardActionContinue, name),
      open: (get, camera) =>
        resumeActivation(camera, {
          router: get(Router),
          analytics: get(AnalyticsUseCase),
          gatekeeper: get(Gatekeeper),
        }),
      load: () => activationRoute.load(),
    },
  },
  { place: 'button', key: 'oldPlan', isShown: canImportOldPlan, Content: ImportPlanButton },
  { place: 'button', key: 'place', isShown: lacksLocation, Content: SetLocationButton },
]
