/*
 * Turns a gallery filter into a flat record of readable texts. Each entry first gets a text, or a
 * falsy value if the filter doesn't restrict that aspect. The falsy ones are then dropped, so an
 * unrestricted filter yields nothing but the platform.
 */
import type { Properties } from '../../diagnostics/product_analytics'
import {
  isPressureRestricted,
  isSetRestricted,
  isTemperatureRestricted,
  isWindRestricted,
} from '../../models/gallery/filter_kinds'
import type { FilterModel } from '../../models/gallery/filter_model'
import { twoDigits } from '../../utils/date_formats'

/** What a saved filter restricts, for those who learn how filters are used. Only what is restricted is told. */
export function filterProperties(filter: FilterModel): Properties {
  const applied = (isOn: boolean) => isOn && 'Applied'
  // Sorts a copy, so the filter's own list keeps its order and the same selection gives the same
  // text in whatever order it was made.
  const set = (name: 'moonPhase' | 'windDirections' | 'pressureTendencies') =>
    isSetRestricted(filter, name) && [...filter[name]].sort().join(', ')
  const { temperatureFrom, temperatureTo, windRangeFrom, windRangeTo, pressureRangeFrom, pressureRangeTo } = filter
  const told: Readonly<Record<string, string | false | undefined>> = {
    Cameras: filter.cameras.map(({ name }) => name).join(', '),
    Groups: filter.groups.map(({ name }) => name).join(', '),
    Tags: filter.tags.join(', '),
    Date: span(filter.startDate, filter.endDate, ({ month, day }) => `${twoDigits(month)}/${twoDigits(day)}`),
    'Time Of Day': span(
      filter.startTime,
      filter.endTime,
      ({ hour, minute }) => `${twoDigits(hour)}:${twoDigits(minute)}`,
    ),
    Temperature: isTemperatureRestricted(filter) && `${Math.trunc(temperatureFrom)}°-${Math.trunc(temperatureTo)}°`,
    'Moon Phase': set('moonPhase'),
    'Wind Speed': isWindRestricted(filter) && `${Math.trunc(windRangeFrom)}-${Math.trunc(windRangeTo)} mph`,
    'Wind Direction': set('windDirections'),
    Barometer: isPressureRestricted(filter) && `${pressureRangeFrom.toFixed(1)}-${pressureRangeTo.toFixed(1)} inHg`,
    'Rising & Falling': set('pressureTendencies'),
    'Video Filter': applied(filter.onlyVideo),
    'Favorites Filter': applied(filter.onlyFavorites),
    'HQ Filter': applied(filter.onlyHq),
    '4K Filter': applied(filter.only4kHqPhotos),
    'On Demand Filter': applied(filter.onlyOnDemand),
    'AI Detection Filter': applied(filter.detectedObjects !== 'all'),
  }
  // Drops `false`, `undefined` and also the empty text that joining an empty list gives, so a
  // filter without cameras has no `Cameras` entry.
  const entries = Object.entries(told).flatMap(([name, value]) => (value ? [[name, value]] : []))
  return { ...Object.fromEntries(entries), Platform: 'Mobile' }
}

/**
 * Writes a range that may be open at either end. A start of March 5 without an end gives `From
 * 03/05`; without both ends the result is undefined.
 */
function span<T>(from: T | undefined, to: T | undefined, write: (value: T) => string): string | undefined {
  if (from && to) return `${write(from)}-${write(to)}`
  if (from) return `From ${write(from)}`
  return to && `To ${write(to)}`
}
