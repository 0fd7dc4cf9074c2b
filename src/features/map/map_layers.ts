import type { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { WeatherParams } from '../../map_sdk/drawing/weather_overlay_factory'
import type { MapStyleType } from '../../map_sdk/map_content_and_services'

export const mapStyles = [
  'satellite',
  'hybrid',
  'light',
  'hunting',
  'public',
  'private',
  'monthlySatellite',
  'lidar',
] as const satisfies readonly MapStyleType[]
export type MapStyle = (typeof mapStyles)[number]

/** Map styles that are only available to users with a plan. */
const paidStyles: readonly MapStyle[] = ['hunting', 'public', 'private']

/** Weather overlays, in the order in which the weather service expects them. */
export const weatherOverlayIds = {
  temperature: 'surfaceTemperaturesForecast',
  precipitation: 'hourlyPrecipitationForecastIntervalsRangePlus15Days',
  drought: 'droughtMonitor',
  snow: 'snowAccumulation',
  fire: 'fires',
  radar: 'forecastRadar',
  outlook: 'firesOutlook',
} as const satisfies Readonly<Record<string, WeatherParams>>
export type MapWeatherType = keyof typeof weatherOverlayIds

/** The map style and overlays that the user has chosen in the map's drawer. */
export interface SelectedMapLayers {
  readonly style: MapStyle
  /** Month of the satellite images, for the style `monthlySatellite`. */
  readonly month: Temporal.PlainYearMonth
  readonly hasContours: boolean
  readonly weather: readonly MapWeatherType[]
  /** Time of the weather overlays, in milliseconds since 1970. Undefined means now. */
  readonly weatherTime?: number | undefined
}

/**
 * Returns the latest month with satellite images. The images of a month are available about a week after the month has
 * ended.
 */
export function latestSatelliteMonth(today = Temporal.Now.plainDateISO()): Temporal.PlainYearMonth {
  return today.toPlainYearMonth().subtract({ months: today.day < 7 ? 2 : 1 })
}

/**
 * Changes the map style. Monthly satellite images can't be combined with overlays, so choosing them turns all
 * overlays off. Any other style resets the chosen month.
 */
export function updateStyleInMapLayers(layers: SelectedMapLayers, style: MapStyle): SelectedMapLayers {
  return style === 'monthlySatellite'
    ? { ...layers, style, hasContours: false, weather: [] }
    : { ...layers, style, month: latestSatelliteMonth() }
}

const withoutMonthlySatellite = (layers: SelectedMapLayers): SelectedMapLayers =>
  layers.style === 'monthlySatellite' ? updateStyleInMapLayers(layers, 'satellite') : layers

export const updateContourLinesInMapLayers = (layers: SelectedMapLayers, hasContours: boolean): SelectedMapLayers => ({
  ...(hasContours ? withoutMonthlySatellite(layers) : layers),
  hasContours,
})

export function updateWeatherOverlaysInMapLayers(
  layers: SelectedMapLayers,
  type: MapWeatherType,
  isOn: boolean,
): SelectedMapLayers {
  const chosen = new Set(layers.weather)
  if (isOn) chosen.add(type)
  else chosen.delete(type)
  const weather = (Object.keys(weatherOverlayIds) as MapWeatherType[]).filter(each => chosen.has(each))
  return { ...(isOn ? withoutMonthlySatellite(layers) : layers), weather }
}

export const removeMapLayersRequiringPlan = (layers: SelectedMapLayers): SelectedMapLayers => ({
  ...(paidStyles.includes(layers.style) ? updateStyleInMapLayers(layers, 'satellite') : layers),
  hasContours: false,
  weather: [],
})

interface Offer {
  readonly hasPlan: boolean
  readonly region: 'us' | 'eu'
  /**
   * Whether the user has a feature that depends on the region: all users in the US have it, but only some users
   * elsewhere.
   */
  readonly isRegionFeatureOn: (key: string) => boolean
  readonly hasMonthlySatellite: boolean
}

export const isMonthlySatelliteMapAvailable = (flags: Pick<Gatekeeper, 'isOn' | 'isRegionFeatureOn'>): boolean =>
  flags.isOn('monthlySatelliteMap') && flags.isRegionFeatureOn('monthly_satellite_map')

/** The map styles that a user can choose from, in display order. */
export function getAvailableMapStyles({
  hasPlan,
  region,
  isRegionFeatureOn,
  hasMonthlySatellite,
}: Offer): readonly MapStyle[] {
  const land = (['hunting', 'public', 'private'] as const).filter(
    style => hasPlan && isRegionFeatureOn(`map_${style}_lands_layer`),
  )
  const monthly = hasMonthlySatellite ? (['monthlySatellite'] as const) : []
  const special = region === 'eu' ? [...monthly, ...land] : [...land, ...monthly]
  return ['satellite', 'hybrid', 'light', ...special, 'lidar']
}

const weatherFlags: Readonly<Record<MapWeatherType, string>> = {
  temperature: 'map_temperature_overlay',
  precipitation: 'map_precipitation_overlay',
  radar: 'map_radar_overlay',
  snow: 'map_snow_accumulation_overlay',
  fire: 'map_current_overlay',
  outlook: 'map_outlook_overlay',
  drought: 'map_drought_monitor_overlay',
}

export const getAvailableWeatherOverlays = (isRegionFeatureOn: Offer['isRegionFeatureOn']): readonly MapWeatherType[] =>
  (Object.keys(weatherFlags) as MapWeatherType[]).filter(type => isRegionFeatureOn(weatherFlags[type]))
