import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServerData } from '../../../kernel/server_data'
import type { MapViewport } from '../../../map_sdk/map_view'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import { CurrentWeatherIconBloc } from './current_weather_icon_bloc'
import type { WeatherDataContainer } from './data/weather_use_case'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const camera = new BehaviorSubject({ center: { lat: 34, lon: -94 }, zoom: 12 } as MapViewport)
  const fetchWeather = vi.fn(async (point: LocationCoordinates) => ({ point }) as WeatherDataContainer)
  const flags = { isOn: true }
  const life = new BehaviorSubject<AppLifeCycleState>('resumed')
  const bloc = new CurrentWeatherIconBloc(
    { of: point => new ServerData(() => fetchWeather(point)) },
    { isOn: () => flags.isOn },
    { state: life },
  )
  const subscription = bloc.follow(camera)
  const move = (change: Partial<MapViewport>) => camera.next({ ...camera.value, ...change })
  return { bloc, fetchWeather, subscription, move, flags, life }
}

it.each([
  [8.46, true],
  [8.44, false],
  [8.45, false],
])('shows the chip at zoom %d: %s', (zoom, isVisible) => {
  const { bloc, subscription, move } = setUp()
  move({ zoom })
  expect(bloc.isVisible.value).toBe(isVisible)
  subscription.dispose()
})

it('chooses the place where the map stops, unless the weather is hidden', async () => {
  const { bloc, fetchWeather, subscription, move, flags } = setUp()
  const latitudeAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    await bloc.weather.value?.load()
    return fetchWeather.mock.lastCall?.[0].lat
  }
  move({ center: { lat: 35, lon: -94 } })
  expect([await latitudeAfter(1499), await latitudeAfter(1)]).toEqual([undefined, 35])
  flags.isOn = false
  move({ center: { lat: 36, lon: -94 } })
  expect(await latitudeAfter(1500)).toBe(35)
  subscription.dispose()
})

it('reloads the weather while the map stays open in the foreground', async () => {
  const { fetchWeather, subscription, life } = setUp()
  const requestsAfter = async (minutes: number) => {
    await vi.advanceTimersByTimeAsync(minutes * 60_000)
    return fetchWeather.mock.calls.length
  }
  expect([await requestsAfter(29), await requestsAfter(1)]).toEqual([0, 1])
  life.next('paused')
  expect(await requestsAfter(60)).toBe(1)
  subscription.dispose()
})
