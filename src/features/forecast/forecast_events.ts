import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useInstance } from '../../kernel/page_context'
import { ForecastBloc } from './forecast_bloc'

export type TrackForecast = (event: string) => void

/** Returns a function that tracks an analytics event of the forecast, with the model of the selected camera. */
export function useTrackForecast(): TrackForecast {
  const analytics = useInstance(AnalyticsUseCase)
  const bloc = useInstance(ForecastBloc)
  return useCallback(
    event => {
      const model = bloc.cameras.value.selected?.modelName
      analytics.track(`Vovariri_${event}`, model ? { 'Camera Model': model } : {})
    },
    [analytics, bloc],
  )
}
