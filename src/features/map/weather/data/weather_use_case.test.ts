import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../../../cloud/cloud_provider'
import type { Operation } from '../../../../cloud/operation'
import type { WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import type { Choices } from '../../../../storage/choices'
import { fromMillisecondsSinceEpoch } from '../../../../utils/camera_time'
import { groupByDay, WeatherUseCase, withPressureChanges } from './weather_use_case'

const phoneZone = process.env.TZ
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  process.env.TZ = 'America/Chicago'
  vi.setSystemTime('2024-11-01T12:00:00-05:00')
})
afterEach(() => {
  vi.useRealTimers()
  if (phoneZone === undefined) delete process.env.TZ
  else process.env.TZ = phoneZone
})

const hours = (count: number, pressures: readonly (number | undefined)[] = []) =>
  Array.from({ length: count }, (_, hour) => ({
    datetime: fromMillisecondsSinceEpoch(Date.now() + hour * 3_600_000),
    pressureIn: pressures[hour],
  })) as unknown as readonly WeatherPeriodHourlyModel[]

it('groups the hours by calendar day, even if a day has 25', () => {
  expect(groupByDay(hours(192)).map(day => day.length)).toEqual([12, 24, 25, 24, 24, 24, 24, 24, 11])
})

it('has an empty group for today if none of its hours is left', () => {
  const [today, tomorrow] = groupByDay(hours(30).slice(12))
  expect([today?.length, tomorrow?.length]).toEqual([0, 18])
})

it('groups the hours by the date in the place’s time zone', () => {
  const berlin = hours(24).map(hour => ({ ...hour, datetime: { ...hour.datetime, offsetMs: 3_600_000 } }))
  // It's noon in Chicago, and six in the evening there.
  expect(groupByDay(berlin).map(day => day.length)).toEqual([6, 18])
})

it('calculates the pressure change since the previous hour if both values are available', () => {
  const changes = withPressureChanges(hours(4, [29.9, 29.95, undefined, 29.97]), 29.92)
  expect(changes.map(({ pressureChange }) => pressureChange?.toFixed(2))).toEqual([
    '-0.02',
    '0.05',
    undefined,
    undefined,
  ])
})

const here = { lat: 34.6, lon: -94.2 }
const there = { lat: 46.1, lon: -89.6 }

/** A weather service whose responses are sent by `answer`. */
function setUp() {
  const asked: { readonly name: string; readonly lat: number; readonly end: (isFine: boolean) => void }[] = []
  const send = <T>(operation: Operation<T>) => {
    const { operationName, variables } = operation.body as {
      operationName: string
      variables: { latitude: number }
    }
    return new Promise<T>((resolve, reject) => {
      const end = (isFine: boolean) =>
        isFine ? resolve({ tempF: variables.latitude, periods: [] } as T) : reject(new Error('no signal'))
      asked.push({ name: operationName, lat: variables.latitude, end })
    })
  }
  const gateway = new BehaviorSubject({ url: 'https://weather.test', key: 'key' })
  const weather = new WeatherUseCase(
    { send } as Pick<CloudProvider, 'send'>,
    { of: () => gateway } as unknown as Pick<Choices, 'of'>,
  )
  const answer = async (lat: number, isFine: boolean) => {
    for (const each of asked.splice(0).filter(each => each.lat === lat || !asked.push(each))) each.end(isFine)
    await new Promise(resolve => setTimeout(resolve))
  }
  return { weather, asked, answer, of: (key: string) => weather.weatherByKey.value.get(key) }
}

it('reports a failure only for the place concerned, and keeps its previous weather', async () => {
  const { weather, asked, answer, of } = setUp()
  void weather.loadWeatherFor('A', here)
  void weather.loadWeatherFor('B', there)
  void weather.loadWeatherFor('B', there)
  expect(asked).toHaveLength(6)
  await answer(here.lat, false)
  expect([of('A')?.status, of('B')?.status]).toEqual(['failed', 'loading'])
  await answer(there.lat, true)
  expect(of('B')).toMatchObject({ status: 'ready', data: { current: { tempF: there.lat } } })

  // The map was moved by some miles.
  void weather.loadWeatherFor('B', { ...there, lon: there.lon + 0.4 })
  expect(asked.every(({ lat }) => lat === there.lat)).toBe(true)
  await answer(there.lat, false)
  expect(of('B')).toMatchObject({ status: 'failed', data: { current: { tempF: there.lat } } })
})

it('ignores a late response for the previous location of a device', async () => {
  const { weather, answer, of } = setUp()
  void weather.loadWeatherFor('A', here)
  void weather.loadWeatherFor('A', there)
  await answer(there.lat, true)
  await answer(here.lat, true)
  expect(of('A')?.data?.point).toEqual(there)
})

it('sends no request if recent weather of a nearby place is cached', async () => {
  const { weather, asked, answer, of } = setUp()
  void weather.loadWeatherFor('A', here)
  await answer(here.lat, true)
  await weather.wantWeatherFor('C', { ...here, lon: here.lon + 0.01 })
  expect(asked).toHaveLength(0)
  expect(of('C')?.status).toBe('ready')
  vi.setSystemTime(Date.now() + 11 * 60_000)
  void weather.wantWeatherFor('C', here)
  expect(asked).toHaveLength(3)
})
