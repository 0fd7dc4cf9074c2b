import type { RefObject } from 'react'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useDependency } from '../../kernel/page_context'
import { definePreferenceForAllUsers, useStoredPreference } from '../../storage/preference_store'
import { LazyCoachMarks } from '../../widgets/guidance/lazy_coach_marks'
import { mediaActionsTexts as texts } from './media_actions_texts'

/** Whether the user already knows the button that colorizes photos: they have seen the hint or used the button. */
export const photoColorizationHintSeenPreference = definePreferenceForAllUsers(
  'colorized_coachmark',
  z.boolean(),
  false,
)

/**
 * A hint that explains how to switch between a photo's colorized versions. It's shown only once, at the first photo
 * that has these versions.
 */
export function PhotoColorizationHint({ control }: { readonly control: RefObject<HTMLElement | null> }) {
  const analytics = useDependency(AnalyticsUseCase)
  const [isKnown, setIsKnown] = useStoredPreference(photoColorizationHintSeenPreference)
  const { first, second } = texts.colorsHint
  const marks = [first, second].map(text => ({ control, title: texts.colorsHintTitle, text }))
  if (isKnown) return null
  const end = (by: 'control' | 'beside') => {
    if (by === 'beside') analytics.track('Gallery media_Noctera_Coachmark_close')
    setIsKnown(true)
  }
  return (
    <LazyCoachMarks
      look="bubble"
      marks={marks}
      onShown={() => analytics.track('Gallery media_Noctera_Coachmark')}
      onEnd={end}
    />
  )
}
