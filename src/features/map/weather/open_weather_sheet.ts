import { loadLater } from '../../../kernel/load_later'

/** Its code is only loaded when it opens. */
export const WeatherSheet = loadLater(() => import('./weather_sheet'))
