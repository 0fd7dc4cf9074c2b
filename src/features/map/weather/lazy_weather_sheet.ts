import { lazyComponent } from '../../../kernel/lazy_component'

/** Sheet with all weather data of a place. Its code is only loaded when the sheet opens. */
export const WeatherSheet = lazyComponent(() => import('./weather_sheet'))
