import * as z from 'zod/mini'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import {
  createLenientListSchema,
  createOptionalSchema,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

// The deer forecast comes from a third-party service. Its values are in °F, mph, inches and inches of mercury.

export const PredictionRating = defineServerEnum({ bad: 'bad', poor: 'poor', ok: 'ok', good: 'good', great: 'great' })
export type PredictionRating = (typeof PredictionRating.members)[number]

/** Reads a number that is nested in an object, as in `{ english: 72 }`. */
const numberIn = (key: string) =>
  z.pipe(
    z.nullish(z.record(z.string(), z.unknown())),
    z.transform(record => {
      const value = record?.[key]
      return typeof value === 'number' ? value : undefined
    }),
  )

const time = createOptionalSchema(z.string())

/** Number of the last phase of the rut. Phase 0 is the time before the season, the last phase the time after it. */
const lastPhase = 14
const phase = z.pipe(
  z.optional(z.unknown()),
  z.transform(value => {
    if (value === undefined || value === null) return undefined
    return typeof value === 'number' && value >= 0 && value <= lastPhase ? Math.trunc(value) : lastPhase
  }),
)

const rating = z.pipe(
  z.optional(z.unknown()),
  z.transform(wire =>
    wire === undefined || wire === null ? undefined : (PredictionRating.fromWire(wire) ?? 'strange'),
  ),
)

const HourlyForecast = z.object({
  fctTime: time,
  temp: numberIn('english'),
  sky: createOptionalSchema(z.number()),
  wspd: numberIn('english'),
  wdir: createOptionalSchema(
    z.object({ dir: createOptionalSchema(z.string()), degrees: createOptionalSchema(z.number()) }),
  ),
  qpf: numberIn('english'),
  qpfSnow: numberIn('english'),
  mslp: numberIn('english'),
  isNight: createOptionalSchema(z.boolean()),
  prediction: createOptionalSchema(z.object({ phase, normalized: createOptionalSchema(z.number()), rating })),
})

const DailyForecast = z.object({
  date: time,
  high: numberIn('fahrenheit'),
  low: numberIn('fahrenheit'),
  avehigh: numberIn('fahrenheit'),
  avewind: createOptionalSchema(
    z.object({ mph: createOptionalSchema(z.number()), dir: createOptionalSchema(z.string()) }),
  ),
  icon: createOptionalSchema(z.string()),
  pop: createOptionalSchema(roundedDownNumberSchema),
  avgMslp: createOptionalSchema(z.number()),
  qpf24hr: numberIn('english'),
  sunrise: time,
  sunset: time,
  moonrise: time,
  moonset: time,
  moonPhase: createOptionalSchema(z.object({ phaseCode: createOptionalSchema(z.string()) })),
  medians: createOptionalSchema(z.object({ fctTimeAm: time, fctTimePm: time, fctTimeBest: time })),
  hours: createLenientListSchema(HourlyForecast, 'hour of a forecast'),
})
export type DailyForecast = z.infer<typeof DailyForecast>

const ForecastResponse = z.pipe(
  z.object({
    viewCreatedAt: z.string(),
    apiVersion: z.string(),
    entity: z.object({
      latitude: z.number(),
      longitude: z.number(),
      retrievalDatetime: z.string(),
      practicalUpperBounds: z.number(),
      practicalLowerBounds: z.number(),
      dailyForecast: createLenientListSchema(DailyForecast, 'day of a forecast'),
    }),
  }),
  z.transform(({ entity: { dailyForecast: days } }, context): readonly DailyForecast[] => {
    // An unknown rating means that the service has changed: reject the forecast instead of showing a wrong one.
    const isStrange = days.some(({ hours }) => hours.some(({ prediction }) => prediction?.rating === 'strange'))
    if (!isStrange && days.length > 0) return days
    context.issues.push({ code: 'custom', message: isStrange ? 'unknown rating' : 'no days', input: days.length })
    return z.NEVER
  }),
)

interface ForecastQuery {
  readonly lat: number
  readonly lon: number
  /** Month and day on which the rut (the deer's mating season) peaks: "11-05". */
  readonly estrousDate: string | undefined
}

export const getDeerActivityForecast = ({ lat, lon, estrousDate }: ForecastQuery) =>
  defineApiCall('GET', '/predictor/api/v1/predict', {
    host: { baseUrl: () => appBuildTimeSettings.forecastUrl },
    headers: { 'X-Api-Key': appBuildTimeSettings.forecastKey },
    query: { latitude: lat, longitude: lon, estrousDate, forecastDays: 3 },
    responseSchema: ForecastResponse,
  })

/** Sets the date on which the rut (the deer's mating season) peaks at a camera's location. */
export const setEstrousDate = (id: string, { month, day }: { readonly month: number; readonly day: number }) =>
  defineApiCall('PATCH', buildApiPath`/api/v4/device-management/devices/${id}/estrous-date`, {
    body: { month, day },
    ifOutcomeUnknown: 'repeat',
  })
