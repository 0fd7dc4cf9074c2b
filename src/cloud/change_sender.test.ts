/*
 * Sends changes through a `CloudProvider` whose `fetch` is replaced by a scripted server, and
 * checks how each one ends, how often it was applied and in which order. A test fills `answers`,
 * starts its changes, advances the fake clock past the retry pauses, and then compares the results
 * with `done` or with the answers left over. Each request takes one answer from the front, so the
 * order of `answers` is the order in which requests reach `fetch`. The provider, `done`, `answers`
 * and `state` are shared by the tests.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { createOptionalSchema } from '../models/json_schemas'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { type ApiCall, defineApiCall } from './api_call'
import { unsubscribeCameraPlan, updateReactivationPeriod } from './api_calls/plan_changes'
import { acceptShare, setAccessRights, unshareMultiple } from './api_calls/sharing'
import { CloudProvider } from './cloud_provider'

/** The changes that the simulated server has applied. */
const done: string[] = []
/**
 * The server's next responses. Undefined means success. With `lost` and `half`, the change is applied, but the
 * response is lost or incomplete. With `dead` and `silent`, the change isn't applied.
 */
let answers: (Response | 'lost' | 'half' | 'dead' | 'silent' | undefined)[] = []
/**
 * The provider flushes its waiting changes whenever this emits something other than "resumed". The
 * initial value therefore flushes nothing.
 */
const state = new BehaviorSubject<AppLifeCycleState>('resumed')
/**
 * The undefined connection selects the default monitor, which is online. Retries then wait for the
 * fixed pauses of 500, 1500 and 4000 ms, not for a reconnection.
 */
const cloud = new CloudProvider([], [], undefined, { state })

