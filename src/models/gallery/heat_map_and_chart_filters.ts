import { BoundedDateRange, getCurrentPhoneDate } from '../../utils/calendar_periods'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import type { Filters } from './available_filters'
import { type FilterModel, unrestrictedGalleryFilter } from './filter_model'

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

/** Removes the restriction to photos without animals, because charts only count animals. */
export const withoutAiDetection = (filter: FilterModel): FilterModel => ({
  ...filter,
  detectedObjects: unrestrictedGalleryFilter.detectedObjects,
})

/** Removes criteria that don't apply to heat maps, such as the type of media. */
export function forHeatMap(filter: FilterModel): FilterModel {
  const { locations, onlyVideo, onlyHq, only4kHqPhotos, onlyOnDemand, detectedObjects } = unrestrictedGalleryFilter
  return { ...filter, locations, onlyVideo, onlyHq, only4kHqPhotos, onlyOnDemand, detectedObjects }
}

/**
 * Returns the dates of a filter that only matches today: from midnight to the last second of the day, in the phone's
 * time zone.
 */
export function getTodayDateFilter(today = getCurrentPhoneDate()): Pick<FilterModel, 'startDate' | 'endDate' | 'type'> {
  const { startsAt } = new BoundedDateRange(today, today)
  return { startDate: startsAt, endDate: startsAt.add({ seconds: 86399 }), type: 'day' }
}

export const initialForToday = (today = getCurrentPhoneDate()): FilterModel => ({
  ...unrestrictedGalleryFilter,
  ...getTodayDateFilter(today),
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
