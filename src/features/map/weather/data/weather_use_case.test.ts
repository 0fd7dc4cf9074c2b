/*
 * Checks how weather data is parsed, grouped by day, given pressure changes, and loaded and shared
 * between places. The clock and the phone's time zone are fixed before each test. The loading
 * tests use `setUp`, which collects the requests of a real `WeatherUseCase` in a list: a test
 * starts a load, calls `respond` for a latitude and then looks at the resulting state.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import type { ApiCall } from '../../../../cloud/api_call'
import type { CloudProvider } from '../../../../cloud/cloud_provider'
import { WeatherCurrentModel, type WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import type { PreferenceStore } from '../../../../storage/preference_store'
import { fromMillisecondsSinceEpoch } from '../../../../utils/camera_time'
import { formatWeatherTimeOfDay, isOutsidePhoneTimeZone } from '../../../../widgets/weather/weather_formats'
import { addHourlyPressureChanges, groupByDay, WeatherUseCase } from './weather_use_case'

const phoneZone = process.env.TZ
beforeEach(() => {
  // Only `Date` is faked, so the real `setTimeout` in `respond` still fires and lets promise
  // callbacks run before the test goes on.
  vi.useFakeTimers({ toFake: ['Date'] })
  process.env.TZ = 'America/Chicago'
  vi.setSystemTime('2024-11-01T12:00:00-05:00')
})
afterEach(() => {
  vi.useRealTimers()
  // Assigning undefined to an environment variable would store the text "undefined", so the
  // variable is deleted instead.
  if (phoneZone === undefined) delete process.env.TZ
  else process.env.TZ = phoneZone
})

const hours = (count: number, pressures: readonly (number | undefined)[] = []) =>
  Array.from({ length: count }, (_, hour) => ({
    datetime: fromMillisecondsSinceEpoch(Date.now() + hour * 3_600_000),
    pressureIn: pressures[hour],
  })) as unknown as readonly WeatherPeriodHourlyModel[]

it('converts times in UTC to the phone’s local time, and keeps those of other time zones', () => {
  const sunmoon = { sunrise: '2024-11-01T12:40:00Z', sunset: '2024-11-01T17:05:00+01:00' }
  // `datetime` falls after the end of daylight saving time in Chicago: 02:00 UTC minus six hours
  // is 8 pm, while the sunrise at 12:40 UTC is shifted by only five.
  const { sunmoon: sun, datetime } = z.parse(WeatherCurrentModel, { datetime: '2024-11-04T02:00:00.000Z', sunmoon })
  expect([sun?.sunrise, sun?.sunset, datetime].map(formatWeatherTimeOfDay)).toEqual(['7:40 am', '5:05 pm', '8:00 pm'])
  expect([sun?.sunrise, sun?.sunset, datetime].map(time => time && isOutsidePhoneTimeZone(time))).toEqual([
    false,
    true,
    false,
  ])
})

it('groups the hours by calendar day, even if a day has 25', () => {
  // The hours begin at noon, which leaves 12 for the first day. The clocks go back on the third
  // day, and 11 hours remain for the ninth.
  expect(groupByDay(hours(192)).map(day => day.length)).toEqual([12, 24, 25, 24, 24, 24, 24, 24, 11])
})

it('has an empty group for today if none of its hours is left', () => {
  // Without the first 12 hours the list begins at midnight, yet `groupByDay` still opens with a
  // group for the present date.
  const [today, tomorrow] = groupByDay(hours(30).slice(12))
  expect([today?.length, tomorrow?.length]).toEqual([0, 18])
})

it('groups the hours by the date in the place’s time zone', () => {
  const berlin = hours(24).map(hour => ({ ...hour, datetime: { ...hour.datetime, offsetMs: 3_600_000 } }))
  // In Berlin, the first of the 24 hours begins at 6 pm, so only six hours are left of the first day.
  expect(groupByDay(berlin).map(day => day.length)).toEqual([6, 18])
})

it('calculates the pressure change since the previous hour if both values are available', () => {
  // The first hour gives 29.90 - 29.92. The missing third value leaves two hours without a change,
  // its own and the next.
  const changes = addHourlyPressureChanges(hours(4, [29.9, 29.95, undefined, 29.97]), 29.92)
  expect(changes.map(({ pressureChange }) => pressureChange?.toFixed(2))).toEqual([
    '-0.02',
    '0.05',
    undefined,
    undefined,
  ])
})

const here = { lat: 34.6, lon: -94.2 }
const there = { lat: 46.1, lon: -89.6 }

/** A weather service whose responses are sent by `respond`. */
function setUp(periods: readonly WeatherPeriodHourlyModel[] = []) {
  const requests: { readonly name: string; readonly lat: number; readonly finish: (isSuccessful: boolean) => void }[] =
    []
  const send = <T>(apiCall: ApiCall<T>) => {
    const { operationName, variables } = apiCall.body as {
      operationName: string
      variables: { latitude: number }
    }
    return new Promise<T>((resolve, reject) => {
      // One response fits all three calls: conditions use `tempF` and `pressureIN`, forecasts use
      // `periods`. The latitude as temperature shows which place the data belongs to.
      const finish = (isSuccessful: boolean) =>
        isSuccessful
          ? resolve({ tempF: variables.latitude, pressureIN: 29.92, periods } as T)
          : reject(new Error('no signal'))
      requests.push({ name: operationName, lat: variables.latitude, finish })
    })
  }
  const gateway = new BehaviorSubject({ url: 'https://weather.test', key: 'key' })
  const weather = new WeatherUseCase(
    { send } as Pick<CloudProvider, 'send'>,
    { of: () => gateway } as unknown as Pick<PreferenceStore, 'of'>,
  )
  const respond = async (lat: number, isSuccessful: boolean) => {
    // `splice` empties the list, and the filter puts requests for other places back: `push`
    // returns the new length, which is never 0 here, so its negation keeps them out of the loop.
    for (const each of requests.splice(0).filter(each => each.lat === lat || !requests.push(each)))
      each.finish(isSuccessful)
    await new Promise(resolve => setTimeout(resolve))
  }
  return { weather, requests, respond }
}

