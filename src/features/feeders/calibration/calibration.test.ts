/*
 * Runs the real `CalibrationUseCase` and `CalibrationBloc` against a fake cloud and a fake clock.
 * A test queues state responses, starts a measurement, moves the clock forward and then checks the
 * reported state, the page's step or the recorded requests. The queue, the request log and the
 * preference store are module variables that are set up again before each test. Opening a second
 * use case or bloc with the same preferences stands for closing and reopening the app or the page.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import type { HttpRequestOptions } from '../../../cloud/http_client'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { AppFailure } from '../../../kernel/failure'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederCalibrationStateModel } from '../../../models/feeders/feeder_calibration'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import type { PreferenceStore } from '../../../storage/preference_store'
import { CalibrationBloc } from './calibration_bloc'

const feeder = AppCameraModel.parse({
  id: '527_9',
  model: 527,
  cloudId: 9,
  imei: '1',
  name: 'Oak Flat',
  email: '',
  isCalibrated: false,
})
type StateResponse = FeederCalibrationStateModel | AppFailure
const is = (
  state: FeederCalibrationStateModel['state'],
  updatedOn: string,
  type?: FeederCalibrationStateModel['type'],
): StateResponse => ({ state, type, updatedOn, hopperSize: 0 })

let preferences: PreferenceStore
let calibration: CalibrationUseCase
/** Successive responses about the feeder's state. The last one is repeated. */
let responses: StateResponse[]
const requests: string[] = []
/** Delays the response to the next request of this kind. */
let slow: { readonly request: string; readonly until: Promise<void> } | undefined
/**
 * Logs a request before any delay, so one that is still waiting already shows up in `requests`.
 * Only GET requests use up queued responses; a POST succeeds without a result and leaves the queue
 * alone.
 */
const send = vi.fn(async ({ method, path }: ApiCall<unknown>, _options?: HttpRequestOptions) => {
  const request = `${method} ${path.split('/').at(-1)}`
  requests.push(request)
  if (slow?.request === request) {
    const { until } = slow
    // Cleared before waiting, so a repeated request of the same kind is answered at once.
    slow = undefined
    await until
  }
  if (method !== 'GET') return undefined
  const response = responses.length > 1 ? responses.shift() : responses[0]
  if (response instanceof AppFailure) throw response
  return response
})
const showMessage = vi.fn()
/**
 * The async variant also lets promise callbacks run, so `advance(0)` is enough to finish requests
 * that are answered without delay.
 */
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const pollCount = () => requests.filter(each => each.startsWith('GET')).length

/**
 * Reads the current `preferences`, so a second use case in the same test finds what the first one
 * stored. The cast lets the stubs contain just a few members.
 */
const openUseCase = () =>
  new CalibrationUseCase({
    cloud: { send },
    cameras: { refreshItem: vi.fn() },
    programs: { request: { reload: vi.fn() } },
    lifeCycle: { state: new BehaviorSubject('resumed') },
    preferences,
    feedback: { showMessage },
  } as never)

beforeEach(() => {
  // Has to come before the use case is created, so that its timers are fake ones.
  vi.useFakeTimers()
  vi.clearAllMocks()
  requests.length = 0
  responses = [is('notCalibrated', '1')]
  preferences = createInMemoryPreferenceStore()
  calibration = openUseCase()
})
afterEach(() => {
  calibration.dispose()
  vi.useRealTimers()
})

describe('the calibration state', () => {
  it('is loaded once for an uncalibrated feeder on several cards, and never for a calibrated one', async () => {
    calibration.loadIfNeeded({ ...feeder, cloudId: 10, id: '527_10', isCalibrated: true })
    calibration.loadIfNeeded(feeder)
    calibration.loadIfNeeded(feeder)
    await advance(20_000)
    calibration.loadIfNeeded(feeder)
    expect(pollCount()).toBe(1)
  })

  it('is polled every five seconds during a measurement, even while the server is down', async () => {
    const lost = vi.fn()
    calibration.isConnectionLost.subscribe(lost)
    const outage = new AppFailure('outage', 'on purpose', { status: 500 })
    responses = [is('gettingEmptyLevel', '2'), outage, outage, is('emptyLevelReceived', '3')]
    calibration.loadIfNeeded(feeder)
    await advance(60_000)
    // Sixty seconds have room for about twelve polls. The count of four shows that polling
    // survives both outages and ends with the received level. The first `false` arrives on
    // subscribing; the other four values belong to the four responses.
    expect([pollCount(), lost.mock.calls.flat()]).toEqual([4, [false, false, true, true, false]])
    expect(calibration.states.value.get(9)).toMatchObject({ state: 'emptyLevelReceived' })
  })
})

