import type { DailyForecast, PredictionRating } from '../../cloud/api_calls/deer_activity_forecast'
import type { MoonPhase } from '../../models/gallery/gallery_item_model'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { isDateAfter } from '../../utils/calendar_periods'

// Forecasts, with all times in the camera's time zone instead of the phone's. Most values may be missing.

export interface TimeInCameraTimeZone {
  readonly epochMs: number
  /** `epochMs` as date and time in the camera's time zone. */
  readonly wall: Temporal.PlainDateTime
}

export interface ForecastHour {
  readonly time: TimeInCameraTimeZone
  /** How much deer movement the forecast service expects. */
  readonly rating: PredictionRating | undefined
  readonly isNight: boolean
  readonly tempF: number | undefined
  readonly windMph: number | undefined
  /** The direction from which the wind blows. */
  readonly windDegrees: number | undefined
  readonly pressureIn: number | undefined
  readonly clouds: number | undefined
  readonly rainIn: number | undefined
  readonly snowIn: number | undefined
  /** Long-term average of the highest temperature on this day of the year. */
  readonly averageHighF: number | undefined
}

interface Wind {
  readonly mph?: number | undefined
  readonly dir?: string | undefined
}

export interface ForecastDay {
  readonly date: Temporal.PlainDate
  /** How much the deer are expected to move in the morning and in the evening. */
  readonly morning: PredictionRating | undefined
  readonly evening: PredictionRating | undefined
  /** Phase of the rut (the deer's mating season) at the best time of the day. */
  readonly phase: number | undefined
  readonly icon: string | undefined
  readonly highF: number | undefined
  readonly lowF: number | undefined
  readonly chanceOfRain: number | undefined
  readonly rainIn: number | undefined
  readonly pressureIn: number | undefined
  /** Average wind of the day, with the direction from which it blows, such as "NW". */
  readonly averageWind: Wind | undefined
  readonly moonPhase: MoonPhase | undefined
  /** Times of the sun and the moon. They can be undefined: some days have no moonrise or no moonset. */
  readonly sunrise: TimeInCameraTimeZone | undefined
  readonly sunset: TimeInCameraTimeZone | undefined
  readonly moonrise: TimeInCameraTimeZone | undefined
  readonly moonset: TimeInCameraTimeZone | undefined
  readonly hours: readonly ForecastHour[]
}

const timeZoneSuffix = /(Z|[+-]\d\d:?\d\d)$/i
const maxDays = 3

export function createForecastDays(days: readonly DailyForecast[], zone: string): readonly ForecastDay[] {
  return days.slice(0, maxDays).flatMap(day => toDay(day, zone) ?? [])
}

function toDay(day: DailyForecast, zone: string): ForecastDay | undefined {
  const timeOf = (text: string | undefined) => readTime(text, zone)
  const hours = day.hours.flatMap(wire => {
    const time = timeOf(wire.fctTime)
    return time ? [{ wire, time }] : []
  })
  // Uses only the date from the server's text. The text's time is midnight, so converting it to another time zone could
  // change the day.
  const date = /^\d{4}-\d\d-\d\d/.exec(day.date ?? '')?.[0] ?? hours[0]?.time.wall.toPlainDate().toString()
  if (!date) return undefined
  const predictionAt = (text: string | undefined) => {
    const at = timeOf(text)?.epochMs
    return hours.find(({ time }) => time.epochMs === at)?.wire.prediction
  }
  const { fctTimeAm, fctTimePm, fctTimeBest } = day.medians ?? {}
  return {
    date: Temporal.PlainDate.from(date),
    morning: normalizedRating(predictionAt(fctTimeAm)?.normalized),
    evening: normalizedRating(predictionAt(fctTimePm)?.normalized),
    phase: predictionAt(fctTimeBest)?.phase,
    icon: day.icon,
    highF: day.high,
    lowF: day.low,
    chanceOfRain: day.pop,
    rainIn: day.qpf24hr,
    pressureIn: day.avgMslp,
    averageWind: day.avewind,
    moonPhase: moonPhases[day.moonPhase?.phaseCode ?? ''],
    sunrise: timeOf(day.sunrise),
    sunset: timeOf(day.sunset),
    moonrise: timeOf(day.moonrise),
    moonset: timeOf(day.moonset),
    hours: hours.map(({ wire, time }) => ({
      time,
      rating: wire.prediction?.rating === 'strange' ? undefined : wire.prediction?.rating,
      isNight: wire.isNight ?? false,
      tempF: wire.temp,
      windMph: wire.wspd,
      windDegrees: wire.wdir?.degrees,
      pressureIn: wire.mslp,
      clouds: wire.sky,
      rainIn: wire.qpf,
      snowIn: wire.qpfSnow,
      averageHighF: day.avehigh,
    })),
  }
}

