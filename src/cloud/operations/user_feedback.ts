import { wireEnum } from '../../models/json'
import { operation } from '../operation'

/** What the user did when asked to rate the app. */
export const UserAction = wireEnum({
  rateInStore: 'LeaveInStore',
  leaveFeedback: 'LeaveFeedback',
  postpone: 'Postpone',
})
export type UserAction = (typeof UserAction.members)[number]

export const sendUserFeedback = (action: UserAction, text?: string) =>
  operation('PUT', '/api/v1/user-feedback', {
    body: { text: text ?? null, action: UserAction.toWire(action) },
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['UserFeedbackNotExpected'],
  })
