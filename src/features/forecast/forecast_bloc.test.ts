import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { PreferenceStore } from '../../storage/preference_store'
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
  const requests: { respond: (result?: unknown) => void; fail: () => void }[] = []
  const send = () =>
    new Promise((resolve, reject) => requests.push({ respond: resolve, fail: () => reject(new Error('no')) }))
  const change = (id: string, changed: () => Partial<AppCameraModel>) =>
    records.next(records.value.map(each => (each.id === id ? { ...each, ...changed() } : each)))
  const bloc = new DeerMovementForecastBloc(
    { send: vi.fn(send) as unknown as CloudProvider['send'] },
    { cameras: { records, change } } as unknown as LocalCamerasUseCase,
    { of: () => chosen, set: (_: unknown, id: string) => chosen.next(id) } as unknown as PreferenceStore,
  )
  return { bloc, requests, records }
}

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

it('keeps the old peak date if the server refuses the new one, and has a new forecast after it is accepted', async () => {
  const { bloc, requests, records } = setUp([camera('a', { estrousDate: '11-15' })])
  const forecast = () => bloc.forecasts.of(bloc.cameras.value.selected ?? camera('none'))
  const previous = forecast()
  const days = [] as const
  previous.set(days)
  const save = (day: number) => {
    const { selected } = bloc.cameras.value
    return selected && bloc.saveEstrusDate(selected, Temporal.PlainDate.from({ year: 2026, month: 11, day }))
  }
  await save(15)
  expect(requests).toHaveLength(0)
  const refused = save(5)
  requests.at(-1)?.fail()
  await expect(refused).rejects.toThrow()
  expect(records.value[0]?.estrousDate).toBe('11-15')
  expect(forecast()).toBe(previous)
  const accepted = save(5)
  requests.at(-1)?.respond()
  await accepted
  expect(records.value[0]?.estrousDate).toBe('11-05')
  expect(forecast()).not.toBe(previous)
  // The page stays filled while the new forecast loads, also after another phone has moved the camera.
  expect(forecast().value.data).toBe(days)
  records.next(records.value.map(each => ({ ...each, lat: 46 })))
  expect(forecast().value.data).toBe(days)
})

it('converts the peak date to the current year', () => {
  vi.useFakeTimers({ now: new Date('2026-06-01T12:00:00Z') })
  expect(getDeerEstrusDate(camera('a', { estrousDate: '02-29' }))?.toString()).toBe('2026-02-28')
  expect(getDeerEstrusDate(camera('a', { estrousDate: 'soon' }))).toBeUndefined()
  vi.useRealTimers()
})
