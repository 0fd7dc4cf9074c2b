import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useDependency } from '../../kernel/page_context'
import { DeerMovementForecastBloc } from './forecast_bloc'

export type ForecastAnalyticsTracker = (event: string) => void

/** Returns a function that tracks an analytics event of the forecast, with the model of the selected camera. */
export function useForecastAnalyticsTracker(): ForecastAnalyticsTracker {
  const analytics = useDependency(AnalyticsUseCase)
  const bloc = useDependency(DeerMovementForecastBloc)
  return useCallback(
    event => {
      const model = bloc.cameras.value.selected?.modelName
      analytics.track(`Vovariri_${event}`, model ? { 'Camera Model': model } : {})
    },
    [analytics, bloc],
  )
}
