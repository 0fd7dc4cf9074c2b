/*
 * Checks when `ServerData` sends a request, shares it, drops it or repeats it, using a fake clock
 * and hand-driven signals for the app's life cycle and the network. A test calls `load` or
 * `watch`, settles the newest request with `respond`, and then compares the number of fetches and
 * the current value. The signals and the `fetchData` mock are shared by all tests, so they are
 * reset before each one. Instances are made with `create`, which registers them for disposal
 * afterwards.
 */
import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { AppFailure } from './failure'
import { ServerData } from './server_data'

const lifeCycle = { state: new BehaviorSubject<AppLifeCycleState>('resumed') }
const online = new BehaviorSubject(true)
const reconnects = new Subject<'afterInterruption' | 'afterOutage'>()
const conditions = { lifeCycle, connectivity: { online, reconnects } }

interface Response {
  readonly resolve: (data: string) => void
  readonly reject: (error: unknown) => void
}
let responses: Response[]
/**
 * Each request stays open until `respond` settles it or its signal is aborted. An abort rejects it
 * with the signal's reason, as the real `fetch` does.
 */
const fetchData = vi.fn(
  (signal: AbortSignal) =>
    new Promise<string>((resolve, reject) => {
      responses.push({ resolve, reject })
      signal.addEventListener('abort', () => reject(signal.reason))
    }),
)
const outage = new AppFailure('outage', 'on purpose', { status: 500 })

/** Answers the latest request. */
async function respond(answer: string | AppFailure): Promise<void> {
  const latest = responses.at(-1)
  if (typeof answer === 'string') latest?.resolve(answer)
  else latest?.reject(answer)
  // Advancing by zero lets pending promise callbacks run without moving the clock, so callers can
  // check the outcome right after awaiting this.
  await vi.advanceTimersByTimeAsync(0)
}

/**
 * Many tests never leave their watch, while the signals above outlive the test, so every instance
 * has to be disposed.
 */
const opened: ServerData<string>[] = []
function create(...args: ConstructorParameters<typeof ServerData<string>>): ServerData<string> {
  const data = new ServerData(...args)
  opened.push(data)
  return data
}

const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

