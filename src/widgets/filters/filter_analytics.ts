import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'

/** The part of the app in which the user changes a filter. */
export type FilterSource = 'gallery' | 'tracker' | 'cameraMap'

export type FilterRowKey =
  | 'camera'
  | 'group'
  | 'tags'
  | 'tagsPage'
  | 'date'
  | 'timeOfDay'
  | 'temperature'
  | 'wind'
  | 'pressure'
  | 'moonPhase'
  | 'windDirections'
  | 'pressureTendencies'

interface RowNames extends Readonly<Record<FilterSource, string | undefined>> {
  /** Name of the event property that contains the selected values. Not used in events about the heat map. */
  readonly chosen?: string
}

/** For each row of the filter page, its names in analytics events. */
const rows: Readonly<Record<FilterRowKey, RowNames>> = {
  camera: {
    gallery: 'Gallery_Filters_Device',
    tracker: 'Map Filter_Device',
    cameraMap: 'Heat Map_Filters_Camera',
    chosen: 'Selected Devices',
  },
  group: { gallery: 'Gallery_Filters_Groups', tracker: 'Map Filter_Groups', cameraMap: 'Heat Map_Filters_Group' },
  tags: { gallery: 'Gallery_Filters_Tags', tracker: 'Map Filter_Tags', cameraMap: 'Heat Map_Filters_Tags' },
  tagsPage: {
    gallery: 'Gallery_Filters_Tags',
    tracker: 'Map Filter_Tags',
    cameraMap: 'Heat Map_Filters_Tags_Selection',
    chosen: 'Selected Tags',
  },
  date: {
    gallery: 'Gallery Filter - Date',
    tracker: 'Map Filter - Date',
    cameraMap: undefined,
    chosen: 'Date Range Selected',
  },
  timeOfDay: {
    gallery: 'Gallery Filters - Time',
    tracker: 'Map Filter - Time',
    cameraMap: 'Heat Map_Filters_Time',
    chosen: 'Time Selected',
  },
  temperature: {
    gallery: 'Gallery Filters - Temperature',
    tracker: 'Map Filter - Temperature',
    cameraMap: 'Heat Map_Filters_Temperature',
    chosen: 'Temperature Selected',
  },
  wind: {
    gallery: 'Gallery Filters - Wind Speed',
    tracker: 'Map Filter - Wind Speed',
    cameraMap: 'Heat Map_Filters_Wind Speed',
    chosen: 'Wind Speed Selected',
  },
  pressure: {
    gallery: 'Gallery Filters - Barometer',
    tracker: 'Map Filter - Barometer',
    cameraMap: 'Heat Map_Filters_Barometer',
    chosen: 'Barometer Selected',
  },
  moonPhase: {
    gallery: 'Gallery Filters - Moon Phase',
    tracker: 'Map Filter - Moon Phase',
    cameraMap: 'Heat Map_Filters_Moon Phase',
    chosen: 'Moon Phase Selected',
  },
  windDirections: {
    gallery: 'Gallery Filters - Wind Direction',
    tracker: 'Map Filter - Wind Direction',
    cameraMap: 'Heat Map_Filters_Wind Direction',
    chosen: 'Direction Selected',
  },
  pressureTendencies: {
    gallery: 'Gallery Filters - Rising & Falling',
    tracker: 'Map Filter - Rising & Falling',
    cameraMap: 'Heat Map_Filters_Pressure',
    chosen: 'Rising & Falling Selected',
  },
}

export interface FilterRowAnalyticsProperties {
  /**
   * The selected values. Sent with the analytics events about the filters of the gallery and of the photo count
   * charts.
   */
  readonly chosen?: AnalyticsProperties[string] | undefined
  readonly onMap?: AnalyticsProperties | undefined
}

