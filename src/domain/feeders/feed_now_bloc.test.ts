/*
 * Follows feedings through `FeedNowBloc`, from the tap to the message, with a real
 * `FeedNowUseCase` and a fake server. The bloc stores a pending feeding, and the polled states
 * move it on or end it; tests script these states in `responses` and let time pass with `advance`.
 * The outcome often depends on the age of the request compared with the bloc's limits, so the
 * milliseconds are chosen to fall on one side of a limit.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/device_status_changes'
import type { FeederStateModel } from '../../models/camera/feeder_state'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import type { PreferenceStore } from '../../storage/preference_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import type { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { FeedNowBloc, getFeedingRequestStatus } from './feed_now_bloc'
import { FeedNowUseCase } from './feed_now_use_case'

const feeders = [9, 10, 11].map(cloudId =>
  AppCameraModel.parse({
    id: `527_${cloudId}`,
    model: 527,
    cloudId,
    imei: '1',
    name: `Feeder ${cloudId}`,
    email: '',
    onDemandState: 'onDemandEnabled',
    feederDeviceState: 'connected',
    feedLevel: 40,
  }),
)
const [feeder] = feeders as [AppCameraModel]

/**
 * An idle feeder still reports its last result. This `success` is the stale one that the bloc must
 * not credit to a new feeding.
 */
const idle: FeederStateModel = { deviceId: 9, state: 'connected', lastFeedStatus: 'success', onDemandState: 'enabled' }
const is = (state: FeederStateModel['state'], more: Partial<FeederStateModel> = {}) => ({ ...idle, state, ...more })

let devices: LocalCamerasUseCase
let lifeCycle: BehaviorSubject<AppLifeCycleState>
let requests: FeedNowUseCase
let bloc: FeedNowBloc
let preferences: PreferenceStore
let refusal: AppFailure | undefined
let events: readonly ChangedEvent[]
/** Successive responses about the state of the feeders. The last one is repeated. */
let responses: (readonly FeederStateModel[])[]
const sentRequests: string[] = []
/** Successive responses about how many pounds the feeder has dispensed today. */
let dispensed: number[]
/**
 * The order of the checks matters: usage isn't logged and falls back to 0 pounds, GET requests
 * ignore `refusal`, and only the feed request can throw it.
 */
const send = vi.fn(async ({ method, path, query }: ApiCall<unknown>) => {
  if (path.endsWith('/usage')) return { feedUsages: [{ when: '', consumpion: dispensed.shift() ?? 0 }] }
  sentRequests.push(`${method} ${path} ${Object.values(query ?? {}).join()}`)
  if (method === 'GET') return responses.length > 1 ? responses.shift() : responses[0]
  if (refusal) throw refusal
  return undefined
})
const showMessage = vi.fn()
const track = vi.fn()
const messageTexts = () => showMessage.mock.calls.map(([text]) => text)
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/**
 * The bloc gets the shared `preferences`, where pending feedings are stored, so opening another
 * one after `dispose` stands for a restart. The current `events` go into the map at this moment.
 */
function open(): FeedNowBloc {
  const statusEvents = { request: { reload: vi.fn() }, eventsByDevice: { value: new Map([[feeder.id, events]]) } }
  const feedback = { showMessage, clearMessage: vi.fn() }
  return new FeedNowBloc({
    requests,
    devices,
    cameras: { refreshItem: vi.fn() },
    statusEvents,
    feedback,
    preferences,
    analytics: {
      track,
    },
  } as never)
}

beforeEach(() => {
  vi.useFakeTimers()
  devices = createLocalCamerasUseCaseForTests()
  devices.cameras.setCached(feeders)
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  refusal = undefined
  events = []
  dispensed = []
  responses = [[idle]]
  sentRequests.length = 0
  vi.clearAllMocks()
  requests = new FeedNowUseCase({ send } as never, devices, { state: lifeCycle } as never)
  preferences = createInMemoryPreferenceStore()
  bloc = open()
})
afterEach(() => {
  // The bloc goes first, since it subscribes to the other two.
  for (const each of [bloc, requests, devices]) each.dispose()
  vi.useRealTimers()
})