beforeEach(() => {
  vi.useFakeTimers()
  // Pauses are checked to the second, so nothing random may differ between runs.
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  responses = []
  fetchData.mockClear()
  lifeCycle.state.next('resumed')
  online.next(true)
})
afterEach(() => {
  // `splice(0)` also empties the list for the next test. This happens before the real timers
  // return, so that a timer cleared on disposal still belongs to the fake clock.
  for (const data of opened.splice(0)) data.dispose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('requests', () => {
  it('are shared, unless the running one is outdated or takes too long', async () => {
    const data = create(fetchData)
    const results = [data.load(), data.load()]
    expect(fetchData).toHaveBeenCalledTimes(1)
    // The first two calls share request 1. Outdating the data makes the third call start request
    // 2, and after 15 seconds without an answer the fourth starts request 3. Only that one is
    // answered, yet all four promises deliver its data.
    data.outdate()
    results.push(data.load())
    expect(fetchData).toHaveBeenCalledTimes(2)
    await wait(15)
    results.push(data.load())
    expect(fetchData).toHaveBeenCalledTimes(3)
    await respond('newest')
    expect(await Promise.all(results)).toEqual(results.map(() => ({ status: 'ready', data: 'newest' })))
  })

  it('always start anew on a reload, and responses to earlier ones are ignored', async () => {
    // Turns a rejection, such as the one after an abort, into a successful answer. An abandoned
    // request could then deliver 'late', which must not replace 'new'.
    const data = create((signal: AbortSignal) => fetchData(signal).catch(() => 'late'))
    void data.load()
    const reloaded = data.reload()
    await respond('new')
    expect(await reloaded).toEqual({ status: 'ready', data: 'new' })
    expect(data.value).toEqual({ status: 'ready', data: 'new' })
  })

  it('continue if an impatient user asks again before the response', async () => {
    const data = create(fetchData)
    void data.load()
    await respond('old')
    const results = [data.refresh(), data.refresh()]
    expect(fetchData).toHaveBeenCalledTimes(2)
    await respond('new')
    expect(await Promise.all(results)).toEqual(results.map(() => ({ status: 'ready', data: 'new' })))
  })

  it('aren’t reported as failed if a sign-out has canceled them', async () => {
    const onError = vi.fn()
    void create(fetchData, { onError }).load()
    await respond(new AppFailure('cancelled', 'on purpose'))
    expect(onError).not.toHaveBeenCalled()
  })

  it('can’t undo what the user has changed since', async () => {
    const data = create(fetchData, { freshForMs: 60_000 })
    const loaded = data.load()
    // The change is made while the request is still running, so the answer 'old' comes too late to
    // count.
    data.set('changed')
    await respond('old')
    expect(data.value).toEqual({ status: 'ready', data: 'changed' })
    // Whoever needs the server's answer mustn't take the local change for it.
    expect(await loaded).toMatchObject({ status: 'failed', error: { kind: 'cancelled' } })
    // The local change counts as fresh data, so this load sends no request.
    await data.load()
    expect(fetchData).toHaveBeenCalledTimes(1)
  })
})

describe('while a component watches the data', () => {
  it('loads them for each visit unless they are fresh', async () => {
    const data = create(fetchData, { freshForMs: 60_000 })
    const leave = data.watch(conditions)
    await respond('first')
    leave()
    // Data stay fresh for 60 seconds: a visit after 59 sends nothing, one after exactly 60 loads
    // again and shows the old data meanwhile.
    await wait(59)
    data.watch(conditions)()
    expect(fetchData).toHaveBeenCalledTimes(1)
    await wait(1)
    data.watch(conditions)
    expect(fetchData).toHaveBeenCalledTimes(2)
    expect(data.value).toEqual({ status: 'loading', data: 'first' })
    await respond('second')
    lifeCycle.state.next('paused')
    // The second answer has only just arrived, so without this call the data would still be fresh
    // on return.
    data.outdate()
    lifeCycle.state.next('resumed')
    expect(fetchData).toHaveBeenCalledTimes(3)
  })

  it('doesn’t load them again for a component that replaces another one', async () => {
    const data = create(fetchData)
    for (const answer of ['data', outage]) {
      const leave = data.watch(conditions)
      const count = fetchData.mock.calls.length
      await respond(answer)
      leave()
      const leaveSuccessor = data.watch(conditions)
      expect(fetchData).toHaveBeenCalledTimes(count)
      leaveSuccessor()
      // The outage only has an effect if the second round's `watch` opens a new request, so the
      // rounds are set apart in time.
      await wait(3)
    }
  })

  it('reloads older data after a reconnect', async () => {
    const data = create(fetchData)
    data.watch(conditions)
    await respond('data')
    // At 59 seconds, not even the end of an outage reloads the data. At 60, a short interruption
    // is enough.
    await wait(59)
    reconnects.next('afterOutage')
    expect(fetchData).toHaveBeenCalledTimes(1)
    await wait(1)
    reconnects.next('afterInterruption')
    expect(fetchData).toHaveBeenCalledTimes(2)
  })

  it('repeats a failed load after growing pauses, and keeps showing the error', async () => {
    const onError = vi.fn()
    const data = create(fetchData, { onError })
    data.watch(conditions)
    const statuses: string[] = []
    data.changes.subscribe(({ status }) => statuses.push(status))
    await respond(outage)
    // The pause doubles from 5 to 80 seconds and then stays at 120. With the first load, these
    // seven retries and the successful one below, that makes nine requests.
    for (const pause of [5, 10, 20, 40, 80, 120, 120]) {
      const count = fetchData.mock.calls.length
      await wait(pause - 1)
      expect(fetchData).toHaveBeenCalledTimes(count)
      await wait(1)
      expect(fetchData).toHaveBeenCalledTimes(count + 1)
      await respond(outage)
    }
    await wait(120)
    await respond('data')
    // Leaves out the first status and the final success. A retry in between must not switch back
    // to 'loading', or the error would flicker.
    expect(new Set(statuses.slice(1, -1))).toEqual(new Set(['failed']))
    expect(data.value).toEqual({ status: 'ready', data: 'data' })
    expect(onError).toHaveBeenCalledOnce()
    await wait(600)
    expect(fetchData).toHaveBeenCalledTimes(9)
  })

  it('retries only online and in the foreground, and a short interruption doesn’t end the pause', async () => {
    const data = create(fetchData)
    data.watch(conditions)
    await respond(outage)
    online.next(false)
    // One second short of the first pause of 5, so a request here could only come from the
    // reconnect.
    await wait(4)
    online.next(true)
    reconnects.next('afterInterruption')
    expect(fetchData).toHaveBeenCalledTimes(1)
    online.next(false)
    await wait(60)
    expect(fetchData).toHaveBeenCalledTimes(1)
    online.next(true)
    reconnects.next('afterOutage')
    expect(fetchData).toHaveBeenCalledTimes(2)

    await respond(outage)
    lifeCycle.state.next('paused')
    await wait(600)
    expect(fetchData).toHaveBeenCalledTimes(2)
    lifeCycle.state.next('resumed')
    expect(fetchData).toHaveBeenCalledTimes(3)

    // No time passes in this step, so the pause can't have run out: the end of an outage cuts it
    // short.
    await respond(outage)
    online.next(false)
    online.next(true)
    reconnects.next('afterOutage')
    expect(fetchData).toHaveBeenCalledTimes(4)
  })

  it('doesn’t repeat what the server has refused, until the user comes back', async () => {
    const data = create(fetchData)
    const leave = data.watch(conditions)
    await respond(new AppFailure('refused', 'on purpose', { status: 403 }))
    // Neither a reconnect nor ten minutes of waiting repeats a refused request. Only the new
    // `watch` does.
    reconnects.next('afterOutage')
    await wait(600)
    expect(fetchData).toHaveBeenCalledTimes(1)
    leave()
    data.watch(conditions)
    expect(fetchData).toHaveBeenCalledTimes(2)
  })

  it('counts the failures of each visit anew', async () => {
    const data = create(fetchData)
    let leave = data.watch(conditions)
    await respond(outage)
    // After these failures the next pause would be 40 seconds. The later visit must start at 5
    // again.
    for (const pause of [5, 10, 20]) {
      await wait(pause)
      await respond(outage)
    }
    leave()
    await wait(3600)
    leave = data.watch(conditions)
    await respond(outage)
    const count = fetchData.mock.calls.length
    await wait(5)
    expect(fetchData).toHaveBeenCalledTimes(count + 1)
    leave()
  })
})

it('continues a request when its page is covered, unless the data belong to that page', async () => {
  const shared = create(fetchData)
  // Starts watching and leaves at once, so the answer arrives when nobody is watching.
  shared.watch(conditions)()
  await respond('shared')
  expect(shared.value).toEqual({ status: 'ready', data: 'shared' })

  const own = create(fetchData, { endsWhenHidden: true })
  own.watch(conditions)()
  await respond('own')
  // The answer was dropped with the visit, so the next `watch` has to request the data again.
  expect(own.value.data).toBeUndefined()
  own.watch(conditions)
  await respond('own')
  expect(own.value).toEqual({ status: 'ready', data: 'own' })
})

it('never changes a price by itself, not even after a correction of the clock', async () => {
  const data = create(fetchData, { freshForMs: Number.POSITIVE_INFINITY })
  const leave = data.watch(conditions)
  await respond('$7')
  leave()
  // Sets the clock back an hour, so the data seem to come from the future. Their negative age must
  // not make them count as outdated.
  vi.setSystemTime(Date.now() - 3_600_000)
  data.watch(conditions)
  reconnects.next('afterOutage')
  expect(fetchData).toHaveBeenCalledTimes(1)
})
