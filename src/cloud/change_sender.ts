import { filter, firstValueFrom, from, map, merge, Subject } from 'rxjs'
import { AppFailure } from '../kernel/failure'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import type { ApiCall, ApiCallOutcomeCheck, ApiCallSender } from './api_call'
import type { ServerConnectionMonitor } from './idle_timeout_fetch'

/** The pause before each retry. It gives a gateway time to recover, and the server time to finish the change. */
const pausesMs = [500, 1500, 4000]
const retryLimitMs = 60_000

/**
 * Sends changes until their outcome is known. If the connection breaks before the response, or the response can't be
 * parsed, the change may have been applied. An idempotent change is then sent again. For other changes, another request
 * checks whether the change was applied.
 */
export class ReliableApiCallSender {
  /**
   * The latest idempotent change of each thing, by `keyOfThing`. The next one waits until this one has ended. Otherwise,
   * a retry of the older change could overwrite the newer one.
   */
  readonly #latest = new Map<string, Promise<unknown>>()
  readonly #closing = new Subject<void>()

  constructor(private readonly connection: ServerConnectionMonitor) {}

  send<T>(apiCall: ApiCall<T>, ask: ApiCallSender, signal: AbortSignal): Promise<T> {
    const { ifOutcomeUnknown } = apiCall
    if (ifOutcomeUnknown !== 'repeat')
      return ifOutcomeUnknown ? this.#sendOnce(apiCall, ifOutcomeUnknown, ask, signal) : ask(apiCall)
    const send = () => ask(apiCall)
    return this.#enqueue(apiCall.about ?? apiCall.path, previous =>
      previous
        ? this.#after(previous, () => this.#repeat(asRepeated(apiCall), send, signal))
        : this.#repeat(apiCall, send, signal),
    )
  }

  /**
   * Sends several requests as one idempotent change of the thing that `path` identifies. After a lost response, calls
   * `sendAll` again.
   */
  async sendTogether<T>(
    path: string,
    sendAll: (send: ApiCallSender) => Promise<T>,
    ask: ApiCallSender,
    signal: AbortSignal,
  ): Promise<T> {
    let mayBeApplied = false
    const send: ApiCallSender = apiCall => {
      mayBeApplied ||= apiCall.method !== 'GET'
      return ask(apiCall)
    }
    try {
      return await this.#enqueue(path, async previous => {
        // Wait even if the app may be closed: `sendAll` could load the record without a previous change, and undo it.
        await previous
        // This `PATCH` is never sent: it only describes the change.
        return this.#repeat({ method: 'PATCH', path }, () => sendAll(send), signal)
      })
    } catch (error) {
      // If the app could only load data, it's clear that nothing has changed.
      const { kind, cause } = AppFailure.from(error)
      throw kind === 'unclear' && !mayBeApplied ? cause : error
    }
  }

  /**
   * Immediately sends the changes that are waiting for a previous one, except those of `sendTogether`. Call this when the
   * app may be closed, since the waiting changes would be lost then.
   */
  flush(): void {
    this.#closing.next()
  }

  /** Calls `start` with the previous change of the same thing, if it hasn't ended. The next change waits for this one. */
  #enqueue<T>(path: string, start: (previous: Promise<unknown> | undefined) => Promise<T>): Promise<T> {
    const key = keyOfThing(path)
    const sent = start(this.#latest.get(key))
    const ended = Promise.allSettled([sent]).then(() => {
      if (this.#latest.get(key) === ended) this.#latest.delete(key)
    })
    this.#latest.set(key, ended)
    return sent
  }

  /**
   * Sends a change once the previous ones have ended. If `flush` is called before that, sends the change immediately.
   * The server may then apply the changes in the wrong order, so this change is sent again after the previous ones. Only
   * the last response counts: the first one may be a refusal because a previous change is still missing.
   */
  async #after<T>(previous: Promise<unknown>, send: () => Promise<T>): Promise<T> {
    const isInOrder = await firstValueFrom(
      merge(from(previous).pipe(map(() => true)), this.#closing.pipe(map(() => false))),
    )
    if (isInOrder) return send()
    await send().catch(() => {})
    await previous
    return send()
  }

  /** Sends a change that isn't idempotent. If the outcome is unknown, finds it out with `wasDone`. */
  async #sendOnce<T>(
    apiCall: ApiCall<T>,
    wasDone: ApiCallOutcomeCheck,
    ask: ApiCallSender,
    signal: AbortSignal,
  ): Promise<T> {
    const hadNetwork = this.connection.hasNetwork
    try {
      return await ask(apiCall)
    } catch (error) {
      const failure = AppFailure.from(error)
      if (!isProbablyApplied(apiCall, failure) && !(hadNetwork && isUnclear(failure))) throw failure
      return (await this.#checkOutcome(wasDone, failure, ask, signal)) as T
    }
  }

  /**
   * Calls `send`, which sends an idempotent change, until the outcome is known. `apiCall` only describes the change: some
   * errors mean that it was already applied.
   */
  async #repeat<T>(apiCall: ApiCall<T>, send: () => Promise<T>, signal: AbortSignal): Promise<T> {
    const hadNetwork = this.connection.hasNetwork
    let last: AppFailure
    try {
      return await send()
    } catch (error) {
      last = AppFailure.from(error)
      if (isProbablyApplied(apiCall, last)) return undefined as T
      if (!(hadNetwork && isUnclear(last)) || isStuckUpload(apiCall, last)) throw last
    }
    for await (const _ of this.#tries(signal)) {
      try {
        return await send()
      } catch (error) {
        last = AppFailure.from(error)
        if (isProbablyApplied(asRepeated(apiCall), last)) return undefined as T
        if (!isUnclear(last)) throw last
      }
    }
    throw unclear(last)
  }

  /**
   * Checks whether a change was applied. Resolves if it was. Otherwise rejects with `first`, the error of the
   * original request, or with an `unclear` error if the outcome stays unknown.
   */
  async #checkOutcome(
    wasDone: ApiCallOutcomeCheck,
    first: AppFailure,
    ask: ApiCallSender,
    signal: AbortSignal,
  ): Promise<undefined> {
    const { isRefused } = first
    let last = first
    let denials = 0
    let isUndeterminable = false
    for await (const _ of this.#tries(signal)) {
      try {
        const result = await wasDone(ask)
        if (result === true) return undefined
        isUndeterminable = result === 'unclear'
        // If the change isn't visible yet, the server may still be applying it: check once more before reporting a
        // failure.
        if (isUndeterminable || isRefused || ++denials > 1) break
      } catch (error) {
        last = AppFailure.from(error)
        if (last.kind === 'cancelled') throw last
      }
    }
    // With the error `unreadable`, the server has reported a success, but its response couldn't be parsed. So the
    // outcome is unclear, even if `wasDone` says that the change wasn't applied.
    const isDenied = denials > 1 && first.kind !== 'unreadable'
    throw !isUndeterminable && (isRefused || isDenied) ? first : unclear(last)
  }

  async *#tries(signal: AbortSignal): AsyncGenerator<void> {
    const end = AbortSignal.any([signal, AbortSignal.timeout(retryLimitMs)])
    const ended = new Promise<void>(resolve => end.addEventListener('abort', () => resolve()))
    let hasReconnected = false
    for (const pauseMs of pausesMs) {
      // Wait for the connection only once: if the request fails again after that, the connection isn't the problem.
      if (this.connection.online.value || hasReconnected) {
        await waitMilliseconds(pauseMs, end)
      } else {
        await Promise.race([
          ended,
          firstValueFrom(this.connection.online.pipe(filter(Boolean)), { defaultValue: false }),
        ])
        hasReconnected = true
      }
      if (signal.aborted) throw new AppFailure('cancelled', 'Nobody waits for the change any more')
      if (end.aborted) return
      yield
    }
  }
}

