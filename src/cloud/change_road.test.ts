import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { optional } from '../models/json'
import type { LifeCycleState } from '../platform/life_cycle'
import { CloudProvider } from './cloud_provider'
import { operation } from './operation'

/**
 * The changes that the server has made, and its next responses: `lost` and `half` still make the change, undefined is a
 * success.
 */
const done: string[] = []
let answers: (Response | 'lost' | 'half' | 'dead' | 'silent' | undefined)[] = []
const state = new BehaviorSubject<LifeCycleState>('resumed')
const cloud = new CloudProvider([], [], undefined, { state })

beforeEach(() => {
  done.length = 0
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (_: URL, { method, body, signal }: RequestInit) => {
    const answer = answers.shift()
    if (answer === 'dead') throw new TypeError('Failed to fetch')
    if (answer === 'silent') {
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    }
    if (answer instanceof Response) return answer
    if (method !== 'GET') done.push(String(body))
    if (answer === 'lost') throw new TypeError('Failed to fetch')
    return new Response(answer === 'half' ? '["thi' : JSON.stringify(done))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const refused = (code: string) => new Response(JSON.stringify({ errors: [{ code }] }), { status: 409 })
const gateway = () => new Response('<html>502 Bad Gateway</html>', { status: 502 })
const guestPage = () => new Response('<!doctype html><title>Lodge</title>', { status: 200 })

const doneList = operation('GET', '/api/done', { answer: z.array(z.string()) })
const add = operation('POST', '/api/things', {
  body: 'thing',
  answer: optional(z.array(z.string())),
  ifUnclear: async ask => (await ask(doneList)).length > 0,
  doneAlready: ['Exists'],
})
const rename = operation('PATCH', '/api/things/1', { body: 'name', ifUnclear: 'repeat', doneAlready: ['Exists'] })

it.each([
  ['whose answer was lost is found to be done', add, ['lost'], 'done', 1],
  ['whose answer can’t be read is found to be done', add, ['half'], 'done', 1],
  ['that was taken in unreadable words, and isn’t listed, is unclear', add, [new Response('{')], 'unclear', 0],
  ['that never arrived is found not to be', add, ['dead'], 'unreachable', 0],
  ['behind a gateway that has died is asked after', add, [gateway()], 'outage', 0],
  ['that a guest network has swallowed wasn’t done', add, [guestPage()], 'unreachable', 0],
  ['that the browser has sent twice, and the cloud refused the second time', add, ['lost', refused('No')], 'done', 1],
  ['that nobody can be asked about is unclear', add, ['lost', 'dead', 'dead', 'dead'], 'unclear', 1],
  ['that may be done twice is sent until the cloud takes it', rename, ['dead', gateway(), guestPage()], 'done', 1],
  ['that is refused is refused', rename, [refused('NotAllowed')], 'refused', 0],
  ['that was done already is done', rename, ['lost', refused('Exists')], 'done', 1],
  ['that is never answered may have been done', rename, ['lost', 'dead', 'dead', 'dead'], 'unclear', 1],
] as const)('a change %s', async (_, change, given, end, times) => {
  answers = [...given]
  const sent = cloud.send<unknown>(change).then(
    () => 'done',
    error => error.kind,
  )
  await vi.advanceTimersByTimeAsync(120_000)
  expect([await sent, done.length]).toEqual([end, times])
})

it('doesn’t begin an upload anew that was silent for minutes', async () => {
  const upload = operation('POST', '/api/photos', { body: new FormData(), timeoutMs: 300_000, ifUnclear: 'repeat' })
  answers = ['silent']
  const sent = cloud.send(upload).catch(({ kind }) => kind)
  await vi.advanceTimersByTimeAsync(400_000)
  expect([await sent, done.length]).toEqual(['timedOut', 0])
})

it('knows of an unclear end whether it was the line or the cloud', async () => {
  const ends: unknown[] = []
  for (const given of [
    ['dead', 'dead', 'dead', 'dead'],
    [gateway(), gateway(), gateway(), gateway()],
  ] as const) {
    answers = [...given]
    const sent = cloud.send(rename).catch(({ kind, status }) => ends.push([kind, status]))
    await vi.advanceTimersByTimeAsync(120_000)
    await sent
  }
  expect(ends).toEqual([
    ['unclear', undefined],
    ['unclear', 502],
  ])
})

it('never lets an older change undo a newer one', async () => {
  answers = ['dead', 'dead']
  const older = cloud.send({ ...rename, body: 'old' })
  const newer = cloud.send({ ...rename, body: 'new' })
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all([older, newer])
  expect(done).toEqual(['"old"', '"new"'])
})

it.each([0, 600])('sends the third of three quick changes last, also %i ms later', async pauseMs => {
  // The first change succeeds after 500 ms, the second after 1000 ms.
  answers = ['dead', undefined, 'dead']
  const sent = ['first', 'second'].map(body => cloud.send({ ...rename, body }))
  await vi.advanceTimersByTimeAsync(pauseMs)
  sent.push(cloud.send({ ...rename, body: 'third' }))
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all(sent)
  expect(done).toEqual(['"first"', '"second"', '"third"'])
})

it('nor when the app is put away meanwhile, and the newer one can’t wait for its turn', async () => {
  answers = ['dead']
  const older = cloud.send({ ...rename, body: 'old' })
  const newer = cloud.send({ ...rename, body: 'new' })
  await vi.advanceTimersByTimeAsync(0)
  state.next('paused')
  await vi.advanceTimersByTimeAsync(0)
  expect(done).toEqual(['"new"'])
  await vi.advanceTimersByTimeAsync(30_000)
  await Promise.all([older, newer])
  expect(done).toEqual(['"new"', '"old"', '"new"'])
  state.next('resumed')
})
