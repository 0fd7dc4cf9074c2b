import { forUsers, ok, Refusal, type UserCall } from '../family'
import { dayMs, hourMs, instantAt, isoIn, minuteMs } from '../world/clock'
import type { Device } from '../world/device'
import { skyAt } from '../world/sky'

const steps: Readonly<Record<string, number>> = {
  Minutes: 5 * minuteMs,
  Hourly: hourMs,
  Daily: dayMs,
  Weekly: 7 * dayMs,
}

const hectopascals = 33.8639
const metersInSecond = 0.44704
const millimeters = 25.4
const round = (value: number) => Math.round(value * 100) / 100

/** The station's clock, told as if it stood in UTC. */
const wallOf = (text: string | null) => Date.parse(`${(text ?? '').slice(0, 19)}Z`)

type Measure = (at: number, endAt: number) => unknown

function historyOf(station: Device, from: number, to: number, granularity: string) {
  const zone = station.timezone
  const step = steps[granularity] ?? dayMs
  const isFine = step < dayMs
  const now = Date.now()
  const items = (every: number, measure: Measure) => {
    const count = Math.ceil((to - from) / every)
    return Array.from({ length: count }, (_, index) => instantAt(from + index * every, zone))
      .filter(at => at < now && at >= station.onboardedAt)
      .map(at => ({ startDate: isoIn(zone, at), endDate: isoIn(zone, at + every - 1), value: measure(at, at + every) }))
  }
  /** What is told of a day or a week is that of its noons. */
  const at = (start: number) => skyAt(isFine ? start : start + 13 * hourMs, zone)
  const parts = (values: Readonly<Record<string, number>>) =>
    Object.entries(values).map(([key, value]) => ({ key, value: round(value) }))
  const rainBetween: Measure = (start, end) => {
    let inches = 0
    for (let hour = start; hour < end; hour += hourMs) inches += skyAt(hour, zone).rainIn
    return parts({ SumRainFall: inches * millimeters })
  }
  const dayTemperature: Measure = start => {
    const { highest, lowest } = skyAt(start, zone)
    return parts({ AvgHighTemperature: highest, AvgLowTemperature: lowest, AvgTemperature: (highest + lowest) / 2 })
  }
  const isOfDay = granularity === 'Minutes'
  const temperature = isOfDay
    ? items(step, start => skyAt(start, zone).temperature)
    : items(Math.max(step, dayMs), dayTemperature)
  return {
    Temperature: temperature,
    TemperatureWeekly:
      granularity === 'Hourly' ? items(hourMs, start => parts({ AvgTemperature: skyAt(start, zone).temperature })) : [],
    Wind: items(step, start => {
      const { wind, gust, windDirection } = at(start)
      return parts({
        AvgWindspeed: wind * metersInSecond,
        AvgGustWindspeed: gust * metersInSecond,
        AvgWindDirection: windDirection,
      })
    }),
    WindDirection: items(Math.min(step, dayMs), start => at(start).windDirection),
    Humidity: items(step, start => at(start).humidity),
    CloudCoverage: items(step, start => at(start).cloud),
    AirPressure: items(step, start => round(at(start).pressure * hectopascals)),
    RainFall: items(isOfDay ? hourMs : Math.max(step, dayMs), rainBetween),
  }
}

function stationOf(call: UserCall): Device {
  const key = call.query.get('physicalDeviceIdentifier')
  const station = call.cloud.world.devices.find(device => device.key === key && device.model.code === '420')
  const isShared = station?.shares.some(({ email }) => email === call.user.email)
  if (!station || (station.owner !== call.user && !isShared)) throw new Refusal(404, 'DeviceNotFound')
  return station
}

/** What the weather stations have measured since they stand there. */
export default forUsers({
  'GET /api/v1/device-management/pws/status/aggregation/history': call => {
    const { query } = call
    const [from, to] = [wallOf(query.get('startDate')), wallOf(query.get('endDate'))]
    if (Number.isNaN(from) || Number.isNaN(to)) throw new Refusal(400, 'ValidationError')
    const history: Readonly<Record<string, unknown>> = historyOf(
      stationOf(call),
      from,
      to,
      query.get('granularity') ?? '',
    )
    const asked = query.getAll('aggregations[]')
    return ok(asked.map(aggregation => ({ aggregation, pwsStatusHistoriesInfo: history[aggregation] ?? [] })))
  },
})
