import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { CardPart } from '../../domain/home/card_part'
import { Router } from '../../kernel/router'
import { ActivationButton, canResume, lacksPlace, PlaceButton, resumeActivation } from './card/activation_button'
import { onboardingCardTexts as texts } from './card/card_texts'
import { activationRoute } from './onboarding_routes'

export const cardParts: readonly CardPart[] = [
  {
    place: 'button',
    key: 'activate',
    isShown: (camera, { get }) => canResume(camera, get),
    Content: ActivationButton,
    // It has nothing else to show yet.
    tap: {
      label: name => texts.of(texts.onboardActionContinue, name),
      open: (get, camera) => resumeActivation(get(Router), get(AnalyticsUseCase), camera),
      load: () => activationRoute.load(),
    },
  },
  { place: 'button', key: 'place', isShown: lacksPlace, Content: PlaceButton },
]
