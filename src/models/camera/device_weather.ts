import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from '../json_schemas'
import { type RwsStatusModel, weatherReadingSchemas } from './device_status'

const hPaPerInHg = 33.8639

/** Latest measurements of a weather station. */
export const AppDeviceWeatherModel = z.object({
  ...weatherReadingSchemas,
  weatherIcon: createOptionalSchema(z.string()),
  /** Air pressure in inches of mercury. */
  pressure: createOptionalSchema(z.number()),
  /** In seconds or milliseconds. Convert it with `convertTimestampToMs`. */
  lastSyncTimestamp: createOptionalSchema(roundedDownNumberSchema),
  createDate: createOptionalSchema(z.string()),
})
export type AppDeviceWeatherModel = z.infer<typeof AppDeviceWeatherModel>

export function getWeatherFromDeviceStatus(status: RwsStatusModel): AppDeviceWeatherModel {
  const { icon, pressure, createdDate, lastSyncDateUnixTime } = status
  return AppDeviceWeatherModel.parse({
    ...status,
    weatherIcon: icon,
    pressure: pressure === undefined ? undefined : pressure / hPaPerInHg,
    lastSyncTimestamp: lastSyncDateUnixTime,
    createDate: createdDate,
  })
}

/** Whether there are no current measurements. Icon, summary and the day's range don't count: they may be a forecast. */
export function hasNoWeatherMeasurements(weather: AppDeviceWeatherModel): boolean {
  const { weatherIcon, summary, temperatureLow, temperatureHigh, lastSyncTimestamp, ...readings } = weather
  return Object.values(readings).every(reading => reading === undefined)
}
