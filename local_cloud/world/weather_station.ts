/*
 * Samples the simulated sky at the moment of a station's last sync and converts wind, rain and
 * pressure to metric units.
 */
import { isoIn, moonPhaseAt } from './clock'
import { type Device, healthOf } from './device'
import { moonPhases } from './media_json'
import { skyAt } from './sky'

/**
 * For example, a pressure of 29.95 inches becomes 1014.2 and is reported as 1014.
 */
const hectopascalsPerInch = 33.8639
const metersPerSecondPerMph = 0.44704
const millimetersPerInch = 25.4

/** Returns the latest measurements of a weather station. */
export function stationToJson(device: Device) {
  const at = device.lastSyncAt
  const sky = skyAt(at, device.timezone)
  // Takes `batteryLevel` out, so that spreading `health` below doesn't add it to the result.
  const { batteryLevel: _, ...health } = healthOf(device)
  // Multiplying by 10 before rounding and dividing afterwards keeps one decimal: a wind of 10 mph
  // is 4.4704 m/s, reported as 4.5.
  return {
    ...health,
    externalBatteryLevel: 90,
    externalBatteryLevelBar: 'Bar_4',
    summary: sky.summary,
    icon: sky.icon,
    temperature: sky.temperature,
    temperatureHigh: sky.highest,
    temperatureLow: sky.lowest,
    humidity: sky.humidity,
    light: Math.round(sky.sun * 54_000),
    uvi: sky.uvi,
    avgWindSpeed: Math.round(sky.wind * metersPerSecondPerMph * 10) / 10,
    gustWindSpeed: Math.round(sky.gust * metersPerSecondPerMph * 10) / 10,
    windDirection: sky.windDirection,
    rainFall: Math.round(sky.rainIn * millimetersPerInch * 10) / 10,
    pressure: Math.round(sky.pressure * hectopascalsPerInch),
    pressureTendency: sky.pressureTendency,
    cloudCoverage: sky.cloud,
    createdDate: isoIn(device.timezone, at),
    moonPhase: moonPhases[moonPhaseAt(at)],
  }
}
