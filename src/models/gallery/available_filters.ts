import { type FilterModel, unrestrictedGalleryFilter } from './filter_model'

/**
 * Filters that a filter page can offer, in their order on the page. `type`, the kind of period, isn't a separate
 * filter on the page: it's set together with the dates.
 */
const allFilters = [
  'camera',
  'notSharedCamera',
  'group',
  'tags',
  'date',
  'timeOfDay',
  'temperature',
  'moonPhase',
  'weather',
  'video',
  'favorite',
  'hdMedia',
  'fourKMedia',
  'onDemand',
  'aiDetection',
  'type',
] as const
export type Filters = (typeof allFilters)[number]

export const defaultFilterKinds: readonly Filters[] = allFilters.filter(kind => kind !== 'notSharedCamera')

const isRestricted = (filter: FilterModel, ...fields: readonly (keyof FilterModel)[]): boolean =>
  fields.some(field => filter[field] !== unrestrictedGalleryFilter[field])

export const isTemperatureFilterActive = (filter: FilterModel): boolean =>
  isRestricted(filter, 'temperatureFrom', 'temperatureTo')
export const isWindSpeedFilterActive = (filter: FilterModel): boolean =>
  isRestricted(filter, 'windRangeFrom', 'windRangeTo')
export const isAirPressureFilterActive = (filter: FilterModel): boolean =>
  isRestricted(filter, 'pressureRangeFrom', 'pressureRangeTo')

type Sets = 'moonPhase' | 'windDirections' | 'pressureTendencies'

/**
 * Whether the filter excludes some values of a list, such as moon phases. Selecting all of them, or none, is no
 * restriction.
 */
export function isMultipleChoiceFilterActive(filter: FilterModel, set: Sets): boolean {
  const chosen = new Set<string>(filter[set])
  return chosen.size > 0 && unrestrictedGalleryFilter[set].some(member => !chosen.has(member))
}

/** Number of active filters, shown on the heat map's filter button. Dates and shared cameras don't count. */
export function activeCriteriaCount(filter: FilterModel): number {
  const restrictions = [
    isRestricted(filter, 'startTime', 'endTime'),
    isTemperatureFilterActive(filter),
    isWindSpeedFilterActive(filter),
    isAirPressureFilterActive(filter),
    isMultipleChoiceFilterActive(filter, 'moonPhase'),
    isMultipleChoiceFilterActive(filter, 'windDirections'),
    isMultipleChoiceFilterActive(filter, 'pressureTendencies'),
    filter.onlyFavorites,
    filter.onlyHq,
    filter.only4kHqPhotos,
    filter.onlyOnDemand,
    filter.onlyVideo,
    filter.detectedObjects !== 'all',
  ].filter(Boolean)
  const ownCameras = filter.cameras.filter(camera => !camera.isForeign)
  return restrictions.length + ownCameras.length + filter.groups.length + filter.tags.length
}
