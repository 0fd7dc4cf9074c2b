import { liveMark } from '../engine/map_request'
import { OverlayFactory } from './overlay_factory'

/** Weather that can be laid over the map, by the codes of its service. */
const weatherParams = {
  snowAccumulation: 'fqsf-accum',
  fires: 'fires-obs-icons',
  firesOutlook: 'fires-outlook',
  droughtMonitor: 'drought-monitor',
  forecastRadar: 'fradar',
  hourlyPrecipitationForecastIntervalsRangePlus15Days: 'fqpf-1h',
  surfaceTemperaturesForecast: 'ftemperatures',
} as const
export type WeatherParams = keyof typeof weatherParams

const freshMs = 5 * 60_000

/** Rain, snow, fires and more over the base map, now or at another time. */
export class WeatherOverlayFactory extends OverlayFactory {
  /** Without parameters it's the plain radar. */
  setWeather(params: readonly WeatherParams[], minutesFromNow = 0): void {
    const { url } = this.feature
    if (!url) return
    const codes = params.map(param => weatherParams[param]).join(',') || 'radar-global'
    const sign = minutesFromNow < 0 ? '-' : '+'
    const time = minutesFromNow === 0 ? 'current' : `${sign}${Math.abs(minutesFromNow)}min`
    // The same picture is another one some minutes later.
    const id = `weather_overlay_${codes}_${time}_${Math.floor(Date.now() / freshMs)}`
    this.showTiles(id, url.replace('{params}', codes).replace('{minutes}', time) + liveMark, 50)
  }
}
