import { FeederProgramStatus } from '../../models/feeders/feeder_program'
import { createListResponseSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

export type TimeSlotPeriod = 'Day' | 'Week' | 'Month'

/** Feedings in the day, week or month that contains `date`, in the feeders' local time. Weeks begin on Monday. */
export const getFeederProgramStatuses = (
  feederIds: readonly number[],
  range: TimeSlotPeriod,
  date: Temporal.PlainDateTime,
) =>
  defineApiCall('GET', '/api/v1/feeder/program/status', {
    query: { 'deviceId[]': feederIds.map(String), range, date: date.toString({ fractionalSecondDigits: 3 }) },
    responseSchema: createListResponseSchema(FeederProgramStatus, 'feeding status'),
  })
