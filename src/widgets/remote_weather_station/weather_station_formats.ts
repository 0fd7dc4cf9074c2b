import type { AppDeviceWeatherModel } from '../../models/camera/device_weather'
import type { MeasurementUnit } from '../../models/display_options'
import { windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import {
  type MeasurementFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  TemperatureFormatter,
  WindFormatter,
} from '../../utils/units'
import { parseMoonPhase } from '../weather/weather_icons'
import { weatherStationReadingTexts as texts } from './weather_station_reading_texts'

// Formats the readings of a weather station. Missing readings become a dash.

const written = (formatter: MeasurementFormatter, value: number | undefined, style?: 'title') =>
  value === undefined ? texts.unknown : formatter.format(value, style)

export const formatWeatherStationTemperature = (value: number | undefined, unit: MeasurementUnit): string =>
  written(new TemperatureFormatter(unit, false), value)

/** Formats the speed and direction of the wind. Leaves out the direction if there is no wind. */
export function windText({ avgWindSpeed, windDirection }: AppDeviceWeatherModel, unit: MeasurementUnit): string {
  if (avgWindSpeed === undefined || windDirection === undefined) return texts.unknown
  const speed = new WindFormatter(unit, 'metric').format(avgWindSpeed)
  const point = windDirectionValues[Math.round((windDirection % 360) / 22.5) % 16]
  return /^0(?!\.)/.test(speed) || !point ? speed : `${speed}, ${compassDirectionTexts[point].short}`
}

interface StationMeasurement {
  /** What was measured. Determines the icon and the test ID. */
  readonly key: 'windSpeed' | 'moonPhase' | 'precipitation' | 'airPressure' | 'rainfall' | 'weatherRange'
  readonly value: string
}

/** Returns the readings of a weather station as text, in their order on the screen. */
export function formatWeatherStationReadings(
  weather: AppDeviceWeatherModel,
  unit: MeasurementUnit,
): readonly StationMeasurement[] {
  const { humidity, pressure, rainFall, temperatureLow, temperatureHigh } = weather
  const phase = parseMoonPhase(weather.moonPhase)
  const [low, high] = [temperatureLow, temperatureHigh].map(each => formatWeatherStationTemperature(each, unit))
  return [
    { key: 'windSpeed', value: windText(weather, unit) },
    { key: 'moonPhase', value: phase ? texts.moonPhases[phase] : texts.unknown },
    { key: 'precipitation', value: humidity === undefined ? texts.unknown : `${Math.trunc(humidity)} %` },
    { key: 'airPressure', value: written(new PressureFormatter(unit, 2), pressure, 'title') },
    { key: 'rainfall', value: written(new RainfallInchAndMmFormatter(unit), rainFall) },
    { key: 'weatherRange', value: low === high ? `${low}` : `${low} – ${high}` },
  ]
}
