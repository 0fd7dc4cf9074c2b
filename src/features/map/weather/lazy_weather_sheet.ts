import { createLazyComponent } from '../../../kernel/lazy_component'

/** Sheet with all weather data of a place. Its code is only loaded when the sheet opens. */
export const WeatherSheet = createLazyComponent(() => import('./weather_sheet'))
