import type { IncomingHttpHeaders } from 'node:http'
import type { Cloud } from './cloud'
import type { User } from './world/user'
import type { World } from './world/world'

/** A request, as the handler of an endpoint receives it. */
export interface Call {
  readonly cloud: Cloud
  readonly method: string
  readonly path: string
  /** The values of the parameters in the route's path, such as `id` for ":id". */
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
  /** The body of the response. It's sent as JSON, except for a `Buffer`, which is sent unchanged. */
  readonly body?: unknown
  readonly headers?: Readonly<Record<string, string>>
}

type Handler<C> = (call: C) => Reply | Promise<Reply>

/**
 * A family is a group of related endpoints: a handler for each method and path, such as "GET /api/v1/feeder/:id". It's
 * the default export of a file in `families/`, where it's found automatically. If several routes match a request, the
 * most specific one handles it.
 */
export type Family<C = Call> = Readonly<Record<string, Handler<C>>>

export const ok = (body?: unknown): Reply => (body === undefined ? { status: 204 } : { status: 200, body })

/**
 * Thrown by handlers to respond with an HTTP status and an error code that the app knows. Without a code, the response
 * has no body.
 */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code?: string,
  ) {
    super(`${code ?? status} (local cloud)`)
  }
}

/**
 * Makes a group of endpoints refuse requests without a valid access token. The handlers also learn which user has
 * sent the request.
 */
export function forUsers(family: Family<UserCall>): Family {
  const withUser = (answer: Handler<UserCall>) => (call: Call) => {
    const email = call.cloud.sessions.holderOf(bearerOf(call))
    const user = call.cloud.world.users.get(email)
    if (!user) throw new Refusal(401)
    return answer({ ...call, user })
  }
  return Object.fromEntries(Object.entries(family).map(([route, answer]) => [route, withUser(answer)]))
}

const lastChanges = ownState(() => new Map<User, Promise<unknown>>())

/**
 * Makes a group of endpoints handle the requests of each user one after the other. Use it for everything that charges
 * a card: if a connection breaks before the response, browsers send the request again by themselves, while the bank is
 * still busy with the first one. In order, the second request finds out that the plan or bill is already paid. Requests
 * for which `mayCharge` returns false don't wait.
 */
export function oneAfterAnother(
  family: Family<UserCall>,
  mayCharge: (call: UserCall) => boolean = () => true,
): Family<UserCall> {
  const inOrder = (answer: Handler<UserCall>) => (call: UserCall) => {
    if (!mayCharge(call)) return answer(call)
    const changes = lastChanges(call)
    const reply = (changes.get(call.user) ?? Promise.resolve()).then(() => answer(call))
    changes.set(
      call.user,
      reply.catch(() => {}),
    )
    return reply
  }
  return Object.fromEntries(Object.entries(family).map(([route, answer]) => [route, inOrder(answer)]))
}

/**
 * Creates state that endpoints share. Each running local cloud has its own copy, which is created on first use and
 * again after each reset.
 */
export function ownState<T extends object>(make: (cloud: Cloud) => T): (call: Pick<Call, 'cloud'>) => T {
  const states = new WeakMap<World, T>()
  return ({ cloud }) => {
    const state = states.get(cloud.world) ?? make(cloud)
    states.set(cloud.world, state)
    return state
  }
}

/** Returns the access token of a request, or an empty string. */
export const bearerOf = ({ headers }: Pick<Call, 'headers'>): string =>
  /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? ''
