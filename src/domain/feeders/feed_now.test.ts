/*
 * Runs the bloc and the use case against a scripted cloud on fake time, and checks which messages
 * and requests come out. A test fills `answers`, `refusal`, `events` or `thrown`, calls `feedNow`
 * and moves the clock with `after`. `send` replies from these variables and logs into `asked`;
 * `said` reads the messages back. The tests share the variables, so `beforeEach` resets them and
 * builds new objects.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Operation } from '../../cloud/operation'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import type { FeederStateModel } from '../../models/camera/feeder_state'
import type { LifeCycleState } from '../../platform/life_cycle'
import type { Choices } from '../../storage/choices'
import { choicesInMemory } from '../../storage/choices_in_memory'
import { localCamerasIn } from '../../testing/local_cameras_in'
import type { LocalCamerasUseCase } from '../devices/local_cameras_use_case'
import { FeedNowBloc } from './feed_now_bloc'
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

const idle: FeederStateModel = { deviceId: 9, state: 'connected', lastFeedStatus: 'success', onDemandState: 'enabled' }
/**
 * `more` is spread last, so it wins over `idle`: `is('feeding', { deviceId: 10 })` is feeder 10.
 */
const is = (state: FeederStateModel['state'], more: Partial<FeederStateModel> = {}) => ({ ...idle, state, ...more })

let local: LocalCamerasUseCase
let lifeCycle: BehaviorSubject<LifeCycleState>
let requests: FeedNowUseCase
let bloc: FeedNowBloc
let choices: Choices
let refusal: AppFailure | undefined
let events: readonly ChangedEvent[]
/** What the feeders say, one answer after the other; the last one stays. */
let answers: (readonly FeederStateModel[])[]
const asked: string[] = []
/** What the feeder has thrown on this day, one answer after the other. */
let thrown: number[]
/**
 * Usage requests return before the log, so `asked` counts only feed and state requests. `refusal`
 * comes after the branch for GET, so it hits the feed request while the state can still be read.
 */
const send = vi.fn(async ({ method, path, query }: Operation<unknown>) => {
  if (path.endsWith('/usage')) return { feedUsages: [{ when: '', consumpion: thrown.shift() ?? 0 }] }
  asked.push(`${method} ${path} ${Object.values(query ?? {}).join()}`)
  // With `[[a], [b]]` the first GET gets `[a]` and later ones `[b]`, since the last entry is never
  // shifted out.
  if (method === 'GET') return answers.length > 1 ? answers.shift() : answers[0]
  if (refusal) throw refusal
  return undefined
})
const showMessage = vi.fn()
const track = vi.fn()
const said = () => showMessage.mock.calls.map(([text]) => text)
/**
 * The async variant also lets pending promises run, so `after(0)` is enough to finish calls that
 * wait for no timer.
 */
const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/**
 * Calling this again after `dispose` imitates a restart of the app: the new bloc gets the same
 * `choices`, and so finds what the old one stored.
 */
function open(): FeedNowBloc {
  // Reads `events` now. A test that sets them later has to open a new bloc.
  const crumbs = { refresh: vi.fn(), eventsByDevice: { value: new Map([[feeder.id, events]]) } }
  const feedback = { showMessage, forgetMessage: vi.fn() }
  return new FeedNowBloc(requests, local, { refreshItem: vi.fn() }, crumbs as never, feedback, choices, { track })
}

beforeEach(() => {
  vi.useFakeTimers()
  local = localCamerasIn()
  local.cameras.restore(feeders)
  lifeCycle = new BehaviorSubject<LifeCycleState>('resumed')
  refusal = undefined
  events = []
  thrown = []
  answers = [[idle]]
  asked.length = 0
  vi.clearAllMocks()
  requests = new FeedNowUseCase({ send } as never, local, { state: lifeCycle } as never)
  choices = choicesInMemory()
  bloc = open()
})
afterEach(() => {
  for (const each of [bloc, requests, local]) each.dispose()
  vi.useRealTimers()
})

it('feeds once, and follows the feeder until the new end, not the old one', async () => {
  answers = [[is('feedRequested')], [is('feeding')], [idle]]
  await Promise.all([bloc.feedNow(feeder, 8, 'mid'), bloc.feedNow(feeder, 8, 'mid')])
  await after(0)
  expect(asked).toEqual(['POST /api/v1/feeder/feed 9,8,Medium', 'GET /api/v1/feeder/state 9'])
  expect(local.cameras.find(feeder.id)?.feederDeviceState).toBe('feedRequested')
  await after(60_000)
  // One feed request and three state requests, one for each scripted answer. After the idle one,
  // the polling ends.
  expect(asked).toHaveLength(4)
  expect(said()).toEqual(['Feeder 9 has fed.'])
  expect(track.mock.calls).toEqual([
    ['Feed Now_Trigger_Success', expect.objectContaining({ duration: '8', speed: 'mid' })],
  ])
})

it('doesn’t take the end of an earlier feeding for that of a new one which hasn’t begun', async () => {
  // The first answer is idle with `success`, and comes before the 30 seconds are over. Taking it
  // as the result would report success for a feeding that fails.
  answers = [[idle], [is('feeding')], [is('connected', { lastFeedStatus: 'failed' })]]
  await bloc.feedNow(feeder, 30, 'mid')
  await after(60_000)
  expect(said()).toEqual([expect.stringContaining('didn’t feed')])
})

