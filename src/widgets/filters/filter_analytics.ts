import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { Properties } from '../../diagnostics/product_analytics'

/** Which place a filter belongs to. */
export type FilterSource = 'gallery' | 'tracker' | 'cameraMap'

export type FilterRowName =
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
  /** How the gallery and the trackers call what was chosen. The heat map tells of it in its own words. */
  readonly chosen?: string
}

/** How each row is called in what the app reports of its use. */
const rows: Readonly<Record<FilterRowName, RowNames>> = {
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

export interface Told {
  /** For the gallery and the trackers. */
  readonly chosen?: Properties[string] | undefined
  readonly onMap?: Properties | undefined
}

/** Tells what the user did with a row: opened it, or how its editor ended and with which choice. */
export function trackFilterRow(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  row: FilterRowName,
  step: string,
  { chosen, onMap = {} }: Told = {},
): void {
  const names = rows[row]
  const name = names[source]
  if (!name) return
  // This one has a name of its own.
  const isDeviceFilter = row === 'camera' && source === 'gallery' && step === ''
  const event = isDeviceFilter ? 'Gallery_Device Filter' : step ? `${name}_${step}` : name
  const properties = names.chosen && chosen !== undefined ? { [names.chosen]: chosen } : {}
  analytics.track(event, source === 'cameraMap' ? onMap : properties)
}

/** How the heat map tells of some of several things. */
export const listOrAll = (chosen: readonly string[]): string => (chosen.length > 0 ? `[${chosen.join(', ')}]` : 'All')

export const toldOfTags = (tags: readonly string[]): Told => ({
  chosen: tags,
  onMap: { 'Tags Selected': listOrAll(tags) },
})

/** The gallery tells of each member whether it is chosen, the heat map names those that are. */
export function toldOfSet<T extends string>(
  { type, onMap, all }: { readonly type: string; readonly onMap: string; readonly all: readonly T[] },
  chosen: readonly T[],
  nameOf: (member: T) => string = String,
): Told {
  const names = chosen.length === all.length ? [] : chosen.map(nameOf)
  return {
    chosen: Object.fromEntries(all.map(member => [`${type}.${member}`, chosen.includes(member)])),
    onMap: { [onMap]: listOrAll(names) },
  }
}

/** A range as the user sees it. Whole numbers have their decimals as well. */
export function toldOfRange(row: 'temperature' | 'wind' | 'pressure', from: number, to: number, unit: string): Told {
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

export function trackFilterSwitch(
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
