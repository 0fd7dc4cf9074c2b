import { AppConfig } from '../../kernel/app_config'
import type { MeasurementUnit } from '../../models/display_options'
import type { LocationModel } from '../../models/weather/weather_models'
import { getCurrentPhoneDate } from '../../utils/calendar_periods'
import { fromMillisecondsSinceEpoch, localDateTime, type TimeWithUtcOffset } from '../../utils/camera_time'
import { formatShortTimeOfDay, getShortMonthName, padToTwoDigits, shouldUse12HourClock } from '../../utils/date_formats'
import { dateAndMeasurementTexts, weekdayNames } from '../../utils/format_texts'
import { makeSpacesNonBreaking } from '../../utils/text'
import { type MeasurementFormatter, TemperatureFormatter } from '../../utils/units'
import { weatherTexts as texts } from './weather_texts'

export const formatMeasurementOrDash = (formatter: MeasurementFormatter, value: number | undefined): string =>
  value === undefined ? texts.unknown : formatter.format(value)

/** Formats a temperature: "52°F", "11.3°C". Celsius values have one decimal, since whole degrees are too coarse. */
export const formatTemperature = (value: number | undefined, unit: MeasurementUnit): string =>
  formatMeasurementOrDash(
    new TemperatureFormatter(unit, false),
    value && (unit === 'metric' ? value : Math.round(value)),
  )

export const formatPercent = (value: number | undefined): string =>
  value === undefined ? texts.unknown : `${Math.round(value)}%`

/** Time of day in the local time zone of the place: "6:54 am". */
export const formatWeatherTimeOfDay = (time: TimeWithUtcOffset | undefined): string =>
  time ? formatShortTimeOfDay(localDateTime(time)) : texts.unknown

/**
 * Whether a time is from a place whose UTC offset differs from the phone's, so that clocks there show another time.
 */
export const isOutsidePhoneTimeZone = ({ epochMs, offsetMs }: TimeWithUtcOffset): boolean =>
  offsetMs !== fromMillisecondsSinceEpoch(epochMs).offsetMs

/** Formats an hour as "3 pm" or "15:00", depending on the phone's language. */
export function formatHour({ hour }: { readonly hour: number }): string {
  if (!shouldUse12HourClock()) return `${padToTwoDigits(hour)}:00`
  return `${hour % 12 || 12} ${hour < 12 ? dateAndMeasurementTexts.am : dateAndMeasurementTexts.pm}`
}

/** Date in the time zone of the place, which can differ from the date on the phone. */
export const getDateFromWeatherTime = (time: TimeWithUtcOffset): Temporal.PlainDate =>
  Temporal.PlainDate.from(localDateTime(time))

export const getTodayAtWeatherLocation = ({ offsetMs }: TimeWithUtcOffset): Temporal.PlainDate =>
  getDateFromWeatherTime({ epochMs: Date.now(), offsetMs })

/** Formats a date: "Today", "Tomorrow", "Tuesday, Nov 3". */
export function formatRelativeDate(date: Temporal.PlainDate, today = getCurrentPhoneDate()): string {
  if (date.equals(today)) return dateAndMeasurementTexts.today
  if (date.equals(today.add({ days: 1 }))) return texts.weatherTomorrow
  return dateText(date)
}

/** Formats a date without "Today" and "Tomorrow": "Tuesday, Nov 3". */
const dateText = (date: Temporal.PlainDate): string => `${weekdayNames[date.dayOfWeek - 1]}, ${formatDayAndMonth(date)}`

export function formatDayAndMonth(date: Temporal.PlainDate): string {
  const month = getShortMonthName(date)
  return makeSpacesNonBreaking(AppConfig.userRegion === 'us' ? `${month} ${date.day}` : `${date.day} ${month}`)
}

/** Trend of the air pressure from its change in inches of mercury. Changes that round to 0.00 count as steady. */
export function getAirPressureTrendFromChange(
  pressureChange: number | undefined,
): 'rising' | 'falling' | 'steady' | undefined {
  if (pressureChange === undefined) return undefined
  const steps = Math.round(pressureChange * 100)
  return steps === 0 ? 'steady' : steps > 0 ? 'rising' : 'falling'
}

const maxAbbreviationLength = 3
const withCapitals = (name: string) => name.replace(/(^|[ '-])\p{L}/gu, start => start.toUpperCase())

/** Formats a place: "Hot Springs, AR". Capitalizes the names, since the weather server returns them in lowercase. */
export function formatWeatherLocationName(place: LocationModel | undefined): string | undefined {
  const { city = '', state = '' } = place ?? {}
  const region = state.length > maxAbbreviationLength ? withCapitals(state) : state.toUpperCase()
  return [withCapitals(city), region].filter(Boolean).join(', ') || undefined
}
