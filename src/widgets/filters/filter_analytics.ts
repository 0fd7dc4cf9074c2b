import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'

/** Which place a filter belongs to. */
export type FilterSource = 'gallery' | 'tracker' | 'cameraMap'

type Step = '' | 'Save' | 'Cancel' | 'Default' | 'Back'
type Properties = Parameters<AnalyticsUseCase['track']>[1]

/** How each row is called in what the app reports of its use: in the gallery, in the trackers, on the heat map. */
const names = {
  camera: ['Gallery_Filters_Device', 'Map Filter_Device', 'Heat Map_Filters_Camera'],
  group: ['Gallery_Filters_Groups', 'Map Filter_Groups', 'Heat Map_Filters_Group'],
  tags: ['Gallery_Filters_Tags', 'Map Filter_Tags', 'Heat Map_Filters_Tags'],
  date: ['Gallery Filters - Date', 'Map Filter - Date', undefined],
  timeOfDay: ['Gallery Filters - Time', 'Map Filter - Time', 'Heat Map_Filters_Time'],
  temperature: ['Gallery Filters - Temperature', 'Map Filter - Temperature', 'Heat Map_Filters_Temperature'],
  wind: ['Gallery Filters - Wind Speed', 'Map Filter - Wind Speed', 'Heat Map_Filters_Wind Speed'],
  pressure: ['Gallery Filters - Barometer', 'Map Filter - Barometer', 'Heat Map_Filters_Barometer'],
  moonPhase: ['Gallery Filters - Moon Phase', 'Map Filter - Moon Phase', 'Heat Map_Filters_Moon Phase'],
  windDirections: [
    'Gallery Filters - Wind Direction',
    'Map Filter - Wind Direction',
    'Heat Map_Filters_Wind Direction',
  ],
  pressureTendencies: [
    'Gallery Filters - Rising & Falling',
    'Map Filter - Rising & Falling',
    'Heat Map_Filters_Pressure',
  ],
} as const
const places: readonly FilterSource[] = ['gallery', 'tracker', 'cameraMap']

export type FilterRowName = keyof typeof names

/** Tells what the user did with a row: opened it, or how its editor ended. */
export function trackFilterRow(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  row: FilterRowName,
  step: Step,
  properties?: Properties,
): void {
  const name = names[row][places.indexOf(source)]
  if (!name) return
  // This one has a name of its own.
  const isDeviceFilter = row === 'camera' && source === 'gallery' && step === ''
  analytics.track(isDeviceFilter ? 'Gallery_Device Filter' : step ? `${name}_${step}` : name, properties)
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
