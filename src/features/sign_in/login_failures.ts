import { AuthError } from '../../domain/session/auth_error'
import { signInTexts as texts } from './sign_in_texts'

/** What went wrong: the event that tells of it, and what the user reads. */
export const loginFailures = {
  invalidData: ['Login_Failed_Invalid Data', texts.loginInvalidData],
  accountLocked: ['Login_Failed_Account Blocked', texts.loginLock],
  accountLockedByAdmin: ['Login_Failed_Account Blocked by Admin', texts.loginLockByAdmin],
  refused: ['Login_Failed', texts.loginFail],
  noAnswer: ['Login_Failed', texts.loginNoAnswer],
} as const

/** An answer that isn’t the cloud’s word is none. */
export function whyFailed(error: unknown): keyof typeof loginFailures {
  if (!(error instanceof AuthError)) return 'noAnswer'
  return error.reason in loginFailures ? (error.reason as keyof typeof loginFailures) : 'refused'
}
