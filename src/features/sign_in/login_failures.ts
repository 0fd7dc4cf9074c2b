import { AuthError } from '../../domain/session/auth_error'
import { signInTexts as texts } from './sign_in_texts'

/** For each cause of a failed sign-in, the analytics event and the message. */
export const loginFailureMessagesAndEvents = {
  invalidData: ['Login_Failed_Invalid Data', texts.loginInvalidData],
  accountLocked: ['Login_Failed_Account Blocked', texts.loginLock],
  accountLockedByAdmin: ['Login_Failed_Account Blocked by Admin', texts.loginLockByAdmin],
  refused: ['Login_Failed', texts.loginFail],
  noAnswer: ['Login_Failed', texts.loginNoAnswer],
} as const

/** Returns the cause of a failed sign-in. Errors other than an `AuthError` count as a missing response. */
export function getLoginFailureCause(error: unknown): keyof typeof loginFailureMessagesAndEvents {
  if (!(error instanceof AuthError)) return 'noAnswer'
  return error.reason in loginFailureMessagesAndEvents
    ? (error.reason as keyof typeof loginFailureMessagesAndEvents)
    : 'refused'
}
