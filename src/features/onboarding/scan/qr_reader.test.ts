import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { QrReader } from './qr_reader'

class FakeWorker extends EventTarget {
  static readonly opened: FakeWorker[] = []
  postMessage = vi.fn()
  terminate = vi.fn()

  constructor() {
    super()
    FakeWorker.opened.push(this)
  }

  say(data: object): void {
    this.dispatchEvent(new MessageEvent('message', { data }))
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', FakeWorker)
  vi.stubGlobal('window', { VideoFrame: true })
  vi.stubGlobal('VideoFrame', class {})
  vi.stubGlobal('ImageData', class {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('loads the worker again after a failure, then reads codes', async () => {
  const video = { videoWidth: 1280 } as HTMLVideoElement
  const reader = new QrReader()
  const failedRead = reader.read(video)
  FakeWorker.opened[0]?.dispatchEvent(new Event('error'))
  expect(await failedRead).toEqual([])
  expect([reader.state.value, await reader.read(video)]).toEqual(['failed', []])

  await vi.advanceTimersByTimeAsync(3000)
  FakeWorker.opened[1]?.say({ isReady: true })
  const answer = reader.read(video)
  FakeWorker.opened[1]?.say({ texts: ['860000000000101'] })
  expect([reader.state.value, await answer]).toEqual(['ready', ['860000000000101']])
  reader.dispose()
})

it('starts the worker again if the phone has ended it', async () => {
  const video = { videoWidth: 1280 } as HTMLVideoElement
  const reader = new QrReader()
  FakeWorker.opened.at(-1)?.say({ isReady: true })
  const unansweredRead = reader.read(video)
  const count = FakeWorker.opened.length
  await vi.advanceTimersByTimeAsync(3000)
  expect([await unansweredRead, reader.state.value]).toEqual([[], 'loading'])
  expect(FakeWorker.opened).toHaveLength(count + 1)
  reader.dispose()
})
