import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiCall, ApiCallOutcomeCheck } from '../../../cloud/api_call'
import { addTimeSlot } from '../../../cloud/api_calls/feeder_programs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import type { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { FeederProgramUseCase } from '../../../domain/feeders/feeder_program_use_case'
import { AppFailure } from '../../../kernel/failure'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  serializeFeederTimeSlot,
} from '../../../models/feeders/feeder_program'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import { createLocalCamerasUseCaseForTests } from '../../../testing/test_local_cameras'
import { feedingProgramRoute } from '../feeders_routes'
import { FeederProgramBloc } from './feeder_program_bloc'
import { isFeedingScheduleFull, sortFeedingTimeSlots } from './feeding_time'
import { buildTimeSlot, fillFromTimeSlot } from './feeding_time_form_values'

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
/** A feeder without a location. The server gives such feeders these default coordinates. */
const feederWithoutLocation = AppCameraModel.parse({
  id: '527_9',
  model: 527,
  cloudId: 9,
  imei: '1',
  name: 'Oak Flat',
  email: '',
  lat: 32,
  lon: -100,
})

const pages = new BehaviorSubject<readonly unknown[]>([])
let devices: LocalCamerasUseCase
let programs: FeederProgramUseCase
let bloc: FeederProgramBloc
let failure: AppFailure | undefined
let stored: FeederProgramModel[]
const sentChanges: string[] = []
const send = vi.fn(async ({ method, path }: ApiCall<unknown>): Promise<unknown> => {
  if (method === 'GET') return stored
  sentChanges.push(`${method} ${path}`)
  if (failure) throw failure
  if (method === 'DELETE') stored = stored.filter(({ id }) => path !== `/api/v1/feeder/program/${id}`)
  return undefined
})
const feedback = {
  showMessage: vi.fn(),
  showFailure: vi.fn(),
  clearMessage: vi.fn(),
  dialog: vi.fn(async () => undefined),
  rememberPlace: () => () => true,
}

beforeEach(async () => {
  vi.clearAllMocks()
  sentChanges.length = 0
  failure = undefined
  stored = [program(5, [dusk('a'), dusk('b')])]
  devices = createLocalCamerasUseCaseForTests()
  devices.cameras.setCached([feederWithoutLocation])
  const sendTogether = (_: string, sendAll: (sendEach: typeof send) => unknown) => sendAll(send)
  programs = new FeederProgramUseCase({ send, sendTogether } as never, createInMemoryPreferenceStore())
  await programs.request.load()
  bloc = new FeederProgramBloc(programs, devices, feedback as never, { push: vi.fn(), pages } as never)
})
afterEach(() => {
  for (const each of [programs, devices]) each.dispose()
})

describe('a feeder without a location can’t feed at dawn or dusk', () => {
  it('is removed from such a program once, even if several of its feeding times need the location', async () => {
    const [opened] = stored as [FeederProgramModel]
    await Promise.all([bloc.removeFeedersWithoutLocation(opened), bloc.removeFeedersWithoutLocation(opened)])
    expect(sentChanges).toEqual(['DELETE /api/v1/feeder/9/program/5'])
    expect(feedback.showMessage).toHaveBeenCalledOnce()
  })

  it('is removed at the next attempt after a failure, and no feeding time is saved before that', async () => {
    const [opened] = stored as [FeederProgramModel]
    failure = new AppFailure('outage', 'on purpose')
    expect(await bloc.saveTimeSlot(opened, dusk('a'))).toBe(false)
    failure = undefined
    expect(await bloc.saveTimeSlot(opened, dusk('a'))).toBe(true)
    expect(sentChanges.map(each => each.split(' ')[0])).toEqual(['DELETE', 'DELETE', 'PATCH'])
  })

  it('can’t run such a program until the user has set its location', async () => {
    const duskProgram = program(6, [dusk('a')], false)
    expect(await bloc.assignFeeder(feederWithoutLocation, duskProgram, true)).toBe(false)
    expect(await bloc.turnProgram(feederWithoutLocation, duskProgram, true)).toBe(false)
    expect([sentChanges, feedback.dialog.mock.calls.length]).toEqual([[], 2])
    expect(await bloc.turnProgram(feederWithoutLocation, program(6, [slot('a')]), true)).toBe(true)
  })
})

