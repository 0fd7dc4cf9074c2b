import { defineServerEnum } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

/** What the user did when asked to rate the app. */
export const UserAction = defineServerEnum({
  rateInStore: 'LeaveInStore',
  leaveFeedback: 'LeaveFeedback',
  postpone: 'Postpone',
})
export type UserAction = (typeof UserAction.members)[number]

export const sendUserFeedback = (action: UserAction, text?: string) =>
  defineApiCall('PUT', '/api/v1/user-feedback', {
    body: { text: text ?? null, action: UserAction.toWire(action) },
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['UserFeedbackNotExpected'],
  })