it('feeds once after a double tap, and polls the feeder until the new result, not the previous one', async () => {
  responses = [[is('feedRequested')], [is('feeding')], [idle]]
  // The first call stores its pending feeding before it awaits anything, so the second finds it
  // and returns.
  await Promise.all([bloc.feedNow(feeder, 8, 'mid'), bloc.feedNow(feeder, 8, 'mid')])
  await advance(0)
  expect(sentRequests).toEqual(['POST /api/v1/feeder/feed 9,8,Medium', 'GET /api/v1/feeder/state 9'])
  expect(devices.cameras.find(feeder.id)?.feederDeviceState).toBe('feedRequested')
  await advance(60_000)
  expect(sentRequests).toHaveLength(4)
  expect(messageTexts()).toEqual(['Feeder 9 has fed.'])
  expect(track.mock.calls).toEqual([
    ['Feed Now_Trigger_Success', expect.objectContaining({ duration: '8', speed: 'mid' })],
  ])
})

it('ignores the result of an earlier feeding until the new one has started', async () => {
  // The first response comes less than 30 seconds after the request was accepted, so `resultOf`
  // ignores it. Once the feeding is `seen`, its duration no longer matters and the failure counts.
  responses = [[idle], [is('feeding')], [is('connected', { lastFeedStatus: 'failed' })]]
  await bloc.feedNow(feeder, 30, 'mid')
  await advance(60_000)
  expect(messageTexts()).toEqual([expect.stringContaining('didn’t feed')])
})

it('polls only feeders that are busy or getting ready, only while a page shows them and the app is open', async () => {
  const pending = is('connected', { onDemandState: 'pending' })
  responses = [[pending, is('feeding', { deviceId: 10 }), { ...idle, deviceId: 11 }], [pending]]
  for (const { id } of feeders) devices.cameras.change(id, () => ({ feederDeviceState: undefined }))
  const leave = requests.watch()
  await advance(30_000)
  expect(sentRequests.map(each => each.split(' ')[2])).toEqual(['9,10,11', '9,10', '9,10'])
  lifeCycle.next('paused')
  await advance(30_000)
  leave()
  lifeCycle.next('resumed')
  await advance(30_000)
  expect(sentRequests).toHaveLength(3)
})

// The last column is the feed level. With a level of 80, an `emptyFeedLevel` event is outdated and
// the reason stays unknown; a level of 0 is enough by itself. Rows without a number clear the
// level.
it.each<[string, Partial<FeederStateModel>, ChangedEvent[], string, number?]>([
  ['a jam', { lastFeedStatus: 'failed' }, ['feederMotorJam'], 'jammed'],
  ['no feed', { lastFeedStatus: 'failed' }, ['emptyFeedLevel'], 'hopper is empty', 0],
  ['unknown, but not an empty hopper after a refill', { lastFeedStatus: 'failed' }, ['emptyFeedLevel'], 'Check it', 80],
  ['no response', { lastFeedStatus: 'timedOut' }, [], 'in time'],
  ['a lost signal', { state: 'disconnected' }, [], 'lost its signal'],
])('names the reason why a feeder didn’t feed: %s', async (_, end, reported, words, feedLevel) => {
  devices.cameras.change(feeder.id, () => ({ feedLevel }))
  events = reported
  bloc.dispose()
  bloc = open()
  // `resultOf` checks `disconnected` before `lastFeedStatus`, so the lost signal wins over the
  // `success` left from `idle`.
  responses = [[is('feedRequested')], [{ ...idle, ...end }]]
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(20_000)
  expect(messageTexts()).toEqual([expect.stringContaining(words)])
})

it.each([
  ['ODStateNotSupported', 'can’t be reached'],
  ['other', 'didn’t reach it'],
])('reports a refused request and doesn’t poll: %s', async (code, words) => {
  // A failure other than `unclear` ends the feeding at once and returns before `pollNow`, which
  // leaves the feed request as the only one in the log.
  refusal = new AppFailure('refused', 'on purpose', { status: 400, code })
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(30_000)
  expect([messageTexts(), sentRequests.length]).toEqual([[expect.stringContaining(words)], 1])
})

