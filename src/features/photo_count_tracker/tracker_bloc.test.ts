import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { AppliedGalleryFilter } from '../../domain/gallery/filter_bloc'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { type FilterModel, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import type { PreferenceStore } from '../../storage/preference_store'
import { TrackerBloc } from './tracker_bloc'

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date(2024, 5, 14, 12))
})
afterEach(() => void vi.useRealTimers())

const device = (id: string, fields: Partial<AppCameraModel>) =>
  ({ id, name: id, model: 608, ...fields }) as AppCameraModel
const time = (text: string) => Temporal.PlainDateTime.from(text)

function setUp(filter: Partial<FilterModel> = {}, devices: readonly AppCameraModel[] = []) {
  const appliedFilter = new BehaviorSubject<AppliedGalleryFilter>({
    filter: { ...unrestrictedGalleryFilter, ...filter },
  })
  const requests: string[] = []
  const send = vi.fn(async ({ body }: { readonly body: FilterRequestModel }) => {
    requests.push(`${body.startDate?.slice(0, 10)} ${body.endDate?.slice(0, 10)} ${body.granularity}`)
    return []
  })
  const bloc = new TrackerBloc({
    cloud: { send: send as unknown as CloudProvider['send'] },
    filters: { appliedFilter },
    devices: { cameras: { records: new BehaviorSubject(devices) } } as unknown as LocalCamerasUseCase,
    cameras: { loadOnboardingDate: async ({ onboardingDate }: AppCameraModel) => onboardingDate } as CamerasUseCase,
    preferences: { of: () => new BehaviorSubject('imperial') } as unknown as PreferenceStore,
  } as never)
  const apply = (change: Partial<FilterModel>) =>
    appliedFilter.next({ filter: { ...unrestrictedGalleryFilter, ...change } })
  return { bloc, requests, apply }
}

it('shows the whole month of a filter’s last day, but only requests the days of the filter', async () => {
  const days = { startDate: time('2024-04-20T00:00'), endDate: time('2024-05-20T23:59:59') }
  const { bloc, requests } = setUp({ ...days, type: 'month' })
  const { data: counts } = await bloc.calendar.load()
  expect(counts?.perDay.points).toHaveLength(31)
  expect(bloc.calendar.pages.value.lastPage).toBe(1)
  bloc.calendar.pager.jumpTo(1)
  await bloc.calendar.load()
  expect(requests).toEqual(['2024-05-01 2024-05-20 d', '2024-04-20 2024-04-30 d'])
})

it.each([
  ['2024-05-20', '2024-05-20', 'day'],
  ['2024-05-28', '2024-06-02', 'week'],
  ['2024-05-02', '2024-05-31', 'month'],
  ['2024-03-20', '2024-05-05', 'quarter'],
  ['2023-01-20', '2024-05-05', 'quarter'],
])('opens the shortest period that includes the days from %s to %s', async (first, last, type) => {
  const days = { startDate: time(`${first}T00:00`), endDate: time(`${last}T23:59:59`) }
  expect(setUp(days).bloc.calendar.pages.value.type).toMatch(type)
  const { bloc, apply } = setUp()
  apply(days)
  expect(bloc.calendar.pages.value.type).toMatch(type)
})

it('keeps the current period when the filter changes, unless its dates change', async () => {
  const { bloc, apply } = setUp({ type: 'week' })
  bloc.calendar.pager.jumpTo(3)
  await bloc.calendar.load()
  apply({ type: 'week', tags: ['Buck'] })
  expect(bloc.calendar.pager.page).toBe(3)
  apply({ type: 'week', tags: ['Buck'], startDate: time('2024-01-01T00:00'), endDate: time('2024-02-10T23:59:59') })
  expect(bloc.calendar.pager.page).toBe(0)
  expect(bloc.calendar.pages.value.range(0).key).toBe('2024-02-04-2024-02-10')
})

it('has the shown counts for the overview without a request, even after hours', async () => {
  const { bloc, requests } = setUp()
  vi.useFakeTimers({ toFake: ['Date'] })
  await bloc.calendar.load()
  vi.setSystemTime(Date.now() + 4 * 60 * 60_000)
  expect(await bloc.calendar.load()).toMatchObject({ status: 'ready' })
  vi.useRealTimers()
  expect(requests).toHaveLength(1)
})

it('sends no request for a group without cameras', async () => {
  const { bloc, requests } = setUp({ groups: [{ id: 1, name: 'Empty', devices: [] }] })
  expect((await bloc.calendar.load()).data?.total).toBe(0)
  expect(requests).toEqual([])
})

it('starts on the day when the first camera was set up, also if it’s a shared one', async () => {
  const { bloc } = setUp({}, [
    device('own', { onboardingDate: '2024-03-03T08:00:00-06:00' }),
    device('shared', { onboardingDate: '2022-01-01T08:00:00-06:00', isForeign: true }),
    device('feeder', { onboardingDate: '2021-01-01T08:00:00-06:00', model: 527 }),
  ])
  await bloc.load()
  const pages = bloc.calendar.pages.value
  expect(pages.range(pages.lastPage).start.toString()).toBe('2022-01-01')
})
