import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createListResponseSchema,
  createOptionalSchema,
  defineServerEnum,
} from '../../models/json_schemas'
import { formatIso8601, type TimeWithUtcOffset } from '../../utils/camera_time'
import { defineApiCall } from '../api_call'

/**
 * Types of measurements of a weather station. The station's history contains a separate series of values for each
 * type.
 */
const RwsStatusAggregation = defineServerEnum({
  temperature: 'Temperature',
  temperatureWeekly: 'TemperatureWeekly',
  wind: 'Wind',
  windDirection: 'WindDirection',
  humidity: 'Humidity',
  cloudCoverage: 'CloudCoverage',
  airPressure: 'AirPressure',
  rainFall: 'RainFall',
})
type RwsStatusAggregation = (typeof RwsStatusAggregation.members)[number]

const AvgRwsStatusAggregation = defineServerEnum({
  avgWindSpeed: 'AvgWindspeed',
  avgGustWindSpeed: 'AvgGustWindspeed',
  avgWindDirection: 'AvgWindDirection',
  avgHighTemperature: 'AvgHighTemperature',
  avgLowTemperature: 'AvgLowTemperature',
  avgTemperature: 'AvgTemperature',
  avgRainfall: 'AvgRainFall',
  sumRainfall: 'SumRainFall',
})
export type AggregatedWeatherValueKey = (typeof AvgRwsStatusAggregation.members)[number]

const reading = z.pipe(
  z.union([z.number(), z.string()]),
  z.transform(value => {
    const number = typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value)
    return Number.isFinite(number) ? number : undefined
  }),
)

/** Some versions of the server capitalize the names of these fields. */
const SubReading = z.pipe(
  z.object({
    key: z.optional(z.unknown()),
    Key: z.optional(z.unknown()),
    value: createOptionalSchema(reading),
    Value: createOptionalSchema(reading),
  }),
  z.transform(({ key, Key, value, Value }) => ({
    key: AvgRwsStatusAggregation.fromWire(key ?? Key),
    value: value ?? Value,
  })),
)

/** The measurement for the period that begins at `startDate`. It's a single value or several named ones. */
export type WeatherStationReading = z.infer<typeof StationReading>
const StationReading = z.pipe(
  z.object({ startDate: z.string(), value: z.optional(z.unknown()) }),
  z.transform(({ startDate, value }) => {
    const parts = Array.isArray(value)
      ? z.parse(createLenientListSchema(SubReading, 'reading of a weather station'), value)
      : []
    const single = z.safeParse(reading, value)
    return { startDate, value: single.success ? single.data : undefined, parts }
  }),
)

const RwsStatusAggregationModel = z.object({
  aggregation: RwsStatusAggregation.optional,
  pwsStatusHistoriesInfo: createLenientListSchema(StationReading, 'reading of a weather station'),
})

export type WeatherStationReadingHistory = Readonly<
  Partial<Record<RwsStatusAggregation, readonly WeatherStationReading[]>>
>

interface HistoryQuery {
  readonly stationId: string
  /** Start of the requested period, in the station's local time. */
  readonly start: TimeWithUtcOffset
  readonly end: TimeWithUtcOffset
  readonly granularity: 'Minutes' | 'Hourly' | 'Daily' | 'Weekly'
}

export const getRwsStatusHistory = ({ stationId, start, end, granularity }: HistoryQuery) =>
  defineApiCall('GET', '/api/v1/device-management/pws/status/aggregation/history', {
    query: {
      physicalDeviceIdentifier: stationId,
      startDate: formatIso8601(start),
      endDate: formatIso8601(end),
      granularity,
      'aggregations[]': RwsStatusAggregation.members.map(RwsStatusAggregation.toWire),
    },
    responseSchema: z.pipe(
      createListResponseSchema(RwsStatusAggregationModel, 'history of a weather station'),
      z.transform((histories): WeatherStationReadingHistory => {
        const known = histories.flatMap(({ aggregation, pwsStatusHistoriesInfo: readings }) =>
          aggregation ? [[aggregation, readings] as const] : [],
        )
        // If there are two series for the same measurement, use the first one.
        return Object.fromEntries(known.reverse())
      }),
    ),
  })
