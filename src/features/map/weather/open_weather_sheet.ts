import { loadLater } from '../../../kernel/load_later'

/** Its views come when somebody wants to know. */
export const WeatherSheet = loadLater(() => import('./weather_sheet'))