it('detects the end of a refill even if the server sends no dates', async () => {
  const undated = (state: FeederCalibrationStateModel['state']) =>
    ({ ...is(state, ''), updatedOn: undefined }) as StateResponse
  calibration.preventCancel(feeder)
  // The second `calibrated` is still the old state. Without dates, the end of the refill shows
  // only in the change from `calibrated` to `gettingFullLevel` and back.
  responses = [undated('calibrated'), undated('calibrated'), undated('gettingFullLevel'), undated('calibrated')]
  await calibration.fillHopper(feeder)
  await advance(15_000)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'calibrated' })
})

it('continues to load the state if canceling the measurement has failed', async () => {
  calibration.preventCancel(feeder)
  responses = [is('calibrated', '1'), is('gettingFullLevel', '2', 'fromFillHopper'), is('calibrated', '3')]
  await calibration.fillHopper(feeder)
  await advance(0)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'gettingFullLevel' })
  // Replaces just the next call of `send`, which is the cancellation. That call bypasses the fake
  // above and uses up no response, so the last queued state is left for the following poll.
  send.mockRejectedValueOnce(new AppFailure('unclear', 'on purpose'))
  await calibration.cancel(feeder)
  await advance(0)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'calibrated' })
})

// Each row names the request that is held back while the user cancels, and all requests expected.
// In the first row, the measurement hasn't been requested yet, so `POST fill-hopper` doesn't
// appear. In the second, it may take effect after the first cancellation, so another one follows
// its response.
it.each([
  ['doesn’t send the request to measure if it is canceled before', 'GET 9', ['GET 9', 'POST cancel', 'GET 9']],
  [
    'cancels again if the request to measure was already on the way',
    'POST fill-hopper',
    ['GET 9', 'POST fill-hopper', 'POST cancel', 'GET 9', 'POST cancel', 'GET 9'],
  ],
])('%s', async (_, request, expected) => {
  let respond = () => {}
  slow = { request, until: new Promise(resolve => (respond = resolve)) }
  const measuring = calibration.fillHopper(feeder)
  await advance(0)
  await calibration.cancel(feeder)
  await advance(0)
  respond()
  await measuring
  await advance(0)
  expect(requests).toEqual(expected)
})

it('repeats a cancellation only until the server has accepted the next measurement', async () => {
  slow = { request: 'POST cancel', until: new Promise(() => {}) }
  void calibration.cancel(feeder)
  // Read before the refill starts, since `lastCall` would then be a different request.
  const signal = send.mock.lastCall?.[1]?.signal
  let accept = () => {}
  slow = { request: 'POST fill-hopper', until: new Promise(resolve => (accept = resolve)) }
  const measuring = calibration.fillHopper(feeder)
  await advance(0)
  expect(signal?.aborted).toBe(false)
  accept()
  await measuring
  expect(signal?.aborted).toBe(true)
})

it('cancels a refill and tells the user if the app was closed during it, but continues a first calibration', async () => {
  const closeMeanwhile = async (type: FeederCalibrationStateModel['type']) => {
    responses = [is('calibrated', '1'), is('gettingFullLevel', '2', type)]
    calibration.preventCancel(feeder)
    await calibration.fillHopper(feeder)
    await advance(5000)
    calibration.dispose()
    requests.length = 0
    calibration = openUseCase()
    // `loadIfNeeded` sends nothing for a calibrated feeder otherwise, so a request here stems from
    // the stored measurement.
    calibration.loadIfNeeded({ ...feeder, isCalibrated: true })
    await advance(0)
  }
  await closeMeanwhile('fromCalibration')
  expect(requests).not.toContain('POST cancel')
  await closeMeanwhile('fromFillHopper')
  expect(requests).toContain('POST cancel')
  // Covers both rounds, so it also proves that the first calibration showed no message.
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Oak Flat stopped measuring'))
})

