import { lazyComponent } from '../../../kernel/lazy_component'

/** Its code is only loaded when it opens. */
export const WeatherSheet = lazyComponent(() => import('./weather_sheet'))
