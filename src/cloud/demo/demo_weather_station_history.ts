import { formatIso8601, fromIso8601, treatLocalTimeAsUtc } from '../../utils/camera_time'

// Random measurements for the weather station of the demo.

type Parts = Readonly<Record<string, number>>
/**
 * Functions that compute measurements from a random number between 0 and 1. All values of one reading are computed
 * from the same number.
 */
type Measures = Readonly<Record<string, (chance: number) => number | Parts>>

const usual: Measures = {
  Humidity: chance => chance * 100,
  CloudCoverage: chance => chance * 26_200,
  AirPressure: chance => chance * 6.32 + 25.69,
  RainFall: chance => chance,
}

const ofAnHour: Measures = {
  ...usual,
  Temperature: chance => chance * 100,
  Wind: chance => ({
    AvgGustWindspeed: chance * 80 + 15 + Math.random() * 10,
    AvgWindspeed: Math.max(0, chance * 80 - 10 + Math.random() * 10),
    AvgWindDirection: Math.random() * 360,
  }),
}

const ofADay: Measures = {
  ...usual,
  Temperature: chance => ({
    AvgHighTemperature: chance * 80 + 15 + Math.random() * 10,
    AvgLowTemperature: chance * 80 - 10 + Math.random() * 10,
    AvgTemperature: chance * 80 + Math.random() * 10,
  }),
  Wind: chance => ({ AvgWindspeed: chance * 80 }),
  WindDirection: chance => chance * 360,
}

/** Number of requested days for each granularity. */
const days: Readonly<Record<string, number>> = { Hourly: 7, Daily: 31, Weekly: 93 }

export function demoStationHistory(query: URLSearchParams) {
  const granularity = query.get('granularity') ?? ''
  const count = days[granularity]
  const { epochMs } = fromIso8601(query.get('startDate') ?? '')
  const requestedStart = Temporal.Instant.fromEpochMilliseconds(epochMs).toZonedDateTimeISO('UTC').toPlainDateTime()
  // To show a week, the app requests hourly values for nine days: the week, the day before it and the day after it.
  // Only return values for the week itself.
  const start = granularity === 'Hourly' ? requestedStart.add({ days: 1 }) : requestedStart
  const startOf = (index: number) => start.add(count === undefined ? { hours: index } : { days: index })
  return Object.entries(count === undefined ? ofAnHour : ofADay).map(([aggregation, measure]) => ({
    aggregation,
    pwsStatusHistoriesInfo: Array.from({ length: count ?? 24 }, (_, index) => ({
      startDate: formatIso8601(treatLocalTimeAsUtc(startOf(index))),
      endDate: formatIso8601(treatLocalTimeAsUtc(startOf(index + 1).subtract({ milliseconds: 1 }))),
      value: written(measure(Math.random())),
    })),
  }))
}

const written = (value: number | Parts) =>
  typeof value === 'number' ? value : Object.entries(value).map(([key, part]) => ({ key, value: part }))
