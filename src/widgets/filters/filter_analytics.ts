import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'

/** Which place a filter belongs to. */
export type FilterSource = 'gallery' | 'tracker' | 'cameraMap'

type Step = '' | 'Save' | 'Cancel' | 'Default' | 'Back'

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

/** How what was chosen is called: in the gallery and the trackers, on the heat map. */
const choices: Partial<Record<FilterRowName, readonly [string, string]>> = {
  camera: ['Selected Devices', 'Selected Devices'],
  timeOfDay: ['Time Selected', 'Time Selected'],
  temperature: ['Temperature Selected', 'Temperature'],
  wind: ['Wind Speed Selected', 'Wind Speed'],
  pressure: ['Barometer Selected', 'Barometer'],
  moonPhase: ['Moon Phase Selected', 'Moon Phase'],
  windDirections: ['Direction Selected', 'Wind Direction'],
  pressureTendencies: ['Rising & Falling Selected', 'Pressure'],
  tags: ['Selected Tags', 'Tags Selected'],
}

/** Tells what the user did with a row: opened it, or how its editor ended and with which choice. */
export function trackFilterRow(
  analytics: Pick<AnalyticsUseCase, 'track'>,
  source: FilterSource,
  row: FilterRowName,
  step: Step,
  chosen?: string | readonly string[],
): void {
  const name = names[row][places.indexOf(source)]
  if (!name) return
  // This one has a name of its own.
  const isDeviceFilter = row === 'camera' && source === 'gallery' && step === ''
  const choice = choices[row]?.[source === 'cameraMap' ? 1 : 0]
  const event = isDeviceFilter ? 'Gallery_Device Filter' : step ? `${name}_${step}` : name
  analytics.track(event, choice && chosen !== undefined ? { [choice]: chosen } : {})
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