/**
 * Returns the same key for all changes of one thing: its path without the API's version, without a service such as
 * "/user-management", and without an action after the ID, as in "/timeslot/7/enable". IDs contain digits.
 */
const keyOfThing = (path: string): string =>
  path.replace(/^\/api\/v\d+(\/[a-z]+-management)?/, '').replace(/(\/[^/]*\d[^/]*)\/[^/\d]+$/, '$1')

/**
 * Returns the change for another attempt, and after other changes of the same thing. If a DELETE then finds nothing, an
 * earlier one has succeeded. But a DELETE with a body is for several things, and the server may refuse all of them
 * because one is missing.
 */
const asRepeated = <T>(apiCall: ApiCall<T>): ApiCall<T> =>
  apiCall.method === 'DELETE' && !apiCall.body
    ? { ...apiCall, alreadyAppliedCodes: [...(apiCall.alreadyAppliedCodes ?? []), 404] }
    : apiCall

/**
 * Whether the change may have been applied in spite of the error. With status 401 or 403, it wasn't. It also wasn't if
 * the server doesn't find what to change.
 */
const isUnclear = ({ kind, status, isNotFound }: AppFailure): boolean =>
  ['unreachable', 'timedOut', 'unreadable'].includes(kind) ||
  (kind === 'outage' && status !== 401 && status !== 403 && !isNotFound)

/** Whether an upload has timed out. The app doesn't retry it: the user decides whether to wait as long again. */
const isStuckUpload = ({ body }: ApiCall<unknown>, { kind, cause }: AppFailure): boolean =>
  body instanceof FormData && kind === 'timedOut' && cause === 'silence'

const isProbablyApplied = ({ alreadyAppliedCodes = [] }: ApiCall<unknown>, failure: AppFailure): boolean =>
  alreadyAppliedCodes.some(code =>
    code === 404 ? failure.isNotFound : failure.kind === 'refused' && failure.code === code,
  )

/**
 * Creates the error for a change whose outcome is unknown. If the server or a gateway had reported an error, keeps its
 * status, so that the user isn't told to check the connection.
 */
const unclear = (last: AppFailure): AppFailure =>
  new AppFailure('unclear', `It may have been done or not: ${last.message}`, {
    ...(last.kind === 'outage' && { status: last.status }),
    cause: last,
  })
