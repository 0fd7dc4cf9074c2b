import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createPushServiceMessageStream } from './push_messages'

/** How long the push service keeps each connection open. */
let openForMs: number
let connectedAt: number[]

class ShortLivedSocket {
  onopen = () => {}
  onclose: (() => void) | null = () => {}
  constructor() {
    connectedAt.push(Date.now())
    setTimeout(() => this.onopen(), 10)
    setTimeout(() => this.onclose?.(), 10 + openForMs)
  }
  close(): void {}
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', ShortLivedSocket)
  connectedAt = []
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

async function listenForAnHour(): Promise<number> {
  const onMessage = vi.fn()
  const subscription = createPushServiceMessageStream('wss://push.test').subscribe(onMessage)
  await vi.advanceTimersByTimeAsync(3_600_000)
  subscription.unsubscribe()
  return onMessage.mock.calls.length
}

it('connects rarely to a service that closes each connection at once', async () => {
  openForMs = 0
  expect(await listenForAnHour()).toBeLessThan(100)
})

it('reconnects quickly after a connection that has worked', async () => {
  openForMs = 120_000
  await listenForAnHour()
  const pauses = connectedAt.slice(1).map((at, index) => at - (connectedAt[index] ?? 0) - openForMs)
  expect(Math.max(...pauses)).toBeLessThan(2000)
})
