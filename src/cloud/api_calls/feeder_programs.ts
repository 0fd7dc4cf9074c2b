import {
  FeederProgramModel,
  type FeederProgramTimeSlot,
  FeedingDay,
  getFeedingStart,
  serializeFeederTimeSlot,
} from '../../models/feeders/feeder_program'
import { createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { buildApiPath, defineApiCall } from '../api_call'

// Feeders are identified by their cloud IDs.

export const getFeederPrograms = () =>
  defineApiCall('GET', '/api/v1/feeder/programs', {
    responseSchema: createListResponseSchema(FeederProgramModel, 'feeding program'),
  })

interface NewProgram {
  readonly name: string
  readonly timeSlots: readonly FeederProgramTimeSlot[]
  readonly feederIds: readonly number[]
}

/**
 * Creates a feeding program. If the response is lost, checks whether the server now has a program with this name that
 * isn't in `known`. If so, resolves to undefined.
 */
export const createFeederProgram = ({ name, timeSlots, feederIds }: NewProgram, known: readonly FeederProgramModel[]) =>
  defineApiCall('PUT', '/api/v1/feeder/program', {
    body: { name, timeSlots: timeSlots.map(serializeFeederTimeSlot), feederIds },
    responseSchema: createOptionalSchema(FeederProgramModel),
    ifOutcomeUnknown: async ask =>
      findNewlyCreatedFeederProgram(await ask(getFeederPrograms()), name, known) !== undefined,
  })

export const findNewlyCreatedFeederProgram = (
  programs: readonly FeederProgramModel[],
  wanted: string,
  known: readonly FeederProgramModel[],
): FeederProgramModel | undefined =>
  programs.find(({ id, name }) => name === wanted && !known.some(each => each.id === id))

export const renameFeederProgram = (programId: number, name: string) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/feeder/program/${programId}`, {
    body: { name },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const deleteFeederProgram = (programId: number) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/feeder/program/${programId}`, {
    ifOutcomeUnknown: async ask => !(await ask(getFeederPrograms())).some(({ id }) => id === programId),
  })

export const assignFeederProgram = (feederId: number, programId: number) =>
  defineApiCall('PUT', buildApiPath`/api/v1/feeder/${feederId}/program/${programId}`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Removes the program from this feeder only. */
export const deleteDeviceFeederProgram = (feederId: number, programId: number) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/feeder/${feederId}/program/${programId}`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const activateFeederProgram = (feederId: number, programId: number, isActive: boolean) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/feeder/${feederId}/program/${programId}/activate`, {
    query: { isActive },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Adds a feeding time to a program. `known` is the program before that, as up to date as possible. */
export const addTimeSlot = (known: FeederProgramModel, slot: FeederProgramTimeSlot) =>
  defineApiCall('PUT', buildApiPath`/api/v1/feeder/program/${known.id}/timeslot`, {
    body: serializeFeederTimeSlot(slot),
    ifOutcomeUnknown: async ask => findNewlyAddedTimeSlots(await ask(getFeederPrograms()), [slot], known).length > 0,
  })

/** Returns the feeding times that aren't in `known` and feed at the same time as one of those that were sent. */
export const findNewlyAddedTimeSlots = (
  programs: readonly FeederProgramModel[],
  sent: readonly FeederProgramTimeSlot[],
  known: FeederProgramModel,
): readonly FeederProgramTimeSlot[] => {
  const { timeSlots = [] } = programs.find(({ id }) => id === known.id) ?? {}
  return timeSlots.filter(
    each =>
      !known.timeSlots.some(({ id }) => id === each.id) &&
      sent.some(slot => isDeepEqual(scheduleOf(slot), scheduleOf(each))),
  )
}

/** When a feeding time feeds. The server may store the days in another order, so they are sorted. */
const scheduleOf = (slot: FeederProgramTimeSlot) => ({
  ...getFeedingStart(slot),
  days: FeedingDay.members.filter(day => slot.days.includes(day)),
})

export const updateTimeSlot = (programId: number, slotId: string, slot: FeederProgramTimeSlot) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/feeder/program/${programId}/timeslot/${slotId}`, {
    body: serializeFeederTimeSlot(slot),
    ifOutcomeUnknown: 'repeat',
  })

export const enableTimeSlot = (programId: number, slotId: string, enable: boolean) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/feeder/program/${programId}/timeslot/${slotId}/enable`, {
    query: { enable },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const deleteTimeSlot = (programId: number, slotId: string) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/feeder/program/${programId}/timeslot/${slotId}`, {
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['FeederProgramTimeSlotDoesntExist'],
  })
