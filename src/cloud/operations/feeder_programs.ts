import {
  FeederProgramModel,
  FeederProgramStatus,
  type FeederProgramTimeSlot,
  timeSlotToJson,
} from '../../models/feeders/feeder_program'
import { answeredList } from '../../models/json'
import { operation, path } from '../operation'

// Feeders are named by their cloud ids.

/** All programs of the user, whichever feeders they run on. */
export const getFeederPrograms = () =>
  operation('GET', '/api/v1/feeder/programs', { answer: answeredList(FeederProgramModel, 'feeding program') })

export type TimeSlotPeriod = 'Day' | 'Week' | 'Month'

/** What came of the programs in the period that holds a moment of the feeders' own clock. Weeks begin on Monday. */
export const getFeederProgramStatuses = (
  feederIds: readonly number[],
  range: TimeSlotPeriod,
  date: Temporal.PlainDateTime,
) =>
  operation('GET', '/api/v1/feeder/program/status', {
    query: { 'deviceId[]': feederIds.map(String), range, date: date.toString({ fractionalSecondDigits: 3 }) },
    answer: answeredList(FeederProgramStatus, 'feeding status'),
  })

interface NewProgram {
  readonly name: string
  readonly timeSlots: readonly FeederProgramTimeSlot[]
  readonly feederIds: readonly number[]
}

export const createFeederProgram = ({ name, timeSlots, feederIds }: NewProgram) =>
  operation('PUT', '/api/v1/feeder/program', {
    body: { name, timeSlots: timeSlots.map(timeSlotToJson), feederIds },
    answer: FeederProgramModel,
  })

export const renameFeederProgram = (programId: number, name: string) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}`, { body: { name }, outlivesPage: true })

export const deleteFeederProgram = (programId: number) => operation('DELETE', path`/api/v1/feeder/program/${programId}`)

export const assignFeederProgram = (feederId: number, programId: number) =>
  operation('PUT', path`/api/v1/feeder/${feederId}/program/${programId}`)

/** The program goes from this feeder; it stays for the others. */
export const deleteDeviceFeederProgram = (feederId: number, programId: number) =>
  operation('DELETE', path`/api/v1/feeder/${feederId}/program/${programId}`)

export const activateFeederProgram = (feederId: number, programId: number, isActive: boolean) =>
  operation('PATCH', path`/api/v1/feeder/${feederId}/program/${programId}/activate`, { query: { isActive } })

export const addTimeSlot = (programId: number, slot: FeederProgramTimeSlot) =>
  operation('PUT', path`/api/v1/feeder/program/${programId}/timeslot`, { body: timeSlotToJson(slot) })

export const updateTimeSlot = (programId: number, slotId: string, slot: FeederProgramTimeSlot) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}`, { body: timeSlotToJson(slot) })

export const enableTimeSlot = (programId: number, slotId: string, enable: boolean) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}/enable`, { query: { enable } })

export const deleteTimeSlot = (programId: number, slotId: string) =>
  operation('DELETE', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}`)
