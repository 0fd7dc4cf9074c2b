import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import type { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { AppFailure } from '../../../kernel/failure'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../../models/feeders/feeder_program'
import { choicesInMemory } from '../../../storage/choices_in_memory'
import { localCamerasIn } from '../../../testing/local_cameras_in'
import { FeederProgramBloc } from './feeder_program_bloc'
import { buildTimeSlot, fillFromTimeSlot, isSchedulingLimitReached, sortedTimeSlots } from './feeding_time'

const slot = (id: string, more: Partial<FeederProgramTimeSlot> = {}): FeederProgramTimeSlot => ({
  id,
  hours: 12,
  minutes: 0,
  sunPosition: undefined,
  duration: 8,
  speed: 'mid',
  days: ['monday'],
  isEnabled: true,
  ...more,
})
const dusk = (id: string) => slot(id, { hours: undefined, minutes: undefined, sunPosition: 'dusk' })
const program = (id: number, timeSlots: FeederProgramTimeSlot[], isActive = true): FeederProgramModel => ({
  id,
  name: `Program ${id}`,
  timeSlots,
  feeders: [{ feederId: 9, foreignUserId: undefined, color: '', isActive }],
})
/** Where the cloud puts whatever nobody has placed. */
const unplaced = AppCameraModel.parse({
  id: '527_9',
  model: 527,
  cloudId: 9,
  imei: '1',
  name: 'Oak Flat',
  email: '',
  lat: 32,
  lon: -100,
})

let local: LocalCamerasUseCase
let programs: FeederProgramUseCase
let bloc: FeederProgramBloc
let refusal: AppFailure | undefined
let stored: FeederProgramModel[]
const changes: string[] = []
const send = vi.fn(async ({ method, path }: Operation<unknown>): Promise<unknown> => {
  if (method === 'GET') return stored
  changes.push(`${method} ${path}`)
  if (refusal) throw refusal
  return undefined
})
const feedback = {
  showMessage: vi.fn(),
  showFailure: vi.fn(),
  forgetMessage: vi.fn(),
  dialog: vi.fn(async () => undefined),
  rememberPlace: () => () => true,
}

beforeEach(async () => {
  vi.clearAllMocks()
  changes.length = 0
  refusal = undefined
  stored = [program(5, [dusk('a'), dusk('b')])]
  local = localCamerasIn()
  local.cameras.restore([unplaced])
  programs = new FeederProgramUseCase({ send } as never, choicesInMemory())
  await programs.loadFeederPrograms()
  bloc = new FeederProgramBloc(programs, local, feedback as never, { push: vi.fn() })
})
afterEach(() => {
  for (const each of [programs, local]) each.dispose()
})

describe('a feeder that nobody has placed can’t follow the sun', () => {
  it('is taken off such a program once, however many of its times do', async () => {
    const [opened] = stored as [FeederProgramModel]
    await Promise.all([bloc.detachUnplaced(opened), bloc.detachUnplaced(opened)])
    expect(changes).toEqual(['DELETE /api/v1/feeder/9/program/5'])
    expect(feedback.showMessage).toHaveBeenCalledOnce()
  })

  it('is taken off also when that has failed before, and nothing is saved until then', async () => {
    const [opened] = stored as [FeederProgramModel]
    refusal = new AppFailure('outage', 'on purpose')
    expect(await bloc.saveTimeSlot(opened, dusk('a'))).toBe(false)
    refusal = undefined
    expect(await bloc.saveTimeSlot(opened, dusk('a'))).toBe(true)
    expect(changes.map(each => each.split(' ')[0])).toEqual(['DELETE', 'DELETE', 'PATCH'])
  })

  it('asks for its place instead of following one', async () => {
    const wanted = program(6, [dusk('a')], false)
    expect(await bloc.assignFeeder(unplaced, wanted, true)).toBe(false)
    expect(await bloc.turnProgram(unplaced, wanted, true)).toBe(false)
    expect([changes, feedback.dialog.mock.calls.length]).toEqual([[], 2])
    expect(await bloc.turnProgram(unplaced, program(6, [slot('a')]), true)).toBe(true)
  })
})

describe('what was added though its answer was lost', () => {
  const wanted = { ...slot(''), id: undefined }
  const otherwise = { ...wanted, duration: 20 }
  beforeEach(() => {
    refusal = new AppFailure('unclear', 'on purpose')
  })

  it('isn’t added again: a program', async () => {
    const before = stored
    expect(await bloc.createProgram('New', wanted, unplaced)).toBeUndefined()
    stored = [...before, { ...program(7, [slot('n')]), name: 'New' }]
    refusal = undefined
    expect(await bloc.createProgram('New', otherwise, unplaced, before)).toMatchObject({ id: 7 })
    expect(changes).toEqual(['PUT /api/v1/feeder/program', 'PATCH /api/v1/feeder/program/7/timeslot/n'])
  })

  it('isn’t added again: a feeding time', async () => {
    const opened = program(7, [slot('a')])
    expect(await bloc.saveTimeSlot(opened, wanted)).toBe(false)
    stored = [program(7, [slot('a'), slot('n')])]
    refusal = undefined
    expect(await bloc.saveTimeSlot(opened, wanted, [wanted])).toBe(true)
    expect(changes).toEqual(['PUT /api/v1/feeder/program/7/timeslot'])
  })
})

describe('what a browser has sent twice by itself is there once', () => {
  const wanted = { ...slot(''), id: undefined }

  it('a program', async () => {
    const made = (id: number) => ({ ...program(id, [slot(`of ${id}`)]), name: 'New' })
    send.mockImplementationOnce(async () => {
      stored = [...stored, made(7), made(8)]
      return made(8)
    })
    expect(await bloc.createProgram('New', wanted, unplaced)).toMatchObject({ id: 8 })
    await vi.waitFor(() => expect(changes).toEqual(['DELETE /api/v1/feeder/program/7']))
  })

  it('a feeding time', async () => {
    const opened = program(5, [dusk('a'), dusk('b')])
    send.mockImplementationOnce(async () => {
      stored = [program(5, [...opened.timeSlots, slot('c'), slot('d')])]
      return undefined
    })
    expect(await bloc.saveTimeSlot(opened, wanted)).toBe(true)
    expect(changes).toEqual(['DELETE /api/v1/feeder/program/5/timeslot/d'])
  })
})

it('takes a program that has gone meanwhile for deleted', async () => {
  refusal = new AppFailure('refused', 'on purpose', { status: 404 })
  expect(await bloc.deleteProgram(program(5, []))).toBe(false)
  stored = []
  expect(await bloc.deleteProgram(program(5, []))).toBe(true)
})

it('leaves a feeding time switched off that another phone has switched off meanwhile', async () => {
  stored = [program(5, [slot('a', { isEnabled: false })])]
  expect(await bloc.saveTimeSlot(program(5, [slot('a')]), slot('a', { duration: 20 }))).toBe(true)
  const sent = send.mock.calls.find(([{ method }]) => method === 'PATCH')
  expect(sent?.[0].body).toMatchObject({ duration: 20, isEnabled: false, hours: 12 })
})

it.each([
  ['MaxTimeSlotsPerProgramReached', 'dialog'],
  ['FeederProgramDoesNotBelongToUser', 'showMessage'],
  ['error', 'showFailure'],
] as const)('says why something wasn’t changed, and leaves it as it was: %s', async (code, means) => {
  const before = programs.programs.value.data
  // This part of the cloud writes its word at the top.
  refusal = new AppFailure('refused', 'on purpose', { status: 400, body: { code } })
  expect(await bloc.renameProgram(program(5, []), 'Other')).toBe(false)
  expect(await bloc.deleteTimeSlot(program(5, []), slot('a'))).toBe(false)
  expect(feedback[means]).toHaveBeenCalledTimes(2)
  expect(programs.programs.value.data).toEqual(before)
})

it('says which program keeps its name, also without a line: its page may have closed by then', async () => {
  refusal = new AppFailure('unreachable', 'on purpose')
  const renaming = bloc.renameProgram(program(5, []), 'Other')
  expect(bloc.inWork.value).toEqual([{ id: 5 }])
  expect(await renaming).toBe(false)
  expect(bloc.inWork.value).toEqual([])
  const words = expect.stringContaining('“Program 5”')
  expect(feedback.showFailure).toHaveBeenCalledWith(refusal, words, { force: true })
})

it('knows when a feeder has as many times as it can follow', () => {
  const times = (count: number) => Array.from({ length: count }, (_, at) => slot(`${at}`))
  const off = [program(2, times(9), false), program(3, [slot('a', { isEnabled: false })])]
  expect(isSchedulingLimitReached([program(1, times(26)), ...off], 9)).toBe(false)
  expect(isSchedulingLimitReached([program(1, times(27)), ...off], 9)).toBe(true)
})

it('puts dawn and dusk at noon among the times of a day, and sends them without one', () => {
  const late = slot('late', { hours: 18 })
  const early = slot('early', { hours: 6, minutes: 30 })
  expect(sortedTimeSlots([late, dusk('sun'), early]).map(({ id }) => id)).toEqual(['early', 'sun', 'late'])
  expect(buildTimeSlot({ ...fillFromTimeSlot(late), selection: 'dusk' }, late)).toEqual({
    ...late,
    hours: undefined,
    minutes: undefined,
    sunPosition: 'dusk',
  })
})
