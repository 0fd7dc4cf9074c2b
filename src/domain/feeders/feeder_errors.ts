import type { AppFailure } from '../../kernel/failure'

/** The server's error code. For feeders it's sometimes at the top level of the response body. */
export function getFeederRequestErrorCode({ body, code }: AppFailure): string | undefined {
  const topLevelCode = typeof body === 'object' && body !== null && 'code' in body ? body.code : undefined
  return typeof topLevelCode === 'string' ? topLevelCode : code
}

/**
 * Whether the feeder can't receive requests from the app. Either its settings don't allow them, or it has no signal.
 */
export const isFeederUnreachable = (failure: AppFailure): boolean =>
  getFeederRequestErrorCode(failure) === 'ODStateNotSupported'
