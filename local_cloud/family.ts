import type { IncomingHttpHeaders } from 'node:http'

/** One request as a family sees it. */
export interface Call {
  readonly method: string
  readonly path: string
  /** The values of the route's `:names`. */
  readonly values: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  readonly body: unknown
}

export interface Reply {
  readonly status: number
  /** Sent as JSON; bytes are sent as they are. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
}

type Handler = (call: Call) => Reply | Promise<Reply>

/** A part of the cloud: what answers a method and path, such as "GET /api/v1/feeder/:id". First match counts. */
export type Family = Readonly<Record<string, Handler>>

export const ok = (body?: unknown): Reply => (body === undefined ? { status: 204 } : { status: 200, body })

export const refuse = (status: number, code: string): Reply => ({
  status,
  body: { errors: [{ code, message: `${code} (local cloud)` }] },
})
