import { filter, firstValueFrom, from, map, merge, Subject } from 'rxjs'
import { AppFailure } from '../kernel/failure'
import { pause } from '../utils/pause'
import type { Connection } from './idle_timeout_fetch'
import type { CheckApplied, Operation, SendOperation } from './operation'

/** Pauses before each retry. They give a gateway time to recover, and the server time to finish the change. */
const pausesMs = [500, 1500, 4000]
const patienceMs = 60_000

/**
 * Sends changes until their outcome is known. If the connection breaks before the response, or the response can't be parsed,
 * the change may have been applied: an idempotent change is sent again, for others a query checks whether it was applied.
 */
export class ChangeSender {
  /** The latest idempotent change on each path. The next one waits for it: a retry of the older one could undo the newer. */
  readonly #latest = new Map<string, Promise<void>>()
  readonly #closing = new Subject<void>()

  constructor(private readonly line: Connection) {}

  send<T>(operation: Operation<T>, ask: SendOperation, signal: AbortSignal): Promise<T> {
    if (operation.ifOutcomeUnknown !== 'repeat') return this.#untilClear(operation, ask, signal)
    const { path } = operation
    const previous = this.#latest.get(path)
    const send = () => this.#untilClear(operation, ask, signal)
    const sent = previous ? this.#after(previous, send) : send()
    const end = () => {
      if (this.#latest.get(path) === ended) this.#latest.delete(path)
    }
    const ended: Promise<void> = sent.then(end, end)
    this.#latest.set(path, ended)
    return sent
  }

  /**
   * Sends changes that wait for a previous one at once. Call this when the app may be closed: otherwise they would be lost.
   */
  flush(): void {
    this.#closing.next()
  }

  /**
   * Sends a change after the previous one. If `flush` made it go first, sends it again afterwards: the server may have
   * applied the previous one last.
   */
  async #after<T>(previous: Promise<void>, send: () => Promise<T>): Promise<T> {
    const isInOrder = await firstValueFrom(
      merge(from(previous).pipe(map(() => true)), this.#closing.pipe(map(() => false))),
    )
    if (isInOrder) return send()
    await send()
    await previous
    return send()
  }

  async #untilClear<T>(operation: Operation<T>, ask: SendOperation, signal: AbortSignal): Promise<T> {
    const hadNetwork = this.line.hasNetwork
    try {
      return await ask(operation)
    } catch (error) {
      const failure = AppFailure.from(error)
      const { ifOutcomeUnknown } = operation
      const isDoubtful = mayBeDone(operation, failure)
      if (!ifOutcomeUnknown || !(isDoubtful || (isUnclear(failure) && hadNetwork))) throw failure
      if (ifOutcomeUnknown === 'repeat' && isStuckUpload(operation, failure)) throw failure
      if (typeof ifOutcomeUnknown === 'function')
        return (await this.#inquire(ifOutcomeUnknown, failure, ask, signal)) as T
      return isDoubtful ? (undefined as T) : this.#repeat(operation, failure, ask, signal)
    }
  }

  async #repeat<T>(operation: Operation<T>, first: AppFailure, ask: SendOperation, signal: AbortSignal): Promise<T> {
    let last = first
    for await (const _ of this.#tries(signal)) {
      try {
        return await ask(operation)
      } catch (error) {
        last = AppFailure.from(error)
        if (mayBeDone(operation, last)) return undefined as T
        if (!isUnclear(last)) throw last
      }
    }
    throw unclear(last)
  }

  /** Resolves if the change was applied. Rejects with the first error if it wasn't. */
  async #inquire(
    wasDone: CheckApplied,
    first: AppFailure,
    ask: SendOperation,
    signal: AbortSignal,
  ): Promise<undefined> {
    let last = first
    let denials = 0
    let isPast = false
    for await (const _ of this.#tries(signal)) {
      try {
        const result = await wasDone(ask)
        if (result === true) return undefined
        isPast = result === 'unclear'
        // If the change isn't visible yet, the server may still be applying it: check once more before reporting a failure.
        if (isPast || first.kind === 'refused' || ++denials > 1) break
      } catch (error) {
        last = AppFailure.from(error)
        if (last.kind === 'cancelled') throw last
      }
    }
    // If the response only couldn't be parsed, its status was a success. Then don't report a failure, even if the checks
    // didn't find the change.
    const isDenied = denials > 1 && first.kind !== 'unreadable'
    throw !isPast && (first.kind === 'refused' || isDenied) ? first : unclear(last)
  }

  async *#tries(signal: AbortSignal): AsyncGenerator<void> {
    const end = AbortSignal.any([signal, AbortSignal.timeout(patienceMs)])
    const ended = new Promise<void>(resolve => end.addEventListener('abort', () => resolve()))
    let hasReconnected = false
    for (const pauseMs of pausesMs) {
      // Wait for the connection only once: if the request fails again after that, the connection isn't the problem.
      if (this.line.online.value || hasReconnected) {
        await pause(pauseMs, end)
      } else {
        await Promise.race([ended, firstValueFrom(this.line.online.pipe(filter(Boolean)), { defaultValue: false })])
        hasReconnected = true
      }
      if (signal.aborted) throw new AppFailure('cancelled', 'Nobody waits for the change any more')
      if (end.aborted) return
      yield
    }
  }
}

/** Whether the change may have been applied. With 401 and 403 it wasn't. */
const isUnclear = ({ kind, status }: AppFailure): boolean =>
  ['unreachable', 'timedOut', 'unreadable'].includes(kind) || (kind === 'outage' && status !== 401 && status !== 403)

/** An upload that timed out after minutes isn't retried: the user decides whether to wait as long again. */
const isStuckUpload = ({ body }: Operation<unknown>, { kind, cause }: AppFailure): boolean =>
  body instanceof FormData && kind === 'timedOut' && cause === 'silence'

const mayBeDone = ({ alreadyAppliedCodes }: Operation<unknown>, { kind, code }: AppFailure): boolean =>
  kind === 'refused' && code !== undefined && alreadyAppliedCodes?.includes(code) === true

/** Keeps the status of an outage, so that the user isn't told to check the connection. */
const unclear = (last: AppFailure): AppFailure =>
  new AppFailure('unclear', `It may have been done or not: ${last.message}`, {
    ...(last.kind === 'outage' && { status: last.status }),
    cause: last,
  })