/** Parses a time. If the text has no time zone, the time is in the camera's time zone. */
function readTime(text: string | undefined, zone: string): TimeInCameraTimeZone | undefined {
  if (!text) return undefined
  try {
    const at = timeZoneSuffix.test(text)
      ? Temporal.Instant.from(text).toZonedDateTimeISO(zone)
      : Temporal.PlainDateTime.from(text).toZonedDateTime(zone)
    return { epochMs: at.epochMilliseconds, wall: at.toPlainDateTime() }
  } catch {
    return undefined
  }
}

const moonPhases: Readonly<Record<string, MoonPhase>> = {
  N: 'newMoon',
  WXC: 'waxingCrescent',
  FQ: 'firstQuarter',
  WXG: 'waxingGibbous',
  F: 'fullMoon',
  WNG: 'waningGibbous',
  LQ: 'lastQuarter',
  WNC: 'waningCrescent',
}

export function normalizedRating(normalized: number | undefined): PredictionRating | undefined {
  if (normalized === undefined) return undefined
  if (normalized > 0.6) return 'great'
  if (normalized < -0.6) return 'bad'
  if (normalized > 0.2) return 'good'
  return normalized < -0.2 ? 'poor' : 'ok'
}

/** Returns the index of the next hour, or 0 if all are in the past. */
export function findUpcomingForecastHourIndex(hours: readonly ForecastHour[], nowMs = Date.now()): number {
  return Math.max(
    0,
    hours.findIndex(({ time }) => time.epochMs > nowMs),
  )
}

/**
 * Returns today's rating for the morning or, after noon, the evening. Undefined if the forecast is too old to contain
 * today.
 */
export function currentRating(days: readonly ForecastDay[], now: Temporal.PlainDateTime): PredictionRating | undefined {
  const today = days.find(({ date }) => date.equals(now.toPlainDate()))
  return now.hour >= 12 ? today?.evening : today?.morning
}

/** Removes past days from the forecast, unless all of them are past. */
export function removePastForecastDays(
  today: Temporal.PlainDate,
  days: readonly ForecastDay[],
): readonly ForecastDay[] {
  const remaining = days.filter(({ date }) => !isDateAfter(today, date))
  return remaining.length > 0 ? remaining : days
}

/** Returns the index of the first day with an hour in the future. Late at night, that is tomorrow. */
export function findDayIndexOfNextHour(days: readonly ForecastDay[], nowMs = Date.now()): number {
  return Math.max(
    0,
    days.findIndex(({ hours }) => hours.some(({ time }) => time.epochMs > nowMs)),
  )
}

/**
 * Returns the wind to show for a day. For today, this is the wind of the next hour. For other days, it's the day's
 * average: their first hour is midnight, whose wind says little about the day.
 */
export function getWindForForecastDay(
  day: ForecastDay,
  upcomingHour: ForecastHour | undefined,
  today: Temporal.PlainDate,
): Wind {
  const { averageWind, date } = day
  if (averageWind?.mph !== undefined && !date.equals(today)) return averageWind
  const from = upcomingHour?.windDegrees
  return {
    mph: upcomingHour?.windMph,
    dir: from === undefined ? undefined : compassDirectionTexts[windDirectionFromDegrees(from)].short,
  }
}

/**
 * Returns the hour whose forecast is shown for a whole day. For today, this is the next hour. Late in the evening, the
 * next hour already belongs to tomorrow.
 */
export function getUpcomingForecastHour(
  day: ForecastDay,
  days: readonly ForecastDay[],
  today: Temporal.PlainDate,
  nowMs = Date.now(),
): ForecastHour | undefined {
  const upcomingHour =
    day.date.equals(today) && days.flatMap(({ hours }) => hours).find(({ time }) => time.epochMs > nowMs)
  return upcomingHour || day.hours[findUpcomingForecastHourIndex(day.hours, nowMs)]
}
