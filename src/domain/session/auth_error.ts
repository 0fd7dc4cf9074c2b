export type AuthErrorReason =
  'error' | 'invalidData' | 'invalidPassword' | 'accountLocked' | 'accountLockedByAdmin' | 'noToken'

/** Why a sign-in, or the return of a stored one, didn't succeed. */
export class AuthError extends Error {
  override readonly name = 'AuthError'

  constructor(
    readonly reason: AuthErrorReason,
    cause?: unknown,
  ) {
    super(reason, { cause })
  }
}