const milesNorth = ({ lat, lon }: typeof here, miles: number) => ({ lat: lat + miles / 69, lon })

it('loads each place for itself', async () => {
  const { weather, requests, respond } = setUp()
  void weather.of(here).load()
  void weather.of(there).load()
  expect(requests).toHaveLength(6)
  await respond(here.lat, false)
  await respond(there.lat, true)
  expect(weather.of(here).value).toMatchObject({ status: 'failed', data: undefined })
  expect(weather.of(there).value).toMatchObject({ status: 'ready', data: { current: { tempF: there.lat } } })
  // The weather of another place would be wrong under a device's name.
  expect(weather.of(milesNorth(there, 40)).value.data).toBeUndefined()
})

it('shares the weather of places that are close together', async () => {
  const { weather, requests, respond } = setUp()
  void weather.of(here).load()
  await respond(here.lat, true)
  // One mile is about 1609 metres, below the 3000 within which `of` returns the same data. That
  // counts as fresh for 10 minutes, so 11 minutes later all three requests are sent again.
  const neighbor = weather.of(milesNorth(here, 1))
  await neighbor.load()
  expect(requests).toHaveLength(0)
  vi.setSystemTime(Date.now() + 11 * 60_000)
  void neighbor.load()
  expect(requests).toHaveLength(3)
})

it('adds the first hour’s pressure change afterwards, unless the weather is being reloaded', async () => {
  const { weather, requests, respond } = setUp(hours(2, [29.9, 29.95]))
  const place = weather.of(here)
  const firstChange = () => place.value.data?.hourlyByDay[0]?.[0]?.pressureChange?.toFixed(2)
  void place.load()
  await respond(here.lat, true)
  expect([place.value.status, firstChange(), requests.length]).toEqual(['ready', undefined, 1])
  void place.reload()
  // This answers the pressure request left over from the first load, whose result must not appear
  // after the reload. The next response completes the reload, and the one after it brings the new
  // pressure: 29.90 - 29.92.
  requests.shift()?.finish(true)
  await respond(here.lat, true)
  expect(firstChange()).toBeUndefined()
  await respond(here.lat, true)
  expect(firstChange()).toBe('-0.02')
})
