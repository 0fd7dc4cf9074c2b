import * as z from 'zod/mini'
import { optional, whole } from '../json'
import type { RwsStatusModel } from './device_status'

const hPaPerInHg = 33.8639

/** The latest readings of a weather station. */
export const AppDeviceWeatherModel = z.object({
  weatherIcon: optional(z.string()),
  summary: optional(z.string()),
  temperature: optional(z.number()),
  temperatureLow: optional(z.number()),
  temperatureHigh: optional(z.number()),
  humidity: optional(z.number()),
  light: optional(whole),
  uvi: optional(z.number()),
  avgWindSpeed: optional(z.number()),
  gustWindSpeed: optional(z.number()),
  /** In degrees, where it comes from. */
  windDirection: optional(z.number()),
  rainFall: optional(z.number()),
  /** In inHg. */
  pressure: optional(z.number()),
  /** Seconds or milliseconds, to be read with `unixMs`. */
  lastSyncTimestamp: optional(whole),
  cloudCoverage: optional(z.number()),
  createDate: optional(z.string()),
  moonPhase: optional(z.string()),
})
export type AppDeviceWeatherModel = z.infer<typeof AppDeviceWeatherModel>

export function weatherFromStatus(status: RwsStatusModel): AppDeviceWeatherModel {
  const { icon, pressure, createdDate, lastSyncDateUnixTime } = status
  return {
    weatherIcon: icon,
    summary: status.summary,
    temperature: status.temperature,
    temperatureLow: status.temperatureLow,
    temperatureHigh: status.temperatureHigh,
    humidity: status.humidity,
    light: status.light,
    uvi: status.uvi,
    avgWindSpeed: status.avgWindSpeed,
    gustWindSpeed: status.gustWindSpeed,
    windDirection: status.windDirection,
    rainFall: status.rainFall,
    pressure: pressure === undefined ? undefined : pressure / hPaPerInHg,
    lastSyncTimestamp: lastSyncDateUnixTime,
    cloudCoverage: status.cloudCoverage,
    createDate: createdDate,
    moonPhase: status.moonPhase,
  }
}

/** Says nothing of the present: an icon, a summary and the day's range may come from a forecast. */
export function isWeatherEmpty(weather: AppDeviceWeatherModel): boolean {
  const { weatherIcon, summary, temperatureLow, temperatureHigh, lastSyncTimestamp, ...readings } = weather
  return Object.values(readings).every(reading => reading === undefined)
}
