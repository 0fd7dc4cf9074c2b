import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useDependency } from '../../../kernel/page_context'
import { PreferenceStore } from '../../../storage/preference_store'
import { lastKnownMapObjectCount } from './data/map_object_choices'

/** Returns a function that tracks analytics events of the map objects' filter, with the number of all objects. */
export function useMapObjectsFilterAnalytics(): (step?: string, details?: Readonly<Record<string, string>>) => void {
  const analytics = useDependency(AnalyticsUseCase)
  const preferences = useDependency(PreferenceStore)
  return useCallback(
    (step = '', details = {}) => {
      const count = String(preferences.of(lastKnownMapObjectCount).value)
      analytics.track(`Marker Filter${step}`, { 'Total Map Objects': count, ...details })
    },
    [analytics, preferences],
  )
}
