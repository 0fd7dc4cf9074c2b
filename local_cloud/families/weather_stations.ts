import { forUsers, ok, Refusal, type UserCall } from '../family'
import { dayMs, hourMs, instantAt, isoIn, minuteMs } from '../world/clock'
import type { Device } from '../world/device'
import { skyAt } from '../world/sky'
import { requireDevice } from './devices'

const stepMs: Readonly<Record<string, number>> = {
  Minutes: 5 * minuteMs,
  Hourly: hourMs,
  Daily: dayMs,
  Weekly: 7 * dayMs,
}

const hectopascalsPerInch = 33.8639
const metersPerSecondPerMph = 0.44704
const millimetersPerInch = 25.4
const round = (value: number) => Math.round(value * 100) / 100

/** Reads a time on the station's clock as if it were UTC, ignoring the offset. */
const wallTimeOf = (text: string | null) => Date.parse(`${(text ?? '').slice(0, 19)}Z`)

type Measure = (at: number, endAt: number) => unknown

function historyOf(station: Device, from: number, to: number, granularity: string) {
  const zone = station.timezone
  const step = stepMs[granularity] ?? dayMs
  const isFine = step < dayMs
  const now = Date.now()
  const items = (intervalMs: number, measure: Measure) => {
    const count = Math.ceil((to - from) / intervalMs)
    return Array.from({ length: count }, (_, index) => instantAt(from + index * intervalMs, zone))
      .filter(at => at < now && at >= station.onboardedAt)
      .map(at => ({
        startDate: isoIn(zone, at),
        endDate: isoIn(zone, at + intervalMs - 1),
        value: measure(at, at + intervalMs),
      }))
  }
  /**
   * Returns the weather for an entry of a chart. Entries for a day or a week use the weather of the first day at 1 pm.
   */
  const at = (start: number) => skyAt(isFine ? start : start + 13 * hourMs, zone)
  const parts = (values: Readonly<Record<string, number>>) =>
    Object.entries(values).map(([key, value]) => ({ key, value: round(value) }))
  const rainBetween: Measure = (start, end) => {
    let inches = 0
    for (let hour = start; hour < end; hour += hourMs) inches += skyAt(hour, zone).rainIn
    return parts({ SumRainFall: inches * millimetersPerInch })
  }
  const dayTemperature: Measure = start => {
    const { highest, lowest } = skyAt(start, zone)
    return parts({ AvgHighTemperature: highest, AvgLowTemperature: lowest, AvgTemperature: (highest + lowest) / 2 })
  }
  const isByMinutes = granularity === 'Minutes'
  const temperature = isByMinutes
    ? items(step, start => skyAt(start, zone).temperature)
    : items(Math.max(step, dayMs), dayTemperature)
  return {
    Temperature: temperature,
    TemperatureWeekly:
      granularity === 'Hourly' ? items(hourMs, start => parts({ AvgTemperature: skyAt(start, zone).temperature })) : [],
    Wind: items(step, start => {
      const { wind, gust, windDirection } = at(start)
      return parts({
        AvgWindspeed: wind * metersPerSecondPerMph,
        AvgGustWindspeed: gust * metersPerSecondPerMph,
        AvgWindDirection: windDirection,
      })
    }),
    WindDirection: items(Math.min(step, dayMs), start => at(start).windDirection),
    Humidity: items(step, start => at(start).humidity),
    CloudCoverage: items(step, start => at(start).cloud),
    AirPressure: items(step, start => round(at(start).pressure * hectopascalsPerInch)),
    RainFall: items(isByMinutes ? hourMs : Math.max(step, dayMs), rainBetween),
  }
}

function stationOf(call: UserCall): Device {
  const station = requireDevice(call, call.query.get('physicalDeviceIdentifier'))
  if (station.model.code !== '420') throw new Refusal(404, 'DeviceDoesNotExist')
  return station
}

/** The measurements of a weather station since its setup. */
export default forUsers({
  'GET /api/v1/device-management/pws/status/aggregation/history': call => {
    const { query } = call
    const [from, to] = [wallTimeOf(query.get('startDate')), wallTimeOf(query.get('endDate'))]
    if (Number.isNaN(from) || Number.isNaN(to)) throw new Refusal(400, 'ValidationError')
    const history: Readonly<Record<string, unknown>> = historyOf(
      stationOf(call),
      from,
      to,
      query.get('granularity') ?? '',
    )
    const aggregations = query.getAll('aggregations[]')
    return ok(aggregations.map(aggregation => ({ aggregation, pwsStatusHistoriesInfo: history[aggregation] ?? [] })))
  },
})
