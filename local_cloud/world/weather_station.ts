import { dayMs, hourMs, isoIn, moonPhaseAt, wallClock } from './clock'
import { type Device, healthOf } from './device'
import { moonPhases, weatherAt } from './media_json'

const hectopascals = 33.8639

/** What a weather station has measured last. */
export function stationToJson(device: Device) {
  const at = device.lastSyncAt
  const hour = (wallClock(at, device.timezone) % dayMs) / hourMs
  const sun = Math.max(0, Math.sin(((hour - 6.5) / 12) * Math.PI))
  const { wind, windDirection, pressure, pressureTendency } = weatherAt(at)
  const { batteryLevel: _, ...health } = healthOf(device)
  return {
    ...health,
    externalBatteryLevel: 90,
    externalBatteryLevelBar: 'Bar_4',
    summary: pressureTendency === 'Falling' ? 'Mostly cloudy' : 'Clear',
    icon: pressureTendency === 'Falling' ? 'mcloudy.png' : 'clear.png',
    temperature: Math.round((38 + sun * 17) * 10) / 10,
    temperatureHigh: 55.4,
    temperatureLow: 36.9,
    humidity: Math.round(88 - sun * 40),
    light: Math.round(sun * 54_000),
    uvi: Math.round(sun * 40) / 10,
    avgWindSpeed: wind,
    gustWindSpeed: Math.round(wind * 16) / 10,
    windDirection,
    rainFall: pressureTendency === 'Falling' ? 0.12 : 0,
    pressure: Math.round(pressure * hectopascals),
    pressureTendency,
    cloudCoverage: pressureTendency === 'Falling' ? 75 : 10,
    createdDate: isoIn(device.timezone, at),
    moonPhase: moonPhases[moonPhaseAt(at)],
  }
}
