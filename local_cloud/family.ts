import type { IncomingHttpHeaders } from 'node:http'
import type { Cloud } from './cloud'
import type { User } from './world/user'
import type { World } from './world/world'

/** One request as a family sees it. */
export interface Call {
  readonly cloud: Cloud
  readonly method: string
  readonly path: string
  /** The values of the route's `:names`. */
  readonly values: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly headers: IncomingHttpHeaders
  readonly body: unknown
}

/** A request with a valid access token. */
export interface UserCall extends Call {
  readonly user: User
}

export interface Reply {
  readonly status: number
  /** Sent as JSON; bytes are sent as they are. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
}

type Handler<C> = (call: C) => Reply | Promise<Reply>

/**
 * A part of the cloud: what answers a method and path, such as "GET /api/v1/feeder/:id". A file in `families/` exports
 * one as its default and is found there by itself. Where two routes match, the one that says more of the path counts.
 */
export type Family<C = Call> = Readonly<Record<string, Handler<C>>>

export const ok = (body?: unknown): Reply => (body === undefined ? { status: 204 } : { status: 200, body })

/** Thrown by a family: the cloud says no, with one of the codes that the app knows. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
  ) {
    super(`${code} (local cloud)`)
  }
}

/** Opens a family to signed-in users only. */
export function forUsers(family: Family<UserCall>): Family {
  const guarded = (answer: Handler<UserCall>) => (call: Call) => {
    const email = call.cloud.sessions.holderOf(bearerOf(call))
    const user = call.cloud.world.users.get(email)
    if (!user) throw new Refusal(401, 'Unauthorized')
    return answer({ ...call, user })
  }
  return Object.fromEntries(Object.entries(family).map(([route, answer]) => [route, guarded(answer)]))
}

/** What a family remembers of its own: made when first asked for, and anew in each cloud and after each reset. */
export function ownState<T extends object>(make: (cloud: Cloud) => T): (call: Pick<Call, 'cloud'>) => T {
  const states = new WeakMap<World, T>()
  return ({ cloud }) => {
    const state = states.get(cloud.world) ?? make(cloud)
    states.set(cloud.world, state)
    return state
  }
}

export const bearerOf = ({ headers }: Pick<Call, 'headers'>): string =>
  /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? ''
