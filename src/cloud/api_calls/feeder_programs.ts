import {
  FeederProgramModel,
  type FeederProgramTimeSlot,
  serializeFeederTimeSlot,
} from '../../models/feeders/feeder_program'
import { createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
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

export const addTimeSlot = ({ id, timeSlots }: FeederProgramModel, slot: FeederProgramTimeSlot) =>
  defineApiCall('PUT', buildApiPath`/api/v1/feeder/program/${id}/timeslot`, {
    body: serializeFeederTimeSlot(slot),
    ifOutcomeUnknown: async ask => {
      const program = (await ask(getFeederPrograms())).find(each => each.id === id)
      return program?.timeSlots.some(each => !timeSlots.some(known => known.id === each.id)) ?? false
    },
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