beforeEach(() => {
  // Empties the array in place. `answers` isn't reset here: a test that depends on it must assign
  // it before sending.
  done.length = 0
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: URL, { method, body, signal }: RequestInit) => {
    const answer = answers.shift()
    if (answer === 'dead') throw new TypeError('Failed to fetch')
    if (answer === 'silent') {
      // Stays pending until the request's signal aborts, so only a timeout or a sign-out can end
      // it.
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    }
    // A prepared response returns before the change is recorded. Even one with status 200, such as
    // `guestPage`, thus means that nothing was applied.
    if (answer instanceof Response) return answer
    // This must come before the "lost" error below: there, the server has applied the change
    // although the app sees a failure.
    if (method !== 'GET') done.push(String(body))
    if (answer === 'lost') throw new TypeError('Failed to fetch')
    // Returns the applied changes, so that `doneList` can serve both as an outcome check and as
    // the record to load.
    return new Response(answer === 'half' ? '["thi' : JSON.stringify(done))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The `errors` array marks the response as one of our server, with a code that can be compared
 * with `alreadyAppliedCodes`.
 */
const refused = (code: string) => new Response(JSON.stringify({ errors: [{ code }] }), { status: 409 })
const missing = () => new Response(null, { status: 404 })
const gateway = () => new Response('<html>502 Bad Gateway</html>', { status: 502 })
const guestPage = () => new Response('<!doctype html><title>Lodge</title>', { status: 200 })

const doneList = defineApiCall('GET', '/api/done', { responseSchema: z.array(z.string()) })
const add = defineApiCall('POST', '/api/things', {
  body: 'thing',
  responseSchema: createOptionalSchema(z.array(z.string())),
  // The check takes an answer from `answers`, too. After "lost" alone, the list is used up, so the
  // check succeeds and finds one entry.
  ifOutcomeUnknown: async ask => (await ask(doneList)).length > 0,
  alreadyAppliedCodes: ['Exists'],
})
const rename = defineApiCall('PATCH', '/api/things/1', {
  body: 'name',
  ifOutcomeUnknown: 'repeat',
  alreadyAppliedCodes: ['Exists'],
})

// Each row has the change, the first answers, the expected end and how often the server applied
// the change. Once the answers run out, further requests succeed. A change that a check doesn't
// find needs two such checks before it counts as failed.
it.each([
  ['succeeds if the response is lost and a check finds the change', add, ['lost'], 'done', 1],
  ['succeeds if the response is unreadable and a check finds the change', add, ['half'], 'done', 1],
  [
    'has an unknown outcome if the response is unreadable and a check doesn’t find the change',
    add,
    [new Response('{')],
    'unclear',
    0,
  ],
  ['fails if it never arrived and a check doesn’t find it', add, ['dead'], 'unreachable', 0],
  ['fails after a gateway error if a check doesn’t find it', add, [gateway()], 'outage', 0],
  ['fails if a captive portal has answered', add, [guestPage()], 'unreachable', 0],
  [
    'succeeds if the browser sent it twice and the server refused the second request',
    add,
    ['lost', refused('No')],
    'done',
    1,
  ],
  ['has an unknown outcome if the check fails, too', add, ['lost', 'dead', 'dead', 'dead'], 'unclear', 1],
  ['is repeated until the server accepts it, if it is idempotent', rename, ['dead', gateway(), guestPage()], 'done', 1],
  ['fails if the server refuses it', rename, [refused('NotAllowed')], 'refused', 0],
  ['succeeds if a repeated request finds it already applied', rename, ['lost', refused('Exists')], 'done', 1],
  ['has an unknown outcome if all repeated requests fail', rename, ['lost', 'dead', 'dead', 'dead'], 'unclear', 1],
] as const)('a change %s', async (_, change, given, end, times) => {
  // Copies the row, because the fake server removes the answers that it uses.
  answers = [...given]
  const sent = cloud.send<unknown>(change).then(
    () => 'done',
    error => error.kind,
  )
  // Longer than the three pauses, 6 s together, and than the limit of 60 s for retries.
  await vi.advanceTimersByTimeAsync(120_000)
  expect([await sent, done.length]).toEqual([end, times])
})

/**
 * Has no `alreadyAppliedCodes`, so a 404 is a failure for the first attempt. Only a repeated or
 * queued DELETE without a body treats it as success.
 */
const removeIdempotently = defineApiCall('DELETE', '/api/things/1', { ifOutcomeUnknown: 'repeat' })

it.each([
  ['without a body', undefined, true],
  ['with JSON', '{"status":404}', true],
  ['with an error code', '{"errors":[{"code":"ThingNotFound"}]}', true],
  ['with a text, from a gateway', 'no healthy upstream', false],
])('handles a 404 %s', async (_, body, isNotFound) => {
  const share = defineApiCall('POST', '/api/things/1/share', { ifOutcomeUnknown: 'repeat' })
  const remove = defineApiCall('DELETE', '/api/things/1', {
    // Resolves without a request, so `remove` needs only one request, whether its 404 comes from
    // the server or from a gateway.
    ifOutcomeUnknown: async () => true,
    alreadyAppliedCodes: [404],
  })
  const sendAll = async (change: typeof share) => {
    // Four answers are enough for the first attempt and three retries. The number used up tells
    // how many requests were sent.
    answers = Array.from({ length: 4 }, () => new Response(body, { status: 404 }))
    const sent = cloud.send(change).catch(failure => failure)
    await vi.advanceTimersByTimeAsync(120_000)
    return [(await sent)?.isNotFound, 4 - answers.length]
  }
  for (const change of [share, removeIdempotently])
    expect(await sendAll(change)).toEqual([isNotFound, isNotFound ? 1 : 4])
  expect(await sendAll(remove)).toEqual([undefined, 1])
})

it.each([
  ['succeeds', undefined, undefined],
  ['fails if it’s for several things, since only one of them may be missing', ['one', 'two'], true],
])('a repeated deletion that finds nothing %s', async (_, body, isNotFound) => {
  // The first DELETE is applied, but its response is lost. The retry after 500 ms gets the 404.
  answers = ['lost', missing()]
  const sent = cloud.send({ ...removeIdempotently, body }).catch(failure => failure)
  await vi.advanceTimersByTimeAsync(30_000)
  expect((await sent)?.isNotFound).toBe(isNotFound)
})

it('reports no failure if the user deletes a thing again while the first request is being retried', async () => {
  // The first deletion uses "lost" and, in its retry, the first 404. The second one waits for it
  // and gets the other 404, which counts as success because it follows an earlier change of the
  // same thing.
  answers = ['lost', missing(), missing()]
  const sent = [removeIdempotently, removeIdempotently].map(change => cloud.send(change))
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(sent)
  expect(answers).toEqual([])
})

it('doesn’t repeat an upload after minutes without progress', async () => {
  const upload = defineApiCall('POST', '/api/photos', {
    body: new FormData(),
    idleTimeoutMs: 300_000,
    ifOutcomeUnknown: 'repeat',
  })
  answers = ['silent']
  const sent = cloud.send(upload).catch(({ kind }) => kind)
  // Exceeds the idle timeout of 300 s by enough for the retry pauses. A repeated upload would find
  // no answers left, succeed and appear in `done`.
  await vi.advanceTimersByTimeAsync(400_000)
  expect([await sent, done.length]).toEqual(['timedOut', 0])
})

it('tells whether the connection or the server caused an unknown outcome', async () => {
  const ends: unknown[] = []
  for (const given of [
    ['dead', 'dead', 'dead', 'dead'],
    [gateway(), gateway(), gateway(), gateway()],
  ] as const) {
    answers = [...given]
    // A success would add nothing to `ends`, so the comparison below would fail.
    const sent = cloud.send(rename).catch(({ kind, status }) => ends.push([kind, status]))
    await vi.advanceTimersByTimeAsync(120_000)
    await sent
  }
  expect(ends).toEqual([
    ['unclear', undefined],
    ['unclear', 502],
  ])
})

/** Sends two changes. The first request of the older one doesn't arrive. */
async function sendWhileOlderIsRepeated(older: ApiCall<unknown>, newer: ApiCall<unknown>): Promise<void> {
  // The older change can only succeed in its retry after 500 ms. A newer one that doesn't wait for
  // it is applied first.
  answers = ['dead']
  const sent = [cloud.send({ ...older, body: 'old' }), cloud.send({ ...newer, body: 'new' })]
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(sent)
}

it.each([
  ['of the same thing', '/api/v1/plans/1', '/api/v1/plans/1', ['old', 'new']],
  ['of a part of the same thing', '/api/v3/plans/1', '/api/v1/plans/1/pause', ['old', 'new']],
  ['of the whole thing', '/api/v1/plans/1/pause', '/api/v3/plans/1', ['old', 'new']],
  ['of another part of the same thing', '/api/v1/plans/1/card', '/api/v1/plans/1/resume', ['old', 'new']],
  ['of another thing', '/api/v1/plans/1', '/api/v1/plans/12', ['new', 'old']],
  ['of another marker', '/api/v1/marker-management/share/1', '/api/v1/marker-management/share/2', ['new', 'old']],
  ['of a whole list', '/api/v1/photos', '/api/v1/photos/favorites', ['new', 'old']],
  ['of a thing that contains it', '/api/v1/phones/1', '/api/v1/phones/1/messages/2', ['new', 'old']],
])('sends a change after an older one %s, but doesn’t wait for others', async (_, olderPath, newerPath, order) => {
  // Paths are compared without version and trailing action: "/api/v3/plans/1" and
  // "/api/v1/plans/1/pause" both become "/plans/1". "/photos/favorites" stays as it is, since no
  // ID precedes its last part.
  await sendWhileOlderIsRepeated({ ...rename, path: olderPath }, { ...rename, path: newerPath })
  expect(done).toEqual(order.map(body => JSON.stringify(body)))
})

it.each([
  ['the new length of a pause after the pause', unsubscribeCameraPlan('1'), updateReactivationPeriod('1', 3), true],
  ['the end of somebody’s access after their rights', setAccessRights([], new Map()), unshareMultiple([], []), true],
  ['the end of somebody’s access before an older “Accept”', acceptShare('1'), unshareMultiple([], []), false],
])('sends %s', async (_, older, newer, isInOrder) => {
  // Only the bodies are replaced. The calls keep their own path, `about` and `ifOutcomeUnknown`,
  // which decide whether one waits for the other.
  await sendWhileOlderIsRepeated(older, newer)
  expect(done).toEqual(isInOrder ? ['"old"', '"new"'] : ['"new"', '"old"'])
})

it.each([0, 600])('sends the third of three quick changes last, also %i ms later', async pauseMs => {
  // Each of the first two changes fails once. The first one succeeds after 500 ms, the second one after 1000 ms.
  answers = ['dead', undefined, 'dead']
  const sent = ['first', 'second'].map(body => cloud.send({ ...rename, body }))
  // After 600 ms, the first change has ended, but the second one is still waiting for its retry.
  // The end of the first must not remove the second from the queue, or the third would be sent
  // before it.
  await vi.advanceTimersByTimeAsync(pauseMs)
  sent.push(cloud.send({ ...rename, body: 'third' }))
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(sent)
  expect(done).toEqual(['"first"', '"second"', '"third"'])
})

it('sends a newer change again after an older one if it was sent early because the app was paused', async () => {
  answers = ['dead']
  const older = cloud.send({ ...rename, body: 'old' })
  const newer = cloud.send({ ...rename, body: 'new' })
  // Lets the older request fail first, so that it has taken "dead" before the newer one is sent.
  await vi.advanceTimersByTimeAsync(0)
  state.next('paused')
  await vi.advanceTimersByTimeAsync(0)
  expect(done).toEqual(['"new"'])
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all([older, newer])
  expect(done).toEqual(['"new"', '"old"', '"new"'])
  state.next('resumed')
})

it.each([
  ['a deletion that has worked', removeIdempotently, ['dead', undefined, undefined, missing()]],
  ['a change that was refused', rename, ['dead', missing(), undefined, undefined]],
] as const)('if the app was paused, sends %s again after an older change', async (_, newer, given) => {
  // In both rows, the second answer goes to the newer change, sent early, the third to the older
  // one's retry, and the last to the newer one again. The early result is ignored, even a refusal.
  // In the first row, the final 404 means that the deletion is already done.
  answers = [...given]
  const sent = [rename, newer].map(change => cloud.send(change))
  await vi.advanceTimersByTimeAsync(0)
  state.next('paused')
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(sent)
  expect(answers).toEqual([])
  state.next('resumed')
})

it.each([
  ['fails if the record never loads', ['dead', 'dead', 'dead', 'dead'], 'unreachable', 0],
  ['has an unknown outcome if the record was sent once', [undefined, 'lost', 'dead', 'dead', 'dead'], 'unclear', 1],
  ['is repeated as a whole', [undefined, 'lost', gateway()], 'done', 2],
] as const)('a change of a loaded record %s', async (_, given, end, times) => {
  answers = [...given]
  // The inner `send` bypasses the queue. With `cloud.send`, the PATCH would wait for the change
  // that it belongs to. In the last row, it saves 0 and loses the response, then fails to load,
  // then loads one entry and saves 1.
  const sent = cloud.sendTogether(rename.path, async send => {
    const loaded = await send(doneList)
    await send({ ...rename, body: loaded.length })
  })
  const result = sent.then(
    () => 'done',
    error => error.kind,
  )
  await vi.advanceTimersByTimeAsync(120_000)
  expect([await result, done]).toEqual([end, ['0', '1'].slice(0, times)])
})

it('loads a record only after an earlier change of it has ended, even if the app is paused', async () => {
  answers = ['dead']
  const older = cloud.send({ ...rename, body: 'old' })
  const newer = cloud.sendTogether(rename.path, async send => {
    const loaded = await send(doneList)
    await send({ ...rename, body: loaded })
  })
  await vi.advanceTimersByTimeAsync(0)
  // Doesn't release the newer change: loading now would return an empty list, and the saved record
  // would lack "old".
  state.next('paused')
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all([older, newer])
  expect(done).toEqual(['"old"', JSON.stringify(['"old"'])])
  state.next('resumed')
})

it('sends nothing after a sign-out, not even a change that was waiting for an earlier one', async () => {
  const send = vi.fn()
  answers = ['silent']
  const changes = Promise.allSettled([
    cloud.send(rename),
    cloud.send(rename),
    cloud.sendTogether(rename.path, ask => ask(doneList)),
  ])
  // The first request is now pending, and the other two changes are still queued behind it.
  await vi.advanceTimersByTimeAsync(100)
  cloud.endUserSession()
  // Counts only requests whose signal is still active. The queued changes keep the signal from
  // when they were started, although the sign-out creates a new one for the next session.
  vi.stubGlobal('fetch', async (_: URL, { signal }: RequestInit) => {
    signal?.throwIfAborted()
    send()
  })
  await vi.advanceTimersByTimeAsync(120_000)
  expect((await changes).map(({ status }) => status)).toEqual(Array(3).fill('rejected'))
  expect(send).not.toHaveBeenCalled()
})
