import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { AppFailure } from '../../../kernel/failure'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederCalibrationStateModel } from '../../../models/feeders/feeder_calibration'
import type { Choices } from '../../../storage/choices'
import { choicesInMemory } from '../../../storage/choices_in_memory'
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
type Answer = FeederCalibrationStateModel | AppFailure
const is = (
  state: FeederCalibrationStateModel['state'],
  updatedOn: string,
  type?: FeederCalibrationStateModel['type'],
): Answer => ({ state, type, updatedOn, hopperSize: 0 })

let choices: Choices
let calibration: CalibrationUseCase
/** What the cloud says of the feeder, one answer after the other; the last one stays. */
let answers: Answer[]
const asked: string[] = []
const send = vi.fn(async ({ method, path }: Operation<unknown>) => {
  asked.push(`${method} ${path.split('/').at(-1)}`)
  if (method !== 'GET') return undefined
  const answer = answers.length > 1 ? answers.shift() : answers[0]
  if (answer instanceof AppFailure) throw answer
  return answer
})
const showMessage = vi.fn()
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const questions = () => asked.filter(each => each.startsWith('GET')).length

const openUseCase = () =>
  new CalibrationUseCase(
    { send } as never,
    { refreshItem: vi.fn() },
    { loadFeederPrograms: vi.fn() },
    { state: new BehaviorSubject('resumed') } as never,
    choices,
    { showMessage },
  )

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  asked.length = 0
  answers = [is('notCalibrated', '1')]
  choices = choicesInMemory()
  calibration = openUseCase()
})
afterEach(() => {
  calibration.dispose()
  vi.useRealTimers()
})

describe('the cloud is asked', () => {
  it('once for a feeder that isn’t calibrated, on however many cards it stands, and never for one that is', async () => {
    calibration.look({ ...feeder, cloudId: 10, id: '527_10', isCalibrated: true })
    calibration.look(feeder)
    calibration.look(feeder)
    await pass(20_000)
    calibration.look(feeder)
    expect(questions()).toBe(1)
  })

  it('every five seconds while it measures, also when the cloud fails or the line is gone', async () => {
    const lost = vi.fn()
    calibration.isLineLost.subscribe(lost)
    const outage = new AppFailure('outage', 'on purpose', { status: 500 })
    answers = [is('gettingEmptyLevel', '2'), outage, outage, is('emptyLevelReceived', '3')]
    calibration.look(feeder)
    await pass(60_000)
    expect([questions(), lost.mock.calls.flat()]).toEqual([4, [false, false, true, true, false]])
    expect(calibration.states.value.get(9)).toMatchObject({ state: 'emptyLevelReceived' })
  })
})

it('knows the end of a refill also when the cloud gives no dates', async () => {
  const undated = (state: FeederCalibrationStateModel['state']) =>
    ({ ...is(state, ''), updatedOn: undefined }) as Answer
  calibration.hold(feeder)
  answers = [undated('calibrated'), undated('calibrated'), undated('gettingFullLevel'), undated('calibrated')]
  await calibration.fillHopper(feeder)
  await pass(15_000)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'calibrated' })
})

it('goes on telling how a feeder is when its measuring couldn’t be ended', async () => {
  calibration.hold(feeder)
  answers = [is('calibrated', '1'), is('gettingFullLevel', '2', 'fromFillHopper'), is('calibrated', '3')]
  await calibration.fillHopper(feeder)
  await pass(0)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'gettingFullLevel' })
  send.mockRejectedValueOnce(new AppFailure('unclear', 'on purpose'))
  await calibration.cancel(feeder)
  await pass(0)
  expect(calibration.states.value.get(9)).toMatchObject({ state: 'calibrated' })
})

it('ends a refill that the app began and left, and says so; a first calibration goes on', async () => {
  const closeMeanwhile = async (type: FeederCalibrationStateModel['type']) => {
    answers = [is('calibrated', '1'), is('gettingFullLevel', '2', type)]
    calibration.hold(feeder)
    await calibration.fillHopper(feeder)
    await pass(5000)
    calibration.dispose()
    asked.length = 0
    calibration = openUseCase()
    calibration.look({ ...feeder, isCalibrated: true })
    await pass(0)
  }
  await closeMeanwhile('fromCalibration')
  expect(asked).not.toContain('POST cancel')
  await closeMeanwhile('fromFillHopper')
  expect(asked).toContain('POST cancel')
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Oak Flat stopped measuring'))
})

describe('a calibration', () => {
  let bloc: CalibrationBloc
  const open = (isRecalibration = false) => {
    bloc = new CalibrationBloc(feeder, isRecalibration, calibration, choices)
  }
  afterEach(() => bloc.dispose())

  it('goes on with what the feeder says, not with what it said before', async () => {
    open(true)
    answers = [is('calibrated', '1'), is('calibrated', '1'), is('gettingFullLevel', '2'), is('calibrated', '3')]
    await pass(0)
    void bloc.sendFullLevel(true)
    await pass(4000)
    expect(bloc.step.value).toBe('settingFullLevel')
    await pass(10_000)
    expect(bloc.step.value).toBe('completed')
  })

  it('offers another try after the first failure, and help after the second, also when it was closed in between', async () => {
    open()
    await pass(0)
    answers = [is('notCalibrated', '1'), is('gettingEmptyLevelTimedOut', '2')]
    await bloc.sendEmptyLevel()
    await pass(0)
    expect(bloc.step.value).toBe('emptyLevelError')
    bloc.addErrors()
    bloc.dispose()
    answers = [is('gettingEmptyLevelTimedOut', '2')]
    open()
    await pass(0)
    expect(bloc.step.value).toBe('failedSetEmptyLevel')
  })

  it('says so when the feeder refuses to measure', async () => {
    open()
    await pass(0)
    answers = [new AppFailure('refused', 'on purpose')]
    await bloc.sendEmptyLevel()
    expect(bloc.step.value).toBe('emptyLevelError')
  })

  it.each([
    ['a lost line', new AppFailure('unreachable', 'on purpose')],
    ['a feeder that doesn’t listen', new AppFailure('refused', 'on purpose', { code: 'ODStateNotSupported' })],
  ])('takes %s for no failure of the hopper', async (_, failure) => {
    open()
    await pass(0)
    bloc.show('emptyLevel')
    answers = [failure]
    await expect(bloc.sendEmptyLevel()).rejects.toBe(failure)
    expect(bloc.step.value).toBe('emptyLevel')
  })
})