/** Sends an analytics event for a step in a filter editor, such as `Save`. `step` is empty when the editor opens. */
export function trackFilterRowInteraction(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  row: FilterRowKey,
  step: string,
  { chosen, onMap = {} }: FilterRowAnalyticsProperties = {},
): void {
  const names = rows[row]
  const name = names[source]
  if (!name) return
  // The name of an event consists of the name of the filter row and the step. The only exception is the event for
  // opening the device filter in the gallery.
  const isDeviceFilter = row === 'camera' && source === 'gallery' && step === ''
  const event = isDeviceFilter ? 'Gallery_Device Filter' : step ? `${name}_${step}` : name
  const properties = names.chosen && chosen !== undefined ? { [names.chosen]: chosen } : {}
  analytics.track(event, source === 'cameraMap' ? onMap : properties)
}

/** Formats the selected values of a filter for the heat map's analytics events. */
export const formatFilterValuesForAnalytics = (chosen: readonly string[]): string =>
  chosen.length > 0 ? `[${chosen.join(', ')}]` : 'All'

export const getTagFilterAnalyticsProperties = (tags: readonly string[]): FilterRowAnalyticsProperties => ({
  chosen: tags,
  onMap: { 'Tags Selected': formatFilterValuesForAnalytics(tags) },
})

/**
 * Event properties for selected values. Events of the gallery say for each possible value whether it is selected.
 * Events of the heat map only list the selected values.
 */
export function getMultiValueFilterAnalyticsProperties<T extends string>(
  { type, onMap, all }: { readonly type: string; readonly onMap: string; readonly all: readonly T[] },
  chosen: readonly T[],
  nameOf: (member: T) => string = String,
): FilterRowAnalyticsProperties {
  const names = chosen.length === all.length ? [] : chosen.map(nameOf)
  return {
    chosen: Object.fromEntries(all.map(member => [`${type}.${member}`, chosen.includes(member)])),
    onMap: { [onMap]: formatFilterValuesForAnalytics(names) },
  }
}

/** Event properties for a range in the user's unit. Whole numbers get a decimal: "20.0 - 50.5". */
export function getRangeFilterAnalyticsProperties(
  row: 'temperature' | 'wind' | 'pressure',
  from: number,
  to: number,
  unit: string,
): FilterRowAnalyticsProperties {
  const [low, high] = [from, to].map(value => (Number.isInteger(value) ? value.toFixed(1) : String(value)))
  const ends = {
    temperature: ['Min Temperature', 'Max Temperature'],
    pressure: ['Min Barometer Value', 'Max Barometer Value'],
  }
  const onMap =
    row === 'wind'
      ? { 'Wind Speed': `${low}-${high} ${unit}` }
      : Object.fromEntries(ends[row].map((name, at) => [name, `${at === 0 ? low : high} ${unit}`]))
  return { chosen: `${low} - ${high}`, onMap }
}

const switches = {
  onlyVideo: 'Video',
  onlyHq: 'HD Media',
  only4kHqPhotos: '4k Media',
  onlyOnDemand: 'On Demand',
  onlyFavorites: 'Favorites',
  detectedObjects: 'No AI detection',
} as const

export function trackFilterSwitchToggle(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  name: keyof typeof switches,
  isOn: boolean,
): void {
  if (source === 'cameraMap') {
    analytics.track('Heat Map_Filters_Favorites', { Favorites: isOn ? 'Select' : 'Unselect' })
    return
  }
  const place = source === 'tracker' && name === 'onlyFavorites' ? 'Map Filters' : 'Gallery Filters'
  analytics.track(`${place} - ${switches[name]}`, { Action: isOn ? 'Selected' : 'Deselected' })
}

const removals = {
  gallery: 'Gallery_Filters_Remove',
  tracker: 'Map_Photo Tracker_Filters_Remove',
  cameraMap: undefined,
} as const

export function trackFilterRemoval(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  label: string,
): void {
  const name = removals[source]
  if (name) analytics.track(name, { 'Filters Removed': label })
}
