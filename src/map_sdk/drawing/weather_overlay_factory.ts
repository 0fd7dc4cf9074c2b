import { urlSuffixDisablingCacheFallback } from '../engine/cached_fetch'
import { TileOverlayFactory } from './tile_overlay_factory'

/** Weather overlays and their codes at the weather service. */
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

const updateIntervalMs = 5 * 60_000

/** Shows rain, snow, fires and other weather over the map, now or at another time. */
export class WeatherOverlayFactory extends TileOverlayFactory {
  /** Shows the given kinds of weather, or the rain radar if `params` is empty. */
  setWeather(params: readonly WeatherParams[], minutesFromNow = 0): void {
    const { url } = this.feature
    if (!url) return
    const codes = params.map(param => weatherParams[param]).join(',') || 'radar-global'
    const sign = minutesFromNow < 0 ? '-' : '+'
    const time = minutesFromNow === 0 ? 'current' : `${sign}${Math.abs(minutesFromNow)}min`
    // The ID changes every five minutes, so that the overlay is loaded again.
    const id = `weather_overlay_${codes}_${time}_${Math.floor(Date.now() / updateIntervalMs)}`
    this.showTiles(id, url.replace('{params}', codes).replace('{minutes}', time) + urlSuffixDisablingCacheFallback, 50)
  }
}
