import { filter, firstValueFrom, from, map, merge, Subject } from 'rxjs'
import { AppFailure } from '../kernel/failure'
import { pause } from '../utils/pause'
import type { Ask, Inquiry, Operation } from './operation'
import type { Line } from './patient_fetch'

/** Before each further try. Meanwhile a gateway may get its breath back, or the cloud finish what it is at. */
const pausesMs = [500, 1500, 4000]
const patienceMs = 60_000

/**
 * Brings changes to a clear end. The work may have been done when a line breaks before the answer, or when the answer
 * can't be read: so before anything is said of it or sent again, the cloud is asked how things stand. What is the same
 * when it's done twice is sent again.
 */
export class ChangeRoad {
  /** The latest change on each path that may be sent again. Those behind it wait, or an old one would undo a new one. */
  readonly #latest = new Map<string, Promise<void>>()
  readonly #closing = new Subject<void>()

  constructor(private readonly line: Line) {}

  send<T>(operation: Operation<T>, ask: Ask, signal: AbortSignal): Promise<T> {
    if (operation.ifUnclear !== 'repeat') return this.#untilClear(operation, ask, signal)
    const { path } = operation
    const former = this.#latest.get(path)
    const send = () => this.#untilClear(operation, ask, signal)
    const sent = former ? this.#after(former, send) : send()
    const end = () => {
      if (this.#latest.get(path) === ended) this.#latest.delete(path)
    }
    const ended: Promise<void> = sent.then(end, end)
    this.#latest.set(path, ended)
    return sent
  }

  /** The app is being closed: what waits for its turn goes now or never. */
  hurry(): void {
    this.#closing.next()
  }

  /** What had to go out of its turn goes once more in its turn: the older change may have arrived after it. */
  async #after<T>(former: Promise<void>, send: () => Promise<T>): Promise<T> {
    const isInTurn = await firstValueFrom(
      merge(from(former).pipe(map(() => true)), this.#closing.pipe(map(() => false))),
    )
    if (isInTurn) return send()
    await send()
    await former
    return send()
  }

  async #untilClear<T>(operation: Operation<T>, ask: Ask, signal: AbortSignal): Promise<T> {
    const couldLeave = this.line.hasNetwork
    try {
      return await ask(operation)
    } catch (error) {
      const failure = AppFailure.from(error)
      const { ifUnclear } = operation
      const isDoubtful = mayBeDone(operation, failure)
      if (!ifUnclear || !(isDoubtful || (isUnclear(failure) && couldLeave))) throw failure
      if (ifUnclear === 'repeat' && isStuckUpload(operation, failure)) throw failure
      if (typeof ifUnclear === 'function') return (await this.#inquire(ifUnclear, failure, ask, signal)) as T
      return isDoubtful ? (undefined as T) : this.#repeat(operation, failure, ask, signal)
    }
  }

  async #repeat<T>(operation: Operation<T>, first: AppFailure, ask: Ask, signal: AbortSignal): Promise<T> {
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

  /** Ends when it was done, and fails with what was heard first when it wasn't. */
  async #inquire(wasDone: Inquiry, first: AppFailure, ask: Ask, signal: AbortSignal): Promise<undefined> {
    let last = first
    let denials = 0
    let isPast = false
    for await (const _ of this.#tries(signal)) {
      try {
        const answer = await wasDone(ask)
        if (answer === true) return undefined
        isPast = answer === 'unclear'
        // After a first no it may still be on its way.
        if (isPast || first.kind === 'refused' || ++denials > 1) break
      } catch (error) {
        last = AppFailure.from(error)
        if (last.kind === 'cancelled') throw last
      }
    }
    // The cloud has said that it was done, if in words that nobody can read: its list isn't enough for a no.
    const isDenied = denials > 1 && first.kind !== 'unreadable'
    throw !isPast && (first.kind === 'refused' || isDenied) ? first : unclear(last)
  }

  async *#tries(signal: AbortSignal): AsyncGenerator<void> {
    const end = AbortSignal.any([signal, AbortSignal.timeout(patienceMs)])
    const ended = new Promise<void>(resolve => end.addEventListener('abort', () => resolve()))
    let hasComeBack = false
    for (const pauseMs of pausesMs) {
      // What breaks off again on a line that is back isn't helped by waiting for the line.
      if (this.line.online.value || hasComeBack) {
        await pause(pauseMs, end)
      } else {
        await Promise.race([ended, firstValueFrom(this.line.online.pipe(filter(Boolean)), { defaultValue: false })])
        hasComeBack = true
      }
      if (signal.aborted) throw new AppFailure('cancelled', 'Nobody waits for the change any more')
      if (end.aborted) return
      yield
    }
  }
}

/** Nobody knows whether it was done. Who isn't let in has done nothing. */
const isUnclear = ({ kind, status }: AppFailure): boolean =>
  ['unreachable', 'timedOut', 'unreadable'].includes(kind) || (kind === 'outage' && status !== 401 && status !== 403)

/** Minutes were waited for it already: whether they begin anew is for the user to say. */
const isStuckUpload = ({ body }: Operation<unknown>, { kind, cause }: AppFailure): boolean =>
  body instanceof FormData && kind === 'timedOut' && cause === 'silence'

const mayBeDone = ({ doneAlready }: Operation<unknown>, { kind, code }: AppFailure): boolean =>
  kind === 'refused' && code !== undefined && doneAlready?.includes(code) === true

/** Keeps the status of an outage: then it wasn't the line, and the user hears so. */
const unclear = (last: AppFailure): AppFailure =>
  new AppFailure('unclear', `It may have been done or not: ${last.message}`, {
    ...(last.kind === 'outage' && { status: last.status }),
    cause: last,
  })