describe('a calibration', () => {
  let bloc: CalibrationBloc
  const open = (isRecalibration = false) => {
    bloc = new CalibrationBloc(feeder, isRecalibration, calibration, preferences)
  }
  afterEach(() => bloc.dispose())

  it('ignores the state from before the measurement', async () => {
    open(true)
    responses = [is('calibrated', '1'), is('calibrated', '1'), is('gettingFullLevel', '2'), is('calibrated', '3')]
    await advance(0)
    void bloc.sendFullLevel()
    // Less than one polling interval. The page must still be waiting, although the old
    // `calibrated` state has come in, which would otherwise count as completion.
    await advance(4000)
    expect(bloc.step.value).toBe('settingFullLevel')
    await advance(10_000)
    expect(bloc.step.value).toBe('completed')
  })

  it('measures the full level as usual if the hopper had to be emptied after all', async () => {
    open(true)
    bloc.keepOldEmptyLevel()
    responses = [is('calibrated', '1'), is('gettingFullLevelIncorrectLevels', '2')]
    await bloc.sendFullLevel()
    await advance(0)
    expect(bloc.step.value).toBe('fullLevelEmptyLevel')
    responses = [is('gettingFullLevelIncorrectLevels', '2'), is('emptyLevelReceived', '3')]
    await bloc.sendEmptyLevel()
    await advance(0)
    // The new empty level replaces the old one, so the flag is off and the next `sendFullLevel`
    // requests `full-level` instead of `recalibrate-not-empty`.
    expect([bloc.step.value, bloc.keepsOldEmptyLevel.value]).toEqual(['fillHopper', false])
    await bloc.sendFullLevel()
    const measurements = requests.filter(request => request.startsWith('POST'))
    expect(measurements).toEqual(['POST recalibrate-not-empty', 'POST empty-level', 'POST full-level'])
  })

  it('offers a retry after the first failure and help after the second, even if it was closed in between', async () => {
    open()
    await advance(0)
    responses = [is('notCalibrated', '1'), is('gettingEmptyLevelTimedOut', '2')]
    await bloc.sendEmptyLevel()
    await advance(0)
    expect(bloc.step.value).toBe('emptyLevelError')
    // The page does this when the user retries; the bloc doesn't count a failure when it occurs.
    // With a stored count of 1, the reopened bloc turns the same timeout into
    // `failedSetEmptyLevel`.
    bloc.addErrors()
    bloc.dispose()
    responses = [is('gettingEmptyLevelTimedOut', '2')]
    open()
    await advance(0)
    expect(bloc.step.value).toBe('failedSetEmptyLevel')
  })

  it('shows an error if the feeder refuses to measure', async () => {
    open()
    await advance(0)
    // `send` throws queued failures for GET requests only, so the refusal comes from loading the
    // state, not from the POST.
    responses = [new AppFailure('refused', 'on purpose')]
    await bloc.sendEmptyLevel()
    expect(bloc.step.value).toBe('emptyLevelError')
  })

  it.each([
    ['a lost connection', new AppFailure('unreachable', 'on purpose')],
    ['an unreachable feeder', new AppFailure('refused', 'on purpose', { code: 'ODStateNotSupported' })],
    ['a lost right', new AppFailure('refused', 'on purpose', { code: 'UserDoesNotHavePermissionToDevice' })],
  ])('doesn’t count %s as a failed measurement', async (_, failure) => {
    open()
    await advance(0)
    bloc.show('emptyLevel')
    responses = [failure]
    await expect(bloc.sendEmptyLevel()).rejects.toBe(failure)
    expect(bloc.step.value).toBe('emptyLevel')
  })
})
