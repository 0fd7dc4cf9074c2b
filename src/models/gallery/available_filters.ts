import { BoundedDateRange, getCurrentPhoneDate, type TrackerType } from '../../utils/calendar_periods'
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

export const heatMapFiltersShow: readonly Filters[] = [
  'notSharedCamera',
  'group',
  'tags',
  'timeOfDay',
  'temperature',
  'moonPhase',
  'weather',
  'favorite',
]

export const trackerFilterKinds: readonly Filters[] = [
  'camera',
  'group',
  'tags',
  'date',
  'timeOfDay',
  'temperature',
  'moonPhase',
  'favorite',
  'weather',
  'type',
]

/** Removes criteria that don't apply to heat maps, such as the type of media. */
export function forHeatMap(filter: FilterModel): FilterModel {
  const { locations, onlyVideo, onlyHq, only4kHqPhotos, onlyOnDemand, detectedObjects } = unrestrictedGalleryFilter
  return { ...filter, locations, onlyVideo, onlyHq, only4kHqPhotos, onlyOnDemand, detectedObjects }
}

/** Removes the filter for photos without animals: charts only count animals. */
export const withoutAiDetection = (filter: FilterModel): FilterModel => ({
  ...filter,
  detectedObjects: unrestrictedGalleryFilter.detectedObjects,
})

/** Dates for today in the phone's time zone, up to the last second. */
export function getFilterDatesForToday(
  today = getCurrentPhoneDate(),
): Pick<FilterModel, 'startDate' | 'endDate' | 'type'> {
  const { startsAt } = new BoundedDateRange(today, today)
  return { startDate: startsAt, endDate: startsAt.add({ seconds: 86_399 }), type: 'day' }
}

export const initialForToday = (today = getCurrentPhoneDate()): FilterModel => ({
  ...unrestrictedGalleryFilter,
  ...getFilterDatesForToday(today),
})

/** The calendar period (day, week, …) that fits the filter's dates best. */
export function heatMapCalendarPeriod(
  current: TrackerType,
  start: Temporal.PlainDateTime,
  end: Temporal.PlainDateTime,
): TrackerType {
  const { days } = start.until(end, { largestUnit: 'days' })
  if (days > 40) return 'quarter'
  if (days > 20) return 'month'
  return days < 5 ? current : 'week'
}

/** Whether any of these fields differs from the unrestricted filter. */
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
 * Whether the filter excludes some values of a list, such as moon phases. Selecting all of them, or none, is no restriction.
 */
export function hasExcludedFilterValues(filter: FilterModel, set: Sets): boolean {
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
    hasExcludedFilterValues(filter, 'moonPhase'),
    hasExcludedFilterValues(filter, 'windDirections'),
    hasExcludedFilterValues(filter, 'pressureTendencies'),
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
