import { afterAll, beforeEach, describe, expect, it } from 'vitest'
import { getCameras } from '../src/cloud/api_calls/devices'
import * as calibrationCalls from '../src/cloud/api_calls/feeder_calibration'
import * as programs from '../src/cloud/api_calls/feeder_programs'
import { getFeederStates, getFeederStatuses } from '../src/cloud/api_calls/feeders'
import * as feeding from '../src/cloud/api_calls/feeding'
import * as feedingCalendar from '../src/cloud/api_calls/feeding_calendar'
import { login } from '../src/cloud/api_calls/session'
import { HttpClient } from '../src/cloud/http_client'
import { type ReportedError, reportedErrorStream } from '../src/kernel/error_reporting'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../src/models/feeders/feeder_program'
import { getStartOfDayInTimeZone } from '../src/utils/camera_time'
import { accounts, password } from './accounts'
import type { FeederSwitches } from './families/feeders'
import { startCloud } from './start_cloud'

// These tests use the app's own code to control a simulated feeder. The feeder runs its programs, uses up its feed, and
// can simulate errors.

const cloud = await startCloud()
afterAll(cloud.stop)

const client = new HttpClient(() => cloud.url)
const { control } = cloud
const pass = (days: number) => control('POST', 'feeders/Oak%20Flat%20Feeder/days', days)
const switchTo = (switches: FeederSwitches) => control('PUT', 'feeders/Oak%20Flat%20Feeder', switches)

const unreadable: ReportedError[] = []
let id = 0
const zone = 'US/Central'
const today = () => Temporal.Now.zonedDateTimeISO(zone).toPlainDate()
const status = async () => (await client.send(getFeederStatuses([id])))[0]
const state = async () => (await client.send(getFeederStates([id])))[0]
const statusesOn = async (day: Temporal.PlainDate, range: feedingCalendar.TimeSlotPeriod = 'Day') =>
  client.send(feedingCalendar.getFeederProgramStatuses([id], range, day.toPlainDateTime('12:00')))

const slot: FeederProgramTimeSlot = {
  id: undefined,
  hours: 12,
  minutes: 0,
  sunPosition: undefined,
  duration: 10,
  speed: 'mid',
  days: ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'],
  isEnabled: true,
}

beforeEach(async () => {
  await control('POST', 'reset')
  await control('PUT', 'pace', 40)
  client.accessToken = undefined
  client.accessToken = (await client.send(login(accounts.ranch.email, password))).accessToken
  id = (await client.send(getCameras())).find(({ name }) => name === 'Oak Flat Feeder')?.deviceId ?? 0
  unreadable.length = 0
})
const subscription = reportedErrorStream.subscribe(fault => unreadable.push(fault))
afterAll(() => subscription.unsubscribe())

describe('feeding programs', () => {
  it('feed every day, also while there are no requests', async () => {
    const before = (await status())?.feedLevel ?? 0
    await pass(30)
    const after = (await status())?.feedLevel ?? 0
    expect(before - after).toBeGreaterThan(10)
    const week = await statusesOn(today().subtract({ days: 7 }), 'Week')
    expect(new Set(week.filter(({ programId }) => programId === 60).map(({ day }) => day)).size).toBe(7)
    expect(week.every(({ isFinished }) => isFinished)).toBe(true)
    expect(unreadable).toEqual([])
  })

  it('report future feedings, and past ones of deleted programs', async () => {
    const tomorrow = today().add({ days: 1 })
    expect(await statusesOn(tomorrow)).toContainEqual(expect.objectContaining({ programId: 60, isFinished: false }))
    const noon = await client.send(
      programs.createFeederProgram({ name: 'Noon', timeSlots: [slot], feederIds: [id] }, []),
    )
    await pass(3)
    await client.send(programs.deleteFeederProgram(noon?.id ?? 0))
    const yesterday = await statusesOn(today().subtract({ days: 1 }))
    expect(yesterday.map(({ programId }) => programId)).toEqual(expect.arrayContaining([60, undefined]))
  })

  it('can be changed one feeding time at a time, and refuse more than the maximum', async () => {
    await client.send(programs.createFeederProgram({ name: 'A', timeSlots: [slot], feederIds: [] }, []))
    const read = async () => (await client.send(programs.getFeederPrograms())).find(({ name }) => name === 'A')
    const program = (await read()) as FeederProgramModel
    const first = program.timeSlots[0]?.id ?? ''
    const dusk = { ...slot, hours: undefined, minutes: undefined, sunPosition: 'dusk' } as const
    await client.send(programs.updateTimeSlot(program.id, first, dusk))
    await client.send(programs.enableTimeSlot(program.id, first, false))
    expect((await read())?.timeSlots).toEqual([{ ...dusk, id: first, isEnabled: false }])
    for (let more = 0; more < 11; more++) await client.send(programs.addTimeSlot(program, slot))
    const refused = client.send(programs.addTimeSlot(program, slot))
    await expect(refused).rejects.toMatchObject({ code: 'MaxTimeSlotsPerProgramReached' })
  })
})

it('feeds on request and reports the result', async () => {
  await client.send(feeding.feedNow(id, 8, 'high'))
  expect((await state())?.state).toMatch(/^feed/)
  await expect.poll(state).toMatchObject({ state: 'connected', lastFeedStatus: 'success' })
  await switchTo({ feedings: ['TimedOut'] })
  await client.send(feeding.feedNow(id, 8, 'high'))
  await expect.poll(state).toMatchObject({ state: 'connected', lastFeedStatus: 'timedOut' })
  await switchTo({ state: 'Disconnected' })
  await expect(client.send(feeding.feedNow(id, 8, 'high'))).rejects.toMatchObject({ code: 'ODStateNotSupported' })
})

it('reports how much it has dispensed and how many days the feed will last', async () => {
  await pass(10)
  const start = getStartOfDayInTimeZone(zone, today().subtract({ days: 6 }))
  const { feedUsages } = await client.send(feeding.getFeedUsage(id, 'Week', start))
  expect(feedUsages.length).toBeGreaterThanOrEqual(6)
  expect(feedUsages[0]?.consumpion).toBeGreaterThan(0.5)
  const { daysLeft } = await client.send(feeding.getFeedDaysLeft(id))
  expect(daysLeft).toBeGreaterThan(20)
  await client.send(programs.activateFeederProgram(id, 60, false))
  await client.send(programs.activateFeederProgram(id, 61, false))
  await expect(client.send(feeding.getFeedDaysLeft(id))).rejects.toMatchObject({
    code: 'FeederProgramTimeSlotDoesntExist',
  })
})

it('measures its hopper, and can be made to fail', async () => {
  const calibration = () => client.send(calibrationCalls.getFeederCalibration(id))
  await switchTo({ feedLevel: 0, measurings: ['GettingFullLevelTimedout'] })
  await client.send(calibrationCalls.fillHopper(id))
  expect(await calibration()).toMatchObject({ state: 'gettingFullLevel', type: 'fromFillHopper' })
  await expect.poll(calibration).toMatchObject({ state: 'gettingFullLevelTimedOut' })
  await client.send(calibrationCalls.fillHopper(id))
  await expect.poll(calibration).toMatchObject({ state: 'calibrated' })
  expect((await status())?.feedLevel).toBe(100)
})
