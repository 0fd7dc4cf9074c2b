/*
 * Flattens a gallery filter into named texts for analytics. Each property is first worked out as a
 * text, or as false, undefined or an empty text where the filter restricts nothing. A last pass
 * drops whatever is falsy, so a helper leaves a property out by returning such a value.
 */
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import {
  isAirPressureFilterActive,
  isMultipleChoiceFilterActive,
  isTemperatureFilterActive,
  isWindSpeedFilterActive,
} from '../../models/gallery/available_filters'
import type { FilterModel } from '../../models/gallery/filter_model'
import { padToTwoDigits } from '../../utils/date_formats'

/** Analytics properties of a filter. Contains active restrictions only. */
export function getFilterAnalyticsProperties(filter: FilterModel): AnalyticsProperties {
  const appliedIf = (isOn: boolean) => isOn && 'Applied'
  // Sorts a copy, as sort() changes its array in place and the filter belongs to the caller. The
  // order of choosing doesn't matter then: north before east and east before north both give
  // 'east, north'.
  const listed = (name: 'moonPhase' | 'windDirections' | 'pressureTendencies') =>
    isMultipleChoiceFilterActive(filter, name) && [...filter[name]].sort().join(', ')
  const { temperatureFrom, temperatureTo, windRangeFrom, windRangeTo, pressureRangeFrom, pressureRangeTo } = filter
  const properties: Readonly<Record<string, string | false | undefined>> = {
    Cameras: filter.cameras.map(({ name }) => name).join(', '),
    Groups: filter.groups.map(({ name }) => name).join(', '),
    Tags: filter.tags.join(', '),
    Date: span(filter.startDate, filter.endDate, ({ month, day }) => `${padToTwoDigits(month)}/${padToTwoDigits(day)}`),
    'Time Of Day': span(
      filter.startTime,
      filter.endTime,
      ({ hour, minute }) => `${padToTwoDigits(hour)}:${padToTwoDigits(minute)}`,
    ),
    Temperature: isTemperatureFilterActive(filter) && `${Math.round(temperatureFrom)}°-${Math.round(temperatureTo)}°`,
    'Moon Phase': listed('moonPhase'),
    'Wind Speed': isWindSpeedFilterActive(filter) && `${Math.round(windRangeFrom)}-${Math.round(windRangeTo)} mph`,
    'Wind Direction': listed('windDirections'),
    Barometer:
      isAirPressureFilterActive(filter) && `${pressureRangeFrom.toFixed(1)}-${pressureRangeTo.toFixed(1)} inHg`,
    'Rising & Falling': listed('pressureTendencies'),
    'Video Filter': appliedIf(filter.onlyVideo),
    'Favorites Filter': appliedIf(filter.onlyFavorites),
    'HQ Filter': appliedIf(filter.onlyHq),
    '4K Filter': appliedIf(filter.only4kHqPhotos),
    'On Demand Filter': appliedIf(filter.onlyOnDemand),
    'AI Detection Filter': appliedIf(filter.detectedObjects !== 'all'),
  }
  // With no cameras chosen, join() gives '', which drops out here just like false and undefined.
  const entries = Object.entries(properties).flatMap(([name, value]) => (value ? [[name, value]] : []))
  return { ...Object.fromEntries(entries), Platform: 'Mobile' }
}

/**
 * Either end may be open: 3 to 4 May gives '05/03-05/04', an end at 07:05 alone gives 'To 07:05',
 * and neither gives undefined.
 */
function span<T>(from: T | undefined, to: T | undefined, format: (value: T) => string): string | undefined {
  if (from && to) return `${format(from)}-${format(to)}`
  if (from) return `From ${format(from)}`
  return to && `To ${format(to)}`
}
