import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import type { MapViewport } from '../../../map_sdk/map_view'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import type { PreferenceStore } from '../../../storage/preference_store'
import { CurrentWeatherIconBloc } from './current_weather_icon_bloc'
import { WeatherUseCase } from './data/weather_use_case'

const minuteMs = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const camera = new BehaviorSubject({ center: { lat: 34, lon: -94 }, zoom: 12 } as MapViewport)
  const requested: number[] = []
  const server = { isBroken: false }
  const send = async ({ body }: ApiCall<unknown>) => {
    const { operationName, variables } = body as { operationName: string; variables: { latitude: number } }
    if (operationName === 'DailyForecastQuery') requested.push(variables.latitude)
    if (server.isBroken) throw new Error('broken')
    return { periods: [] }
  }
  const gateway = new BehaviorSubject({ url: 'https://weather.test', key: 'key' })
  const flags = { isOn: true }
  const life = new BehaviorSubject<AppLifeCycleState>('resumed')
  const places = new WeatherUseCase(
    { send } as unknown as Pick<CloudProvider, 'send'>,
    { of: () => gateway } as unknown as Pick<PreferenceStore, 'of'>,
  )
  const bloc = new CurrentWeatherIconBloc(places, { isOn: () => flags.isOn }, { state: life })
  const subscription = bloc.follow(camera)
  const move = (change: Partial<MapViewport>) => camera.next({ ...camera.value, ...change })
  /** The latitudes for which the weather has been requested after some time. */
  const requestedAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return [...requested]
  }
  return { bloc, places, subscription, server, move, flags, life, requestedAfter }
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

it('loads the weather where the map stops, unless it’s hidden', async () => {
  const { subscription, move, flags, requestedAfter } = setUp()
  move({ center: { lat: 35, lon: -94 } })
  expect([await requestedAfter(1499), await requestedAfter(1)]).toEqual([[], [35]])
  flags.isOn = false
  move({ center: { lat: 36, lon: -94 } })
  expect(await requestedAfter(1500)).toEqual([35])
  subscription.dispose()
})

it('shows recent weather from nearby, but loads that of the middle if the map stays open in the foreground', async () => {
  const { bloc, subscription, move, life, requestedAfter } = setUp()
  expect(await requestedAfter(1500)).toEqual([34])
  move({ center: { lat: 34.5, lon: -94 } })
  expect(await requestedAfter(29 * minuteMs)).toEqual([34])
  expect(await requestedAfter(10 * minuteMs)).toEqual([34, 34.5])
  expect(bloc.weather.value.data?.point.lat).toBe(34.5)
  life.next('paused')
  expect(await requestedAfter(60 * minuteMs)).toHaveLength(2)
  subscription.dispose()
})

it('shows the weather that a sheet has loaded after a failure', async () => {
  const { bloc, places, subscription, server } = setUp()
  server.isBroken = true
  await vi.advanceTimersByTimeAsync(1500)
  expect(bloc.weather.value.status).toBe('failed')
  server.isBroken = false
  await places.of({ lat: 34, lon: -94 }).reload()
  await vi.advanceTimersByTimeAsync(0)
  expect(bloc.weather.value.data?.point.lat).toBe(34)
  subscription.dispose()
})
