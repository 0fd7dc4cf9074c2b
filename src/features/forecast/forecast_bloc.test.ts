import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { PreferenceStore } from '../../storage/preference_store'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { DeerMovementForecastBloc, getDeerEstrusDate } from './forecast_bloc'

const camera = (id: string, fields: Partial<AppCameraModel> = {}) =>
  ({
    id,
    name: id,
    model: 608,
    subscription: {},
    isPlanKnown: true,
    lat: 45,
    lon: -93,
    timezone: 'America/Chicago',
    ...fields,
  }) as AppCameraModel

function setUp(devices: readonly AppCameraModel[]) {
  const records = new BehaviorSubject(devices)
  const chosen = new BehaviorSubject('')
  const requests: { path: string; lat: unknown; respond: (days?: unknown) => void; fail: () => void }[] = []
  const send = ({ path, query }: { path: string; query?: { latitude: number } }) =>
    new Promise((resolve, reject) =>
      requests.push({ path, lat: query?.latitude, respond: resolve, fail: () => reject(new Error('no')) }),
    )
  const change = (id: string, changed: () => Partial<AppCameraModel>) =>
    records.next(records.value.map(each => (each.id === id ? { ...each, ...changed() } : each)))
  const bloc = new DeerMovementForecastBloc(
    { send: vi.fn(send) as unknown as CloudProvider['send'] },
    { cameras: { records, change } } as unknown as LocalCamerasUseCase,
    { of: () => chosen, set: (_: unknown, id: string) => chosen.next(id) } as unknown as PreferenceStore,
  )
  return { bloc, requests, records }
}

const forecastWith = (icon: string) => [{ date: '2026-11-05', icon, hours: [] }]

it('offers the user’s own cameras with a plan, and selects one with a location', () => {
  const { bloc } = setUp([
    camera('station', { model: 420 }),
    camera('feeder', { model: 527 }),
    camera('shared', { isForeign: true }),
    camera('no plan', { subscription: undefined }),
    camera('nowhere', { lat: 0, lon: 0 }),
    camera('creek'),
    camera('plan unknown', { subscription: undefined, isPlanKnown: false }),
  ])
  expect(bloc.cameras.value.offered?.map(({ id }) => id)).toEqual(['nowhere', 'creek', 'plan unknown'])
  expect(bloc.cameras.value.selected?.id).toBe('creek')
})

it('shows the forecast of the last chosen camera if the responses arrive in the wrong order', async () => {
  const [a, b] = [camera('a'), camera('b', { lat: 46 })]
  const { bloc, requests } = setUp([a, b])
  bloc.open()
  bloc.choose(b)
  expect(requests.map(({ lat }) => lat)).toEqual([45, 46])
  requests[1]?.respond(forecastWith('rain'))
  await waitForPendingPromises()
  requests[0]?.respond(forecastWith('snow'))
  await waitForPendingPromises()
  expect(bloc.forecast.value.data?.[0]?.icon).toBe('rain')
})

it('keeps the old peak date if the server refuses the new one, and reloads the forecast after it is accepted', async () => {
  const { bloc, requests, records } = setUp([camera('a', { estrousDate: '11-15' })])
  bloc.open()
  const save = (day: number) => {
    const { selected } = bloc.cameras.value
    return selected && bloc.saveEstrusDate(selected, Temporal.PlainDate.from({ year: 2026, month: 11, day }))
  }
  await save(15)
  expect(requests).toHaveLength(1)
  const refused = save(5)
  requests.at(-1)?.fail()
  await expect(refused).rejects.toThrow()
  expect(records.value[0]?.estrousDate).toBe('11-15')
  const accepted = save(5)
  requests.at(-1)?.respond()
  await accepted
  expect(records.value[0]?.estrousDate).toBe('11-05')
  expect(requests.at(-1)?.path).toContain('predict')
})

it('converts the peak date to the current year', () => {
  vi.useFakeTimers({ now: new Date('2026-06-01T12:00:00Z') })
  expect(getDeerEstrusDate(camera('a', { estrousDate: '02-29' }))?.toString()).toBe('2026-02-28')
  expect(getDeerEstrusDate(camera('a', { estrousDate: 'soon' }))).toBeUndefined()
  vi.useRealTimers()
})
