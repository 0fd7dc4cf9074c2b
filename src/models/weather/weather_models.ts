import * as z from 'zod/mini'
import { fromIso8601, fromMillisecondsSinceEpoch, type TimeWithUtcOffset } from '../../utils/camera_time'
import { createLenientListSchema, createOptionalSchema } from '../json_schemas'

// Responses of the weather service. Units are °F, miles, mph, inches and percent. They are converted to the user's
// units for display.

const number = createOptionalSchema(z.number())
const text = createOptionalSchema(z.string())

/**
 * Parses a time of the weather service. It has the UTC offset of its place, or is in UTC. Converts a time in UTC to the
 * phone's local time. Throws if it's invalid.
 */
export function parseWeatherTime(written: string): TimeWithUtcOffset {
  const time = fromIso8601(written)
  return written.endsWith('Z') ? fromMillisecondsSinceEpoch(time.epochMs) : time
}

const moment = z.pipe(
  z.string(),
  z.transform((written, context): TimeWithUtcOffset => {
    try {
      return parseWeatherTime(written)
    } catch {
      context.issues.push({ code: 'custom', message: 'not a time', input: written })
      return z.NEVER
    }
  }),
)

export type LocationModel = z.infer<typeof LocationModel>
export const LocationModel = z.object({ lat: number, lon: number, state: text, city: text })

/**
 * The times of day at which deer are active: a major and a minor period in the morning, and the same in the
 * afternoon. `L` (lower) is the start of a period, `U` (upper) is its end.
 */
const PeakActivityModel = z.object({
  amMajorL: text,
  amMajorU: text,
  amMinorL: text,
  amMinorU: text,
  pmMajorL: text,
  pmMajorU: text,
  pmMinorL: text,
  pmMinorU: text,
})

export type SunMoonModel = z.infer<typeof SunMoonModel>
export const SunMoonModel = z.object({
  moonAge: number,
  /** Illuminated part of the moon in percent. */
  moonIllumination: number,
  moonOverhead: createOptionalSchema(moment),
  /** Name of the moon phase, such as "Waxing Crescent". */
  moonPhase: text,
  moonUnderfoot: createOptionalSchema(moment),
  moonrise: createOptionalSchema(moment),
  moonset: createOptionalSchema(moment),
  peakActivity: createOptionalSchema(PeakActivityModel),
  sunrise: createOptionalSchema(moment),
  sunset: createOptionalSchema(moment),
})

/** Weather at a place at one time. */
export type WeatherCurrentModel = z.infer<typeof WeatherCurrentModel>
export const WeatherCurrentModel = z.object({
  datetime: moment,
  cloudCov: number,
  feelsLikeF: number,
  icon: text,
  location: createOptionalSchema(LocationModel),
  humidity: number,
  precipitationIN: number,
  pressureIN: number,
  pressureMB: number,
  summary: text,
  tempF: number,
  uvi: number,
  visibilityMI: number,
  windDir: text,
  windDirDeg: number,
  windGustMI: number,
  windSpeedMI: number,
  sunmoon: createOptionalSchema(SunMoonModel),
})

/** One hour of a forecast. */
export type WeatherPeriodHourlyModel = z.infer<typeof WeatherPeriodHourlyModel> & {
  /** Change since the hour before, in inches of mercury. */
  readonly pressureChange?: number | undefined
}
const WeatherPeriodHourlyModel = z.object({
  datetime: moment,
  tempF: number,
  feelsLikeF: number,
  windDirDeg: number,
  windDir: text,
  windSpeedMi: number,
  windGustMi: number,
  visibilityMi: number,
  cloudCov: number,
  humidity: number,
  pressureIn: number,
  pressureMb: number,
  /** Probability of rain or snow in percent. */
  pop: number,
  precipIn: number,
  uvi: number,
  summary: text,
  icon: text,
  snowIn: number,
})

export const WeatherHourlyModel = z.object({
  periods: createLenientListSchema(WeatherPeriodHourlyModel, 'hour of a forecast'),
})

/** One day of a forecast. */
export type WeatherPeriodModel = z.infer<typeof WeatherPeriodModel>
const WeatherPeriodModel = z.object({
  datetime: moment,
  icon: text,
  maxTempF: number,
  minTempF: number,
  pop: number,
  precipIN: number,
  summary: text,
  sunmoon: createOptionalSchema(SunMoonModel),
  windDir: text,
  windDirDeg: number,
  windGustMI: number,
  windSpeedMI: number,
})

export const WeatherDailyModel = z.object({ periods: createLenientListSchema(WeatherPeriodModel, 'day of a forecast') })
