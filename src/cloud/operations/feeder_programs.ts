/*
 * Builds the operations for feeding programs, their time slots and their assignment to feeders, as
 * plain values that send nothing themselves. Changes that name their target and its final state
 * are marked `repeat`. Creating a program or adding a slot twice would leave two of them, so those
 * compare a fresh `getFeederPrograms` list with what the caller knew before. The caller must
 * therefore pass the state from before the change.
 */
import {
  FeederProgramModel,
  FeederProgramStatus,
  type FeederProgramTimeSlot,
  timeSlotToJson,
} from '../../models/feeders/feeder_program'
import { optional, responseListOf } from '../../models/json'
import { operation, path } from '../operation'

// Feeders are identified by their cloud IDs.

/** All programs of the user, on any feeder. */
export const getFeederPrograms = () =>
  operation('GET', '/api/v1/feeder/programs', { responseSchema: responseListOf(FeederProgramModel, 'feeding program') })

/**
 * These words are sent unchanged as the `range` of the query, so renaming one changes the request.
 */
export type TimeSlotPeriod = 'Day' | 'Week' | 'Month'

/** Feedings in the day, week or month that contains `date`, in the feeders' local time. Weeks begin on Monday. */
export const getFeederProgramStatuses = (
  feederIds: readonly number[],
  range: TimeSlotPeriod,
  date: Temporal.PlainDateTime,
) =>
  operation('GET', '/api/v1/feeder/program/status', {
    query: { 'deviceId[]': feederIds.map(String), range, date: date.toString({ fractionalSecondDigits: 3 }) },
    responseSchema: responseListOf(FeederProgramStatus, 'feeding status'),
  })

interface NewProgram {
  readonly name: string
  readonly timeSlots: readonly FeederProgramTimeSlot[]
  readonly feederIds: readonly number[]
}

/**
 * Creates a feeding program. Resolves to undefined if the response was lost. `known` are the programs that existed before:
 * after a lost response, they tell whether a new one was created.
 */
export const createFeederProgram = ({ name, timeSlots, feederIds }: NewProgram, known: readonly FeederProgramModel[]) =>
  operation('PUT', '/api/v1/feeder/program', {
    body: { name, timeSlots: timeSlots.map(timeSlotToJson), feederIds },
    responseSchema: optional(FeederProgramModel),
    // Counts as created only if the fresh list has a program with this name whose ID isn't among
    // the known ones.
    ifOutcomeUnknown: async ask => findNewFeederProgram(await ask(getFeederPrograms()), name, known) !== undefined,
  })

/**
 * Names alone don't suffice, since an older program may have the same one. If `known` has IDs 1
 * and 2, both named "Dawn", and `programs` has 1, 2 and 3 with that name, the result is 3. With an
 * outdated `known`, an older program could be taken for the new one. If several match, the first
 * in the list is returned.
 */
export const findNewFeederProgram = (
  programs: readonly FeederProgramModel[],
  wanted: string,
  known: readonly FeederProgramModel[],
): FeederProgramModel | undefined =>
  programs.find(({ id, name }) => name === wanted && !known.some(each => each.id === id))

export const renameFeederProgram = (programId: number, name: string) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}`, {
    body: { name },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const deleteFeederProgram = (programId: number) =>
  operation('DELETE', path`/api/v1/feeder/program/${programId}`, {
    // True if no program in the fresh list has this ID, also if it was gone before.
    ifOutcomeUnknown: async ask => !(await ask(getFeederPrograms())).some(({ id }) => id === programId),
  })

/**
 * Both IDs are numbers, so the compiler doesn't notice if they are swapped: the feeder comes
 * first, here and in the two functions below.
 */
export const assignFeederProgram = (feederId: number, programId: number) =>
  operation('PUT', path`/api/v1/feeder/${feederId}/program/${programId}`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Removes the program from this feeder only. */
export const deleteDeviceFeederProgram = (feederId: number, programId: number) =>
  operation('DELETE', path`/api/v1/feeder/${feederId}/program/${programId}`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Sends the wanted state instead of switching the present one, so a repeated request doesn't undo
 * the first.
 */
export const activateFeederProgram = (feederId: number, programId: number, isActive: boolean) =>
  operation('PATCH', path`/api/v1/feeder/${feederId}/program/${programId}/activate`, {
    query: { isActive },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Takes the program as it was before the addition, because its slots are the baseline for the
 * check below.
 */
export const addTimeSlot = ({ id, timeSlots }: FeederProgramModel, slot: FeederProgramTimeSlot) =>
  operation('PUT', path`/api/v1/feeder/program/${id}/timeslot`, {
    body: timeSlotToJson(slot),
    // Looks for a slot whose ID wasn't in the program before: with slots a and b known, a fresh
    // list of a, b and c gives true, and a and b alone give false. The content of the slot isn't
    // compared, so a slot added elsewhere meanwhile counts too. If the program no longer exists,
    // the result is false.
    ifOutcomeUnknown: async ask => {
      const program = (await ask(getFeederPrograms())).find(each => each.id === id)
      return program?.timeSlots.some(each => !timeSlots.some(known => known.id === each.id)) ?? false
    },
  })

export const updateTimeSlot = (programId: number, slotId: string, slot: FeederProgramTimeSlot) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}`, {
    body: timeSlotToJson(slot),
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Like `activateFeederProgram`, it names the final state, which makes repeating harmless.
 */
export const enableTimeSlot = (programId: number, slotId: string, enable: boolean) =>
  operation('PATCH', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}/enable`, {
    query: { enable },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/**
 * If the first attempt worked but its response was lost, the repeated one finds no slot. The code
 * below makes that refusal count as success.
 */
export const deleteTimeSlot = (programId: number, slotId: string) =>
  operation('DELETE', path`/api/v1/feeder/program/${programId}/timeslot/${slotId}`, {
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['FeederProgramTimeSlotDoesntExist'],
  })
