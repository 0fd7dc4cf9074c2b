import { AppConfig } from '../../kernel/app_config'
import type { MeasurementUnit } from '../../models/view_choices'
import type { LocationModel } from '../../models/weather/weather_models'
import { type CameraTime, fromMillisecondsSinceEpoch, localDateTime } from '../../utils/camera_time'
import { shortMonthName, spokenTimeOfDay, twoDigits, usesTwelveHours } from '../../utils/date_formats'
import { formatTexts, weekdayNames } from '../../utils/format_texts'
import { phoneToday } from '../../utils/periods'
import { unbroken } from '../../utils/text'
import { type MeasurementFormatter, TemperatureFormatter } from '../../utils/units'
import { weatherTexts as texts } from './weather_texts'

/** What isn't known is a dash. */
export const written = (formatter: MeasurementFormatter, value: number | undefined): string =>
  value === undefined ? texts.unknown : formatter.format(value)

/** "52°F", "11.3°C": a whole degree Celsius is too much to be wrong by, and so is one Fahrenheit before it's converted. */
export const temperatureText = (value: number | undefined, unit: MeasurementUnit): string =>
  written(new TemperatureFormatter(unit, false), value && (unit === 'metric' ? value : Math.round(value)))

export const percentText = (value: number | undefined): string =>
  value === undefined ? texts.unknown : `${Math.round(value)}%`

/** By the clock of the place, where the sun rises and the deer are: "6:54 am". */
export const timeText = (time: CameraTime | undefined): string =>
  time ? spokenTimeOfDay(localDateTime(time)) : texts.unknown

/** Whether the clocks at the place of this time show another one than the phone. */
export const isElsewhere = ({ epochMs, offsetMs }: CameraTime): boolean =>
  offsetMs !== fromMillisecondsSinceEpoch(epochMs).offsetMs

/** "3 pm", or "15:00" where people count so. */
export function hourText({ hour }: { readonly hour: number }): string {
  if (!usesTwelveHours()) return `${twoDigits(hour)}:00`
  return `${hour % 12 || 12} ${hour < 12 ? formatTexts.am : formatTexts.pm}`
}

/** A day of the place: midnight there may be the evening before on the phone. */
export const placeDateOf = (time: CameraTime): Temporal.PlainDate => Temporal.PlainDate.from(localDateTime(time))

/** What day it is where this time was told. */
export const todayAt = ({ offsetMs }: CameraTime): Temporal.PlainDate => placeDateOf({ epochMs: Date.now(), offsetMs })

/** "Today", "Tomorrow", "Tuesday, Nov 3". */
export function dayText(date: Temporal.PlainDate, today = phoneToday()): string {
  if (date.equals(today)) return formatTexts.today
  if (date.equals(today.add({ days: 1 }))) return texts.weatherTomorrow
  return dateText(date)
}

/** "Tuesday, Nov 3" */
export const dateText = (date: Temporal.PlainDate): string =>
  `${weekdayNames[date.dayOfWeek - 1]}, ${dayAndMonth(date)}`

export function dayAndMonth(date: Temporal.PlainDate): string {
  const month = shortMonthName(date)
  return unbroken(AppConfig.userRegion === 'us' ? `${month} ${date.day}` : `${date.day} ${month}`)
}

/** In hundredths of an inch of mercury, the finest that anybody measures. */
export function trendOf(pressureChange: number | undefined): 'rising' | 'falling' | 'steady' | undefined {
  if (pressureChange === undefined) return undefined
  const steps = Math.round(pressureChange * 100)
  return steps === 0 ? 'steady' : steps > 0 ? 'rising' : 'falling'
}

const longestAbbreviation = 3
const withCapitals = (name: string) => name.replace(/(^|[ '-])\p{L}/gu, start => start.toUpperCase())

/** "Hot Springs, AR", "Celle, Niedersachsen". The gateway writes all of it small. */
export function placeNameOf(place: LocationModel | undefined): string | undefined {
  const { city = '', state = '' } = place ?? {}
  const region = state.length > longestAbbreviation ? withCapitals(state) : state.toUpperCase()
  return [withCapitals(city), region].filter(Boolean).join(', ') || undefined
}
