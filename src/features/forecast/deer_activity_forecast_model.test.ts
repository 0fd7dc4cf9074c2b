/*
 * Checks how the server's forecast response becomes days and hours in the camera's time zone, and
 * what the model and the chart derive from them. Many tests build their input with `dayOf`, pass
 * it through the real response schema with `read`, and hand the result to `createForecastDays`.
 * Times are fixed and the current time is passed in, so results don't depend on the clock or the
 * time zone of the machine.
 */
import { expect, it } from 'vitest'
import { getDeerActivityForecast } from '../../cloud/api_calls/deer_activity_forecast'
import { parseObjectWithSchema } from '../../models/json_schemas'
import { PressureFormatter, TemperatureFormatter } from '../../utils/units'
import { chartViewBoxHeight, createForecastChartAxis, getChartLinePath, getChartValueRange } from './chart_lines'
import {
  createForecastDays,
  currentRating,
  findDayIndexOfNextHour,
  findUpcomingForecastHourIndex,
  getUpcomingForecastHour,
  getWindForForecastDay,
  normalizedRating,
  removePastForecastDays,
} from './deer_activity_forecast_model'

const zone = 'America/Chicago'
const { responseSchema } = getDeerActivityForecast({ lat: 1, lon: 1, estrousDate: undefined })
/**
 * Returns the parsed days, or undefined if the schema rejects the response. Callers that need days
 * fall back to an empty list.
 */
const read = (entity: object) => {
  const bounds = { practicalUpperBounds: 1, practicalLowerBounds: -1 }
  // The case's own fields are spread last, so a case can replace a default, even with undefined to
  // make a bound missing.
  const completeEntity = {
    latitude: 35,
    longitude: -93,
    retrievalDatetime: '2026-11-05T05:00:00Z',
    ...bounds,
    ...entity,
  }
  const body = { viewCreatedAt: '2026-11-05T05:00:00Z', apiVersion: '1', entity: completeEntity }
  return responseSchema && parseObjectWithSchema(responseSchema, body, 'forecast')?.data
}

/** Returns a day with all its hours, from midnight to midnight. */
function dayOf(date: string, fields: object = {}) {
  const start = Temporal.PlainDate.from(date).toZonedDateTime(zone)
  // The length is counted in real hours between two midnights: 25 on 2026-11-01, when the clocks
  // go back, and 24 on the days around it.
  const { hours: length } = start.until(start.add({ days: 1 }), { largestUnit: 'hours' })
  // The two prediction values contradict each other on purpose: -0.7 normalizes to "bad", while
  // the service's own rating is "great". A test can thus tell which one was used.
  const hours = Array.from({ length }, (_, hour) => ({
    fctTime: start.add({ hours: hour }).toInstant().toString(),
    prediction: { normalized: -0.7, rating: 'great', phase: 3 },
  }))
  // Midnight UTC is still the previous evening in Chicago, so converting this text to the camera's
  // zone would give the wrong day.
  return { date: `${date}T00:00:00Z`, hours, ...fields }
}

it('has 73 hours when daylight saving time ends, each in its own day', () => {
  const days = createForecastDays(
    read({ dailyForecast: ['2026-10-31', '2026-11-01', '2026-11-02'].map(date => dayOf(date)) }) ?? [],
    zone,
  )
  expect(days.map(({ hours }) => hours.length)).toEqual([24, 25, 24])
  expect(days.map(({ date }) => date.toString())).toEqual(['2026-10-31', '2026-11-01', '2026-11-02'])
  expect(days.map(({ hours }) => hours.at(-1)?.time.wall.toString())).toEqual([
    '2026-10-31T23:00:00',
    '2026-11-01T23:00:00',
    '2026-11-02T23:00:00',
  ])
})

it('rates mornings and evenings by the normalized prediction, and hours by the service’s rating', () => {
  // The morning time has no zone and means 06:00 in Chicago, while 23:00Z is 17:00 there. Both
  // must match an hour of the day exactly to find its prediction. Without a best time, the phase
  // stays undefined.
  const medians = { fctTimeAm: '2026-11-05T06:00:00', fctTimePm: '2026-11-05T23:00:00Z', fctTimeBest: null }
  const [day] = createForecastDays(
    read({ dailyForecast: [dayOf('2026-11-05', { medians, moonrise: null, icon: 'fog' })] }) ?? [],
    zone,
  )
  expect(day).toMatchObject({ morning: 'bad', evening: 'bad', phase: undefined, moonrise: undefined, icon: 'fog' })
  expect(day?.hours[6]?.rating).toBe('great')
  const at = (hour: number) => Temporal.PlainDateTime.from({ year: 2026, month: 11, day: 5, hour })
  // Noon already counts as evening: 12:00 gives the evening's "good", 11:00 the morning's "bad".
  expect(day && currentRating([{ ...day, evening: 'good' }], at(12))).toBe('good')
  expect(day && currentRating([{ ...day, evening: 'good' }], at(11))).toBe('bad')
})

it.each([
  ['a bound is missing', { practicalLowerBounds: undefined, dailyForecast: [dayOf('2026-11-05')] }],
  ['there are no days', { dailyForecast: [] }],
  ['a rating is unknown', { dailyForecast: [{ hours: [{ prediction: { rating: 'superb' } }] }] }],
])('rejects a response if %s', (_, entity) => {
  expect(read(entity)).toBeUndefined()
})