it('asks those that are busy or getting ready while somebody looks, and one that gives no answer again', async () => {
  const pending = is('connected', { onDemandState: 'pending' })
  // Feeder 11 is at rest and drops out. The second answer leaves out feeder 10, which is asked
  // about again all the same.
  answers = [[pending, is('feeding', { deviceId: 10 }), { ...idle, deviceId: 11 }], [pending]]
  for (const { id } of feeders) local.cameras.change(id, () => ({ feederDeviceState: undefined }))
  const leave = requests.watch()
  await after(30_000)
  expect(asked.map(each => each.split(' ')[2])).toEqual(['9,10,11', '9,10', '9,10'])
  lifeCycle.next('paused')
  await after(30_000)
  // Leaves before the app resumes, so that the count below also shows that nothing is asked when
  // nobody looks.
  leave()
  lifeCycle.next('resumed')
  await after(30_000)
  expect(asked).toHaveLength(3)
})

it.each<[string, Partial<FeederStateModel>, ChangedEvent[], string]>([
  ['a jam', { lastFeedStatus: 'failed' }, ['feederMotorJam'], 'jammed'],
  ['no feed', { lastFeedStatus: 'failed' }, ['emptyFeedLevel'], 'hopper is empty'],
  ['no answer', { lastFeedStatus: 'timedOut' }, [], 'in time'],
  ['a lost signal', { state: 'disconnected' }, [], 'lost its signal'],
])('says what kept a feeder from feeding: %s', async (_, end, reported, words) => {
  events = reported
  bloc.dispose()
  bloc = open()
  // The lost signal keeps the `lastFeedStatus` of `idle`, which is `success`, and still has to win
  // over it.
  answers = [[is('feedRequested')], [{ ...idle, ...end }]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(20_000)
  expect(said()).toEqual([expect.stringContaining(words)])
})

it.each([
  ['ODStateNotSupported', 'can’t be reached'],
  ['other', 'didn’t reach it'],
])('says that it was refused, and asks for nothing more: %s', async (code, words) => {
  refusal = new AppFailure('refused', 'on purpose', { status: 400, code })
  await bloc.feedNow(feeder, 8, 'mid')
  await after(30_000)
  expect([said(), asked.length]).toEqual([[expect.stringContaining(words)], 1])
})

it('finds out what came of a request whose answer was lost, and never sends it again', async () => {
  // Stays set for both requests. Only the feeder's state tells them apart: seen feeding the first
  // time, at rest throughout the second time.
  refusal = new AppFailure('unclear', 'on purpose')
  answers = [[is('feeding')], [idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(30_000)
  answers = [[idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(60_000)
  expect(said()).toEqual(['Feeder 9 has fed.', expect.stringContaining('doesn’t seem to have gotten')])
  expect(asked.filter(each => each.startsWith('POST'))).toHaveLength(2)
})

// The numbers are the pounds before and after the request: 2 and 2 prove nothing, 2 and 2.8 prove
// a feeding.
it.each<[string, FeederStateModel, number[], string]>([
  ['was seen feeding', is('feeding'), [], 'Feeder 9 has fed.'],
  ['was at rest whenever somebody looked', idle, [2, 2], 'didn’t say whether it fed'],
  ['was at rest, and has thrown more than before', idle, [2, 2.8], 'Feeder 9 has fed.'],
])('says what it knows after a long silence in which the feeder %s', async (_, seen, pounds, words) => {
  thrown = pounds
  // Replaces only the first call, the feed request, which loses its answer after 16 seconds. The
  // clock is moved in here because the test itself is waiting for `feedNow`.
  send.mockImplementationOnce(async () => {
    await after(16_000)
    throw new AppFailure('unclear', 'on purpose')
  })
  answers = [[seen], [idle]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(30_000)
  expect(said()).toEqual([expect.stringContaining(words)])
})

it('gives up on a feeder that the cloud says nothing of, so that it can be asked again', async () => {
  answers = [[]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(590_000)
  expect(said()).toEqual([])
  // Now 620 seconds have passed. The empty `open` is what lets the feeder be asked again.
  await after(30_000)
  expect([said(), bloc.open.value]).toEqual([[expect.stringContaining('didn’t say')], {}])
})

it.each([
  ['an hour', 3_600_000, ['Feeder 9 has fed.']],
  ['three months', 90 * 24 * 3_600_000, []],
])('tells the end also when the app was closed meanwhile, as long as it is news: %s', async (_, awayMs, told) => {
  answers = [[is('feeding')]]
  await bloc.feedNow(feeder, 8, 'mid')
  await after(0)
  bloc.dispose()
  answers = [[idle]]
  // Moves the date without firing timers, as if nothing ran meanwhile.
  vi.setSystemTime(Date.now() + awayMs)
  bloc = open()
  await after(20_000)
  // After three months the entry goes too, only without a message.
  expect([said(), bloc.open.value]).toEqual([told, {}])
})