describe('what was added although the response was lost', () => {
  const feedingTime = { ...slot(''), id: undefined }
  const changedTime = { ...feedingTime, duration: 20 }
  beforeEach(() => {
    failure = new AppFailure('unclear', 'on purpose')
  })

  it('isn’t added again by a retry: a program', async () => {
    const before = stored
    expect(await bloc.createProgram('New', feedingTime, feederWithoutLocation)).toBeUndefined()
    stored = [...before, { ...program(7, [slot('n')]), name: 'New' }]
    failure = undefined
    expect(await bloc.createProgram('New', changedTime, feederWithoutLocation, before)).toMatchObject({ id: 7 })
    expect(sentChanges).toEqual(['PUT /api/v1/feeder/program', 'PATCH /api/v1/feeder/program/7/timeslot/n'])
  })

  it('isn’t added again by a retry: a feeding time', async () => {
    const opened = program(7, [slot('a')])
    expect(await bloc.saveTimeSlot(opened, feedingTime)).toBe(false)
    stored = [program(7, [slot('a'), slot('n')])]
    failure = undefined
    expect(await bloc.saveTimeSlot(opened, feedingTime, [feedingTime])).toBe(true)
    expect(sentChanges).toEqual(['PUT /api/v1/feeder/program/7/timeslot'])
  })

  it.each([
    ['the same one, with its days in another order', slot('n', { days: ['friday', 'monday'] }), true],
    ['one at another time', slot('n', { hours: 6, days: ['monday', 'friday'] }), false],
    ['one on other days', slot('n', { days: ['sunday'] }), false],
  ])('is only recognized by when it feeds: %s', async (_, added, isProof) => {
    const sent = addTimeSlot(program(7, [slot('a')]), { ...feedingTime, days: ['monday', 'friday'] })
    const ask = async () => [program(7, [slot('a'), added])]
    expect(await (sent.ifOutcomeUnknown as ApiCallOutcomeCheck)(ask as never)).toBe(isProof)
  })
})

describe('deletes the duplicate if the browser has repeated the request', () => {
  const feedingTime = { ...slot(''), id: undefined }

  const createdProgram = (id: number) => ({ ...program(id, [slot(`of ${id}`)]), name: 'New' })

  it.each([
    ['a program', createdProgram(8), 8, 7],
    ['a program whose response was lost', undefined, 7, 8],
  ])('%s', async (_, response, kept, deleted) => {
    send.mockImplementationOnce(async () => {
      stored = [...stored, createdProgram(7), createdProgram(8)]
      return response
    })
    expect(await bloc.createProgram('New', feedingTime, feederWithoutLocation)).toMatchObject({ id: kept })
    await vi.waitFor(() => expect(sentChanges).toEqual([`DELETE /api/v1/feeder/program/${deleted}`]))
  })

  it('a program that only a retry finds', async () => {
    const before = stored
    stored = [...before, createdProgram(7), createdProgram(8)]
    expect(await bloc.createProgram('New', feedingTime, feederWithoutLocation, before)).toMatchObject({ id: 7 })
    await vi.waitFor(() => expect(sentChanges).toEqual(['DELETE /api/v1/feeder/program/8']))
  })

  it('but not both programs if the user has created the same one twice', async () => {
    const respond = (id: number) => async () => {
      stored = [...stored, createdProgram(id)]
      return createdProgram(id)
    }
    send.mockImplementationOnce(respond(7)).mockImplementationOnce(respond(8))
    const create = () => bloc.createProgram('New', feedingTime, feederWithoutLocation)
    await Promise.all([create(), create()])
    await vi.waitFor(() => expect(sentChanges).not.toEqual([]))
    await programs.request.reload()
    expect(stored.filter(({ name }) => name === 'New')).toHaveLength(1)
  })

  it('but not the same program of a friend', async () => {
    send.mockImplementationOnce(async () => {
      const { feeders, ...others } = createdProgram(7)
      stored = [
        ...stored,
        { ...others, feeders: feeders.map(each => ({ ...each, foreignUserId: 3 })) },
        createdProgram(8),
      ]
      return createdProgram(8)
    })
    await bloc.createProgram('New', feedingTime, feederWithoutLocation)
    await programs.request.reload()
    expect(sentChanges).toEqual([])
  })

  it('a feeding time', async () => {
    const opened = program(5, [dusk('a'), dusk('b')])
    send.mockImplementationOnce(async () => {
      stored = [program(5, [...opened.timeSlots, slot('c'), slot('d')])]
      return undefined
    })
    expect(await bloc.saveTimeSlot(opened, feedingTime)).toBe(true)
    expect(sentChanges).toEqual(['DELETE /api/v1/feeder/program/5/timeslot/d'])
  })
})

