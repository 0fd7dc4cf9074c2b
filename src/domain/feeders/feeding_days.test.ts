/*
 * Runs the feeding calendar's loading logic against a fake cloud, with fake timers and two feeders
 * in distant time zones. Each test triggers loads through `requests` or `poll`, then checks either
 * the recorded queries or the statuses that ended up in `days`. The fake `send` and the `requests`
 * log are shared by the tests, so `beforeEach` has to reset the log and `respond` before it builds
 * a new use case.
 */
import { BehaviorSubject, NEVER, Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeederProgramStatus } from '../../models/feeders/feeder_program'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import type { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { FeedingCalendarUseCase, getFeederAndDateKey } from './feeding_calendar_use_case'

const feeder = (cloudId: number, timezone: string) =>
  AppCameraModel.parse({ id: `527_${cloudId}`, model: 527, cloudId, imei: '1', name: '', email: '', timezone })
const texas = feeder(9, 'America/Chicago')
const date = (text: string) => Temporal.PlainDate.from(text)
/**
 * The day is midnight with the feeder's own offset. Only its first ten characters become the key,
 * so no time zone conversion can move it to another date.
 */
const status = (day: string, isFinished: boolean): FeederProgramStatus => ({
  feederId: 9,
  programId: 1,
  color: '',
  day: `${day}T00:00:00.000-05:00`,
  isFinished,
})

let devices: LocalCamerasUseCase
let days: FeedingCalendarUseCase
let lifeCycle: BehaviorSubject<AppLifeCycleState>
const changes = new Subject<void>()
let respond: (query: string) => Promise<readonly FeederProgramStatus[]>
const requests: string[] = []
/**
 * Logs feeder IDs, range and first day, as in "9,10 Week 2024-05-06". It looks up `respond` at
 * each call, so a test can change the answer between two requests.
 */
const send = vi.fn(({ query }: ApiCall<unknown>) => {
  requests.push(`${query?.['deviceId[]']} ${query?.range} ${String(query?.date).slice(0, 10)}`)
  return respond(requests.at(-1) ?? '')
})
/** Simulates a visible calendar. */
function showWeek(): () => void {
  const connectivity = { online: new BehaviorSubject(true), reconnects: NEVER }
  const leave = days.requests.value.of('thisWeek').watch({ lifeCycle: { state: lifeCycle }, connectivity })
  const stopPolling = days.poll()
  return () => {
    leave()
    stopPolling()
  }
}
/**
 * Undefined means that the day was never loaded, while an empty list means that it was loaded and
 * has no feedings.
 */
const isFinishedOn = (day: string) =>
  days.days.value.get(getFeederAndDateKey(9, date(day)))?.map(({ isFinished }) => isFinished)

beforeEach(() => {
  // Sunday evening in Texas, Monday in Auckland.
  vi.useFakeTimers({ now: Date.parse('2024-05-13T02:00:00Z') })
  vi.stubGlobal('navigator', { language: 'en-US' })
  requests.length = 0
  respond = async () => []
  devices = createLocalCamerasUseCaseForTests()
  // Set before the use case is created, because it ignores the first feeder list it sees and
  // treats later differences as changes.
  devices.cameras.setCached([texas, feeder(10, 'Pacific/Auckland')])
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  const preferences = createInMemoryPreferenceStore()
  days = new FeedingCalendarUseCase({
    cloud: { send },
    devices,
    programs: { changes, request: { load: async () => {} } },
    lifeCycle: { state: lifeCycle },
    preferences,
  } as never)
})
afterEach(() => {
  days.dispose()
  devices.dispose()
  vi.useRealTimers()
})

it('loads nothing until a calendar is shown, then the current week in each feeder’s time zone', async () => {
  await vi.advanceTimersByTimeAsync(1000)
  expect(requests).toEqual([])
  const leave = showWeek()
  await vi.advanceTimersByTimeAsync(1000)
  // The calendar's week starts on Sunday, the server's on Monday. So the app has to load two of the server's weeks.
  expect(requests).toEqual(['9,10 Week 2024-05-06', '9,10 Week 2024-05-13'])
  await vi.advanceTimersByTimeAsync(300_000)
  expect(requests).toHaveLength(4)
  leave()
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(requests).toHaveLength(4)
})

it('assigns statuses to their days, and ignores a late response to an older request', async () => {
  let respondLate = (_: readonly FeederProgramStatus[]) => {}
  respond = () =>
    new Promise(resolve => {
      respondLate = resolve
    })
  const loading = days.requests.value.of({ feederId: 9, month: date('2024-05-01') }).load()
  respond = async () => [status('2024-05-12', true)]
  await days.requests.value.of('thisWeek').load()
  // The month was request 1 and the weeks were 2 and 3. May 12 belongs to request 2, so the late
  // `false` is dropped. No week covered May 20, so the month still fills it.
  respondLate([status('2024-05-12', false), status('2024-05-20', false)])
  await loading
  expect([
    isFinishedOn('2024-05-12'),
    isFinishedOn('2024-05-13'),
    isFinishedOn('2024-05-20'),
    isFinishedOn('2024-06-01'),
  ]).toEqual([[true], [], [false], undefined])
})

it('loads all days anew after a change of a feeding program', async () => {
  const outdated = days.requests.value.of('thisWeek')
  await outdated.load()
  changes.next()
  // The replaced object was disposed by the change, so its reload sends nothing: two requests
  // before the change and two from the new object make four.
  await Promise.all([outdated.reload(), days.requests.value.of('thisWeek').load()])
  expect(requests).toHaveLength(4)
})