it('finds the result of a request whose response was lost, and never retries it', async () => {
  refusal = new AppFailure('unclear', 'on purpose')
  responses = [[is('feeding')], [idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(30_000)
  // The feeder now stays idle. Between 15 and 30 seconds after the request this means `notTaken`,
  // and the dispensed amount, 0 before and after, doesn't contradict it.
  responses = [[idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(60_000)
  expect(messageTexts()).toEqual(['Feeder 9 has fed.', expect.stringContaining('doesn’t seem to have gotten')])
  expect(sentRequests.filter(each => each.startsWith('POST'))).toHaveLength(2)
})

it('only says that a feeder was asked to feed once the server has accepted the request', async () => {
  const [accepted, lost] = feeders as [AppCameraModel, AppCameraModel]
  const statuses = () => [accepted, lost].map(({ id }) => getFeedingRequestStatus(bloc.pending.value[id]))
  // Without polls, the statuses depend only on the server's response and on the clock.
  lifeCycle.next('paused')
  void bloc.feedNow(accepted, 8, 'mid')
  send.mockImplementationOnce(async () => {
    await advance(40_000)
    throw new AppFailure('unclear', 'on purpose')
  })
  const losing = bloc.feedNow(lost, 8, 'mid')
  expect(statuses()).toEqual(['sending', 'sending'])
  await losing
  // The loss comes after 40 seconds, more than the 5 of the shortest feeding, so the request
  // becomes `unseen` and reads as `unanswered`.
  expect(statuses()).toEqual(['accepted', 'unanswered'])
})

it.each<[string, FeederStateModel, number[], string]>([
  ['was seen feeding', is('feeding'), [], 'Feeder 9 has fed.'],
  ['was idle in each response', idle, [2, 2], 'didn’t say whether it fed'],
  ['was idle, but has dispensed more than before', idle, [2, 2.8], 'Feeder 9 has fed.'],
])('reports what is known if the response was lost late and the feeder %s', async (_, seen, pounds, words) => {
  dispensed = pounds
  send.mockImplementationOnce(async () => {
    // 16 seconds are longer than the shortest feeding. An idle feeder may thus have fed already,
    // and the user must not read that it didn't get the request.
    await advance(16_000)
    throw new AppFailure('unclear', 'on purpose')
  })
  responses = [[seen], [idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(30_000)
  expect(messageTexts()).toEqual([expect.stringContaining(words)])
})

it('stops waiting after ten minutes without any state of the feeder, so that it can feed again', async () => {
  // Without a state, `resultOf` stays undefined until 600 seconds have passed: still silent at
  // 590, done at 620.
  responses = [[]]
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(590_000)
  expect(messageTexts()).toEqual([])
  await advance(30_000)
  expect([messageTexts(), bloc.pending.value]).toEqual([[expect.stringContaining('didn’t say')], {}])
})

it('can feed again after an hour in which the app couldn’t ask for the result', async () => {
  lifeCycle.next('paused')
  // The calls come at 0, 3,500 and 3,600 seconds. The second falls within the hour and is dropped;
  // the third is let through although the first feeding still has no result.
  for (const pauseMs of [3_500_000, 100_000, 0]) {
    await bloc.feedNow(feeder, 8, 'mid')
    await advance(pauseMs)
  }
  expect(sentRequests).toEqual(Array(2).fill('POST /api/v1/feeder/feed 9,8,Medium'))
})

it('reports the new feeding if the user requests it while the app still looks for the result of an old one', async () => {
  lifeCycle.next('paused')
  // Leaves the old feeding `unclear`, and the paused app can't look for its result.
  send.mockRejectedValueOnce(new AppFailure('unclear', 'on purpose'))
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(3_700_000)
  responses = [[idle], [is('feeding')], [idle]]
  lifeCycle.next('resumed')
  // Delays the amount that `#hasDispensed` loads for the old feeding by 3 seconds. The new request
  // comes after 1 second and replaces the stored `sentAt`, so `#finish` sees the difference and
  // drops the old result instead of reporting it.
  send.mockImplementationOnce(() => new Promise(resolve => setTimeout(resolve, 3000, { feedUsages: [] })))
  await advance(1000)
  await bloc.feedNow(feeder, 8, 'mid')
  await advance(60_000)
  expect(messageTexts()).toEqual(['Feeder 9 has fed.'])
})

// The limit for messages is 24 hours: an hour is within it, and after 90 days the entry is removed
// silently.
it.each([
  ['an hour', 3_600_000, ['Feeder 9 has fed.']],
  ['three months', 90 * 24 * 3_600_000, []],
])('reports the result after a restart of the app unless it’s too old: %s', async (_, awayMs, messages) => {
  responses = [[is('feeding')]]
  await bloc.feedNow(feeder, 8, 'mid')
  // Lets the first poll store `seen` before the app closes, so the idle feeder after the restart
  // counts as the end of this feeding.
  await advance(0)
  bloc.dispose()
  responses = [[idle]]
  vi.setSystemTime(Date.now() + awayMs)
  bloc = open()
  await advance(20_000)
  expect([messageTexts(), bloc.pending.value]).toEqual([messages, {}])
})