// The limits themselves belong to the milder rating: 0.6 is still "good" and -0.6 still "poor".
it.each([
  [0.61, 'great'],
  [0.6, 'good'],
  [0.2, 'ok'],
  [-0.2, 'ok'],
  [-0.6, 'poor'],
  [-0.61, 'bad'],
  [undefined, undefined],
])('rates %s as %s', (normalized, rating) => {
  expect(normalizedRating(normalized)).toBe(rating)
})

it('starts at the next hour, or at the first one if all are past', () => {
  const [day] = createForecastDays(read({ dailyForecast: [dayOf('2026-11-05')] }) ?? [], zone)
  const hours = day?.hours ?? []
  // Hours start at midnight, so after 07:30 the next one is 08:00 at index 8. With no later hour,
  // the search's -1 is raised to 0.
  expect(findUpcomingForecastHourIndex(hours, Date.parse('2026-11-05T07:30:00-06:00'))).toBe(8)
  expect(findUpcomingForecastHourIndex(hours, Date.parse('2026-11-07T00:00:00-06:00'))).toBe(0)
})

it('ignores past days and hours of an old forecast', () => {
  const dates = ['2026-11-04', '2026-11-05', '2026-11-06']
  const days = createForecastDays(read({ dailyForecast: dates.map(date => dayOf(date)) }) ?? [], zone).map(
    (day, at) => ({
      ...day,
      morning: (['great', 'poor', 'good'] as const)[at],
    }),
  )
  const today = Temporal.PlainDate.from('2026-11-05')
  expect(currentRating(days, today.toPlainDateTime('06:00'))).toBe('poor')
  expect(currentRating(days, today.add({ days: 3 }).toPlainDateTime('06:00'))).toBeUndefined()
  expect(removePastForecastDays(today, days).map(({ date }) => date.day)).toEqual([5, 6])
  // If no day remains, the same array comes back, not a copy, which is why this compares identity.
  expect(removePastForecastDays(today.add({ days: 3 }), days)).toBe(days)

  const late = Date.parse('2026-11-05T23:30:00-06:00')
  expect(findDayIndexOfNextHour(days, late)).toBe(2)
  // At 23:30 on the 5th, today borrows midnight of the 6th from the next day. The 4th isn't today,
  // so it searches only its own hours and falls back to its first one.
  const hours = days.map(day => getUpcomingForecastHour(day, days, today, late)?.time.wall.toString())
  expect(hours).toEqual(['2026-11-04T00:00:00', '2026-11-06T00:00:00', '2026-11-06T00:00:00'])
})

it('returns the next hour’s wind for today, and the average wind for other days', () => {
  const avewind = { mph: 12, dir: 'NW' }
  const [day, dayWithoutWind] = createForecastDays(
    read({ dailyForecast: [dayOf('2026-11-05', { avewind }), dayOf('2026-11-06')] }) ?? [],
    zone,
  )
  const upcomingHour = day?.hours[0] && { ...day.hours[0], windMph: 3, windDegrees: 180 }
  const today = Temporal.PlainDate.from('2026-11-05')
  const hourly = { mph: 3, dir: 'S' }
  expect(day && getWindForForecastDay(day, upcomingHour, today)).toEqual(hourly)
  // With the 4th as today, the 5th is another day and shows its average. The day without an
  // average falls back to the hourly wind, whatever its date.
  expect(day && getWindForForecastDay(day, upcomingHour, today.subtract({ days: 1 }))).toEqual(avewind)
  expect(dayWithoutWind && getWindForForecastDay(dayWithoutWind, upcomingHour, today)).toEqual(hourly)
})

it('leaves a gap for a missing value, which doesn’t affect the scale', () => {
  const scale = getChartValueRange([29.8, undefined, 30.2, 30])
  expect(scale).toEqual({ low: 29.8, high: 30.2 })
  // Points are 14 units apart, starting at 7, so the gap at index 1 leaves x = 21 unused. The lone
  // first value becomes a closed subpath of its own. The highest value is at y = 0, the lowest at
  // the full height, and 30 is halfway.
  expect(getChartLinePath([29.8, undefined, 30.2, 30], scale)).toBe(
    `M7,${chartViewBoxHeight}ZM35,0L49,${chartViewBoxHeight / 2}`,
  )
})

it.each([
  [new TemperatureFormatter('imperial'), [-7, 40], { low: 0, high: 100 }, ['-50', '0', '50', '100']],
  [new TemperatureFormatter('metric'), [40, 60], { low: 0, high: 100 }, ['-20', '0', '20', '40']],
  [new TemperatureFormatter('metric'), [80, 105], { low: 0, high: 100 }, ['-20', '20', '60']],
  [new PressureFormatter('imperial', 2), [30.09, 30.4], {}, ['30.00', '30.20', '30.40']],
  [new PressureFormatter('metric'), [30.09, 30.4], {}, ['1015', '1020', '1025', '1030']],
  [new PressureFormatter('metric'), [30, 30.02], {}, ['1014', '1015', '1016', '1017']],
  [new PressureFormatter('imperial', 2), [30, 30], {}, ['29.95', '30.00', '30.05']],
])('places a few grid lines at round numbers: %o, %o', (formatter, values, bounds, labels) => {
  const { low, high, steps } = createForecastChartAxis(getChartValueRange(values, bounds), formatter)
  expect(steps.map(({ label }) => label)).toEqual(labels)
  // The axis must enclose the values in their original unit, even if the labels are metric. For 40
  // to 60 °F, the top label of 40 °C stands for 104 °F.
  expect(low <= Math.min(...values) && high >= Math.max(...values)).toBe(true)
})
