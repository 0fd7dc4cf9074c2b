import type * as z from 'zod/mini'

/** A service of somebody else: it never gets to see the user's token. */
export interface OutsideHost {
  readonly baseUrl: () => string
}

/** The user's own cloud, the region lookup that answers sign-in for everyone, or another service. */
export type CloudHost = 'main' | 'lookup' | OutsideHost
export type QueryValue = string | number | boolean | undefined | readonly string[]
type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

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
  readonly timeoutMs?: number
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

export function operation<T = void>(method: Method, path: string, details: Details<T> = {}): Operation<T> {
  return { method, path, ...details }
}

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
