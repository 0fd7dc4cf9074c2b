import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MapViewport } from '../../../map_sdk/map_view'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import type { WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import { getWindReloadDistance, MapWindBloc } from './map_wind_bloc'

const hourMs = 3_600_000

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2024-11-01T14:50:00Z') }))
afterEach(() => void vi.useRealTimers())

/** A weather service whose wind speed in miles per hour equals the latitude of the place. */
function setUp() {
  const camera = new BehaviorSubject({ center: { lat: 34, lon: -94 }, zoom: 12 } as MapViewport)
  const connection = { isLost: false }
  const getForecast = vi.fn(async ({ lat }: LocationCoordinates, count = 0) => {
    if (connection.isLost) throw new Error('no signal')
    const first = Math.floor(Date.now() / hourMs) * hourMs
    return Array.from({ length: count }, (_, hour) => ({
      datetime: { epochMs: first + hour * hourMs, offsetMs: 0 },
      windSpeedMi: lat,
    })) as unknown as readonly WeatherPeriodHourlyModel[]
  })
  const bloc = new MapWindBloc({ getForecast })
  const reconnects = new Subject<'afterOutage'>()
  const conditions = {
    lifeCycle: { state: new BehaviorSubject<AppLifeCycleState>('resumed') },
    connectivity: { online: new BehaviorSubject(true), reconnects },
  }
  /** Shows the wind, as the map does. Returns a function that hides it. */
  const open = () => {
    const followed = bloc.follow(camera)
    let stopWatching: (() => void) | undefined
    const forecasts = bloc.forecast.subscribe(forecast => {
      stopWatching?.()
      stopWatching = forecast?.watch(conditions)
    })
    return () => {
      followed.dispose()
      forecasts.unsubscribe()
      stopWatching?.()
    }
  }
  const move = async (lat: number) => {
    camera.next({ ...camera.value, center: { lat, lon: -94 } })
    await vi.advanceTimersByTimeAsync(400)
  }
  const shown = () => {
    const { hours, selectedIndex } = bloc.state.value
    const hour = hours.data?.[selectedIndex]
    return [hours.status, hour && new Date(hour.datetime.epochMs).getUTCHours(), hour?.windSpeedMi]
  }
  return { bloc, connection, reconnects, open, move, shown }
}

it('keeps the chosen hour selected when an earlier one is over', async () => {
  const { bloc, open, move, shown } = setUp()
  const close = open()
  await move(34)
  bloc.onItemSelected(3)
  expect(shown()).toEqual(['ready', 17, 34])
  await vi.advanceTimersByTimeAsync(20 * 60_000)
  await move(34.1)
  expect(shown()).toEqual(['ready', 17, 34.1])
  close()
})

it('moves on to the current hour while the map is open, even without a connection', async () => {
  const { connection, open, move, shown } = setUp()
  const close = open()
  await move(34)
  expect(shown()).toEqual(['ready', 14, 34])
  connection.isLost = true
  await vi.advanceTimersByTimeAsync(2 * hourMs)
  expect(shown()).toEqual(['failed', 16, 34])
  close()
})

it('shows the cached wind of a nearby place without a connection, and reloads when online again', async () => {
  const { connection, reconnects, open, move, shown } = setUp()
  const close = open()
  await move(34)
  close()

  connection.isLost = true
  await vi.advanceTimersByTimeAsync(2 * hourMs)
  const closeAgain = open()
  expect(shown()).toEqual(['loading', 16, 34])
  await move(34.5)
  expect(shown()).toEqual(['failed', 16, 34])
  connection.isLost = false
  reconnects.next('afterOutage')
  await vi.advanceTimersByTimeAsync(0)
  expect(shown()).toEqual(['ready', 16, 34.5])

  connection.isLost = true
  await move(36)
  expect(shown()).toEqual(['failed', undefined, undefined])
  closeAgain()
})

it.each([
  [10.2, 0.009],
  [9.5, 0.03],
  [0.5, 5],
])('reloads the wind at zoom %d after moving by %d degrees', (zoom, degrees) => {
  expect(getWindReloadDistance(zoom)).toBe(degrees)
})
