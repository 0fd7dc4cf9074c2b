import type { DailyForecast, PredictionRating } from '../../cloud/operations/forecast'
import type { MoonPhase } from '../../models/gallery/gallery_item_model'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassTexts } from '../../models/gallery/wind_direction_texts'
import { isAfter } from '../../utils/periods'

// A forecast as the camera's own clock has it, wherever the phone is. All values but the times may be missing.

export interface ForecastTime {
  readonly epochMs: number
  /** What the camera's clock shows then. */
  readonly wall: Temporal.PlainDateTime
}

export interface ForecastHour {
  readonly time: ForecastTime
  /** The service's own. */
  readonly rating: PredictionRating | undefined
  readonly isNight: boolean
  readonly tempF: number | undefined
  readonly windMph: number | undefined
  /** Where it comes from. */
  readonly windDegrees: number | undefined
  readonly pressureIn: number | undefined
  readonly clouds: number | undefined
  readonly rainIn: number | undefined
  readonly snowIn: number | undefined
  /** Usual for the day. */
  readonly averageHighF: number | undefined
}

interface Wind {
  readonly mph?: number | undefined
  readonly dir?: string | undefined
}

export interface ForecastDay {
  readonly date: Temporal.PlainDate
  /** How much the deer move at the usual time of the morning, and of the evening. */
  readonly morning: PredictionRating | undefined
  readonly evening: PredictionRating | undefined
  /** Of the season, at the best time of the day. */
  readonly phase: number | undefined
  readonly icon: string | undefined
  readonly highF: number | undefined
  readonly lowF: number | undefined
  readonly chanceOfRain: number | undefined
  readonly rainIn: number | undefined
  readonly pressureIn: number | undefined
  /** Usual for the day, and where it comes from: "NW". */
  readonly averageWind: Wind | undefined
  readonly moonPhase: MoonPhase | undefined
  /** Some days have no moonrise or no moonset. */
  readonly sunrise: ForecastTime | undefined
  readonly sunset: ForecastTime | undefined
  readonly moonrise: ForecastTime | undefined
  readonly moonset: ForecastTime | undefined
  readonly hours: readonly ForecastHour[]
}

const zoneMark = /(Z|[+-]\d\d:?\d\d)$/i
const mostDays = 3

export function toForecast(days: readonly DailyForecast[], zone: string): readonly ForecastDay[] {
  return days.slice(0, mostDays).flatMap(day => toDay(day, zone) ?? [])
}

function toDay(day: DailyForecast, zone: string): ForecastDay | undefined {
  const timeOf = (text: string | undefined) => readTime(text, zone)
  const wires = day.hours.flatMap(wire => {
    const time = timeOf(wire.fctTime)
    return time ? [{ wire, time }] : []
  })
  // A day is a day of the calendar, whatever zone its midnight is written in.
  const date = /^\d{4}-\d\d-\d\d/.exec(day.date ?? '')?.[0] ?? wires[0]?.time.wall.toPlainDate().toString()
  if (!date) return undefined
  const predictionAt = (text: string | undefined) => {
    const at = timeOf(text)?.epochMs
    return wires.find(({ time }) => time.epochMs === at)?.wire.prediction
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
    hours: wires.map(({ wire, time }) => ({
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

/** A time without a zone is that of the camera's clock. */
function readTime(text: string | undefined, zone: string): ForecastTime | undefined {
  if (!text) return undefined
  try {
    const at = zoneMark.test(text)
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

/** The place of the hour that comes next. When all are over it's the first. */
export function comingHour(hours: readonly ForecastHour[], nowMs = Date.now()): number {
  return Math.max(
    0,
    hours.findIndex(({ time }) => time.epochMs > nowMs),
  )
}

/** What there is to expect of the rest of today. An old forecast may not reach so far. */
export function currentRating(days: readonly ForecastDay[], now: Temporal.PlainDateTime): PredictionRating | undefined {
  const today = days.find(({ date }) => date.equals(now.toPlainDate()))
  return now.hour >= 12 ? today?.evening : today?.morning
}

/** Without the days that are over since the forecast was made, unless all of them are. */
export function daysFrom(today: Temporal.PlainDate, days: readonly ForecastDay[]): readonly ForecastDay[] {
  const left = days.filter(({ date }) => !isAfter(today, date))
  return left.length > 0 ? left : days
}

/** The place of the first day that has an hour left. Late at night that is tomorrow. */
export function comingDay(days: readonly ForecastDay[], nowMs = Date.now()): number {
  return Math.max(
    0,
    days.findIndex(({ hours }) => hours.some(({ time }) => time.epochMs > nowMs)),
  )
}

/** Of the present day the wind of the coming hour. Of another one that hour would be midnight, which says little. */
export function windFor(day: ForecastDay, coming: ForecastHour | undefined, today: Temporal.PlainDate): Wind {
  const { averageWind, date } = day
  if (averageWind?.mph !== undefined && !date.equals(today)) return averageWind
  const from = coming?.windDegrees
  return {
    mph: coming?.windMph,
    dir: from === undefined ? undefined : compassTexts[windDirectionFromDegrees(from)].short,
  }
}

/** The hour whose weather stands for a day: of the present one the coming hour, which late at night is tomorrow's. */
export function hourFor(
  day: ForecastDay,
  days: readonly ForecastDay[],
  today: Temporal.PlainDate,
  nowMs = Date.now(),
): ForecastHour | undefined {
  const coming = day.date.equals(today) && days.flatMap(({ hours }) => hours).find(({ time }) => time.epochMs > nowMs)
  return coming || day.hours[comingHour(day.hours, nowMs)]
}