it('treats a program that no longer exists as deleted', async () => {
  failure = new AppFailure('outage', 'on purpose', { status: 404 })
  expect(await bloc.deleteProgram(program(5, []))).toBe(false)
  stored = []
  expect(await bloc.deleteProgram(program(5, []))).toBe(true)
})

it('keeps a feeding time off that another phone has turned off meanwhile', async () => {
  stored = [program(5, [slot('a', { isEnabled: false })])]
  expect(await bloc.saveTimeSlot(program(5, [slot('a')]), slot('a', { duration: 20 }))).toBe(true)
  const sent = send.mock.calls.find(([{ method }]) => method === 'PATCH')
  expect(sent?.[0].body).toMatchObject({ duration: 20, isEnabled: false, hours: 12 })
})

describe('if the user changes a feeding time again before the first change is saved', () => {
  const opened = program(5, [slot('7')])
  const turnOff = () => bloc.enableTimeSlot(opened, slot('7'), false)
  const edit = (change: Partial<FeederProgramTimeSlot>) => bloc.saveTimeSlot(opened, slot('7', change))
  const longer = () => edit({ duration: 20 })
  const faster = () => edit({ speed: 'high' })

  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it.each([
    ['the request to turn it off', 'PATCH', undefined, [turnOff, longer], { duration: 20, isEnabled: false }],
    ['loading it for an edit', 'GET', undefined, [longer, turnOff], { duration: 20, isEnabled: false }],
    ['loading it for another edit', 'GET', undefined, [longer, faster], { duration: 20, speed: 'Fast' }],
    ['an edit that the server refuses', 'PATCH', 400, [longer, faster], { duration: 8, speed: 'Fast' }],
  ])('saves all accepted changes, although %s fails at first', async (_, method, status, changes, expected) => {
    let saved: object = serializeFeederTimeSlot(slot('7'))
    let hasFailed = false
    vi.stubGlobal('fetch', async ({ pathname }: URL, request: RequestInit) => {
      if (request.method === method && !hasFailed) {
        hasFailed = true
        if (status) return Response.json({ errors: [{ code: 'NotAllowed' }] }, { status })
        throw new TypeError('Failed to fetch')
      }
      if (pathname.endsWith('/enable')) saved = { ...saved, isEnabled: false }
      else if (request.method === 'PATCH') saved = JSON.parse(String(request.body))
      return Response.json([{ ...opened, timeSlots: [saved] }])
    })
    const useCase = new FeederProgramUseCase(new CloudProvider([]), createInMemoryPreferenceStore())
    bloc = new FeederProgramBloc(useCase, devices, feedback as never, { push: vi.fn(), pages } as never)
    const results = changes.map(change => change())
    await vi.advanceTimersByTimeAsync(30_000)
    expect(await Promise.all(results)).toEqual([status === undefined, true])
    expect(saved).toMatchObject(expected)
    useCase.dispose()
  })
})

