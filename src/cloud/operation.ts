import type * as z from 'zod/mini'

/** A service of somebody else: it never gets to see the user's token. */
export interface OutsideHost {
  readonly baseUrl: () => string
}

/** The user's own cloud, the region lookup that answers sign-in for everyone, or another service. */
type CloudHost = 'main' | 'lookup' | OutsideHost
export type QueryValue = string | number | boolean | undefined | readonly string[]
type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** Asks the cloud one thing, until it has answered. */
export type Ask = <Q>(question: Operation<Q>) => Promise<Q>

/** Tells by other questions whether a change was done whose own answer got lost, or that nothing shows it any more. */
export type Inquiry = (ask: Ask) => Promise<boolean | 'unclear'>

interface Details<T> {
  /** Lists are sent as one pair for each member; undefined ones are left out. */
  readonly query?: Readonly<Record<string, QueryValue>>
  /** Sent as JSON, unless it is a form. */
  readonly body?: unknown
  /** Reads the answer; without it the answer's body doesn't matter. */
  readonly answer?: z.ZodMiniType<T>
  readonly host?: CloudHost
  /** Besides those that every request has, or in their place. */
  readonly headers?: Readonly<Record<string, string>>
  /** How long the answer may be silent, where that is longer or shorter than usual. */
  readonly timeoutMs?: number
  /** A POST that only asks. A GET always does. */
  readonly isQuestion?: boolean
  /**
   * What follows when a change ends without a clear word of the cloud: no answer, a cut line, or a gateway that speaks in
   * the cloud's place. `repeat` is for changes that are the same when they are done twice: they are sent again. For others
   * a question tells whether it was done.
   */
  readonly ifUnclear?: 'repeat' | Inquiry
  /**
   * Refusals that may mean that it's done already: browsers send a request again by themselves when a line breaks, and
   * the app sees the second answer.
   */
  readonly doneAlready?: readonly string[]
  /** Goes on when the app is closed before the answer. For short bodies: browsers take 64 kB of them at a time. */
  readonly outlivesPage?: boolean
  /** Goes in place of the client's own. */
  readonly accessToken?: string | undefined
}

/** One call to the cloud as a plain value: what to send, where to, and how to read the answer. */
export interface Operation<T> extends Details<T> {
  readonly method: Method
  readonly path: string
}

/** Of a change that turns out to have been done, the answer is lost for good: nobody may count on one. */
type WithoutLostAnswer<T> = undefined extends T
  ? unknown
  : { readonly ifUnclear?: 'repeat'; readonly doneAlready?: never }

export function operation<T = void>(
  method: Method,
  path: string,
  details: Details<T> & WithoutLostAnswer<T> = {} as Details<T> & WithoutLostAnswer<T>,
): Operation<T> {
  return { method, path, ...details }
}

/**
 * For requests that charge the user's card. A bank may take longer to respond than the server usually does. They are never
 * retried, since the first one may still be at the bank: `resultOfCharge` finds out how it has ended.
 */
export const charging = { timeoutMs: 90_000 } as const

/**
 * Writes a path with values in it. They come from QR codes, links and typed text too, so each is encoded: whatever it
 * holds, it stays one segment and can't lead to another endpoint.
 */
export function path(literals: TemplateStringsArray, ...values: readonly (string | number)[]): string {
  return literals.reduce((text, literal, at) => {
    const value = String(values[at - 1])
    // Browsers resolve these away, also when they are encoded.
    if (value === '' || value === '.' || value === '..') throw new RangeError(`"${value}" can't stand in a path`)
    return text + encodeURIComponent(value) + literal
  })
}
