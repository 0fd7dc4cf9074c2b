import * as z from 'zod/mini'
import { formatIso8601 } from '../../utils/camera_time'
import { createOptionalSchema } from '../json_schemas'
import type { WeatherCurrentModel } from './weather_models'

const number = createOptionalSchema(z.number())
const text = createOptionalSchema(z.string())

/** Weather at the time and place of a map marker. It's stored with the marker, in the units of the weather service. */
export type MarkerWeatherInfoModel = z.infer<typeof MarkerWeatherInfoModel>
export const MarkerWeatherInfoModel = z.object({
  temperature: number,
  summary: text,
  icon: text,
  visibility: number,
  humidity: number,
  pressure: number,
  wind: number,
  windGust: number,
  /** Name of the moon phase, such as "WaxingCrescent". */
  moonPhase: text,
  moonIllumination: number,
  sunset: text,
  sunrise: text,
  moonset: text,
  moonrise: text,
})

export function createMarkerWeatherInfo(current: WeatherCurrentModel): MarkerWeatherInfoModel {
  const { sunmoon } = current
  const written = (key: 'sunset' | 'sunrise' | 'moonset' | 'moonrise') => {
    const moment = sunmoon?.[key]
    return moment && formatIso8601(moment)
  }
  return {
    temperature: current.tempF,
    summary: current.summary,
    icon: current.icon,
    visibility: current.visibilityMI,
    humidity: current.humidity,
    pressure: current.pressureIN,
    wind: current.windSpeedMI,
    windGust: current.windGustMI,
    moonPhase: sunmoon?.moonPhase?.replaceAll(' ', ''),
    moonIllumination: sunmoon?.moonIllumination,
    sunset: written('sunset'),
    sunrise: written('sunrise'),
    moonset: written('moonset'),
    moonrise: written('moonrise'),
  }
}