it('leaves a feeding time off when the user changes it', () => {
  const off = slot('a', { isEnabled: false })
  expect(buildTimeSlot({ ...fillFromTimeSlot(off), seconds: 20 }, off)).toEqual({ ...off, duration: 20 })
})

it.each([
  ['MaxTimeSlotsPerProgramReached', 'dialog'],
  ['FeederProgramDoesNotBelongToUser', 'showMessage'],
  ['error', 'showFailure'],
] as const)('tells the user why a change was refused, and keeps the old data: %s', async (code, means) => {
  const before = programs.programs.value
  // In responses about feeders, the error code is at the top level of the body.
  failure = new AppFailure('refused', 'on purpose', { status: 400, body: { code } })
  expect(await bloc.renameProgram(program(5, []), 'Other')).toBe(false)
  expect(await bloc.deleteTimeSlot(program(5, []), slot('a'))).toBe(false)
  expect(feedback[means]).toHaveBeenCalledTimes(2)
  expect(programs.programs.value).toEqual(before)
})

it('names the program that wasn’t renamed even if the connection is lost: its page may be closed by then', async () => {
  failure = new AppFailure('unreachable', 'on purpose')
  const renaming = bloc.renameProgram(program(5, []), 'Other')
  expect(bloc.busyPrograms.value).toEqual([{ id: 5 }])
  expect(await renaming).toBe(false)
  expect(bloc.busyPrograms.value).toEqual([])
  const message = expect.stringContaining('“Program 5”')
  expect(feedback.showFailure).toHaveBeenCalledWith(failure, message, { force: true })
})

describe('if somebody has deleted what the user changes, there is one message, and it doesn’t suggest a retry', () => {
  const opened = program(5, [slot('a')])
  beforeEach(() => {
    failure = new AppFailure('refused', 'on purpose', { status: 404 })
  })
  afterEach(() => {
    pages.next([])
    expect(feedback.showFailure).not.toHaveBeenCalled()
  })

  it('a program, unless its open page says so', async () => {
    stored = []
    expect(await bloc.turnProgram(feederWithoutLocation, opened, true)).toBe(false)
    expect(feedback.showMessage).toHaveBeenCalledExactlyOnceWith('“Program 5” is gone. Someone deleted it.', {
      type: 'error',
    })
    pages.next([{ path: feedingProgramRoute.path, argument: { program: opened } }])
    expect(await bloc.saveTimeSlot(opened, slot('a'))).toBe(false)
    expect(feedback.showMessage).toHaveBeenCalledOnce()
  })

  it('a feeding time', async () => {
    stored = [program(5, [slot('b')])]
    expect(await bloc.enableTimeSlot(opened, slot('a'), false)).toBe(false)
    expect(feedback.showMessage).toHaveBeenCalledExactlyOnceWith(
      'This feeding time is gone. Someone deleted it.',
      expect.anything(),
    )
  })
})

it('limits the active feeding times of a feeder', () => {
  const times = (count: number) => Array.from({ length: count }, (_, at) => slot(`${at}`))
  const off = [program(2, times(9), false), program(3, [slot('a', { isEnabled: false })])]
  expect(isFeedingScheduleFull([program(1, times(26)), ...off], 9)).toBe(false)
  expect(isFeedingScheduleFull([program(1, times(27)), ...off], 9)).toBe(true)
})

it('sorts dawn and dusk as noon, and sends them without a clock time', () => {
  const late = slot('late', { hours: 18 })
  const early = slot('early', { hours: 6, minutes: 30 })
  expect(sortFeedingTimeSlots([late, dusk('sun'), early]).map(({ id }) => id)).toEqual(['early', 'sun', 'late'])
  expect(buildTimeSlot({ ...fillFromTimeSlot(late), selection: 'dusk' }, late)).toEqual({
    ...late,
    hours: undefined,
    minutes: undefined,
    sunPosition: 'dusk',
  })
})
