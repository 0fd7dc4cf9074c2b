export type AuthErrorReason =
  'error' | 'invalidData' | 'invalidPassword' | 'accountLocked' | 'accountLockedByAdmin' | 'noToken'

/** Thrown if a sign-in fails or a stored session can't be restored. */
export class AuthError extends Error {
  override readonly name = 'AuthError'

  constructor(
    readonly reason: AuthErrorReason,
    cause?: unknown,
  ) {
    super(reason, { cause })
  }
}
