import { lazy } from 'react'

/** Its views come when somebody wants to know. */
export const WeatherSheet = lazy(() => import('./weather_sheet'))
