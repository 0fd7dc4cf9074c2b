import type { AppFailure } from '../../kernel/failure'

/** Why the cloud said no. Its part for feeders writes the word sometimes at the top of its answer. */
export function refusalOf({ body, code }: AppFailure): string | undefined {
  const top = typeof body === 'object' && body !== null && 'code' in body ? body.code : undefined
  return typeof top === 'string' ? top : code
}

/** The feeder doesn't listen: it is set to take no requests, or has no signal. */
export const takesNoRequests = (failure: AppFailure): boolean => refusalOf(failure) === 'ODStateNotSupported'
