import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../../kernel/failure'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import type { AppLifeCycle } from '../../../platform/life_cycle'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import type { QrReader } from './qr_reader'
import { DeviceCodeScanBloc } from './scan_bloc'

const label = 'https://app.brackenly.example/onboarding?model=608&imei=860000000000101'

beforeEach(() => {
  vi.useFakeTimers()
  const stream = { getTracks: () => [], getVideoTracks: () => [] }
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => stream } })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('ignores codes while it’s paused, and continues afterwards', async () => {
  const found = vi.fn(async () => {})
  const reader = { read: async () => [label], dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const check = async () => ({}) as ActivationModel
  const bloc = new DeviceCodeScanBloc(reader, { check }, lifeCycle, found, () => {})
  const resume = bloc.pauseScanning()
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  await vi.advanceTimersByTimeAsync(1000)
  expect([bloc.state.value.camera, found.mock.calls.length]).toEqual(['running', 0])
  resume()
  await vi.advanceTimersByTimeAsync(100)
  expect(found).toHaveBeenCalled()
  stop()
  bloc.dispose()
})

it('keeps showing the same problem while a code is checked repeatedly without a response', async () => {
  const reader = { read: async () => [label], dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const check = vi.fn(() => new Promise<never>((_, reject) => setTimeout(reject, 500, new AppFailure('timedOut', ''))))
  const bloc = new DeviceCodeScanBloc(
    reader,
    { check },
    lifeCycle,
    async () => {},
    () => {},
  )
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  await vi.advanceTimersByTimeAsync(1000)
  const problems = new Set<unknown>()
  const watching = bloc.state.subscribe(({ problem }) => problems.add(problem))
  await vi.advanceTimersByTimeAsync(10_000)
  expect([[...problems], check.mock.calls.length > 2]).toEqual([['noAnswer'], true])
  watching.unsubscribe()
  stop()
  bloc.dispose()
})

it('finds the device’s code beside others, and keeps explaining the one that was rejected', async () => {
  const [link, simCard, otherRegion] = ['https://menu.example/table/12', '89014103211118510720', '860000000000109']
  let texts: readonly string[] = []
  // Reads only one of the codes in every other frame.
  let frame = 0
  const reader = { read: async () => texts.slice(frame++ % 2), dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const found = vi.fn(async () => {})
  const check = vi.fn(async (imei: string) => {
    if (imei === '860000000000101') return {} as ActivationModel
    const code = imei === otherRegion ? 'DeviceBelongsToEURegion' : 'InvalidValue'
    throw new AppFailure('refused', '', { status: 400, code })
  })
  const bloc = new DeviceCodeScanBloc(reader, { check }, lifeCycle, found, () => {})
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  const problems = new Set<unknown>()
  const show = async (...visible: readonly string[]) => {
    texts = visible
    await vi.advanceTimersByTimeAsync(2000)
    problems.clear()
    const watching = bloc.state.subscribe(({ problem }) => problems.add(problem))
    await vi.advanceTimersByTimeAsync(2000)
    watching.unsubscribe()
    return [...problems]
  }
  expect(await show(otherRegion, link)).toEqual(['deviceBelongsToEURegion'])
  expect(await show(link, link)).toEqual(['notADevice'])
  expect(await show(otherRegion, link)).toEqual(['deviceBelongsToEURegion'])
  expect(check).toHaveBeenCalledOnce()
  await show(link, simCard, label)
  expect(found).toHaveBeenCalled()
  stop()
  bloc.dispose()
})

it('doesn’t open the next page if the user has left while the code was checked', async () => {
  const found = vi.fn(async () => {})
  const reader = { read: async () => [label], dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const check = vi.fn(() => new Promise<ActivationModel>(resolve => setTimeout(resolve, 5000, {})))
  const bloc = new DeviceCodeScanBloc(reader, { check }, lifeCycle, found, () => {})
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  await vi.advanceTimersByTimeAsync(1000)
  expect(check).toHaveBeenCalled()
  stop()
  await vi.advanceTimersByTimeAsync(5000)
  expect(found).not.toHaveBeenCalled()
  bloc.dispose()
})

it('doesn’t report an invalid code if only the next step fails', async () => {
  const reader = { read: async () => [label], dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const check = async () => ({}) as ActivationModel
  const found = vi.fn().mockRejectedValueOnce(new AppFailure('refused', 'no', { status: 403 }))
  const bloc = new DeviceCodeScanBloc(reader, { check }, lifeCycle, found, () => {})
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  await vi.advanceTimersByTimeAsync(1000)
  expect(bloc.state.value.problem).toBe('cloudFailed')
  // The code is checked again as long as it's visible.
  await vi.advanceTimersByTimeAsync(3000)
  expect(found.mock.calls.length).toBeGreaterThan(1)
  stop()
  bloc.dispose()
})

it('starts the camera once when permission is granted', async () => {
  const permission = Object.assign(new EventTarget(), { state: 'prompt' })
  const allow = () => {
    permission.state = 'granted'
    permission.dispatchEvent(new Event('change'))
  }
  const stream = { getTracks: () => [], getVideoTracks: () => [] }
  const getUserMedia = vi
    .fn()
    .mockImplementationOnce(async () => {
      // The user reads the permission prompt.
      await waitMilliseconds(2000)
      throw new DOMException('', 'NotAllowedError')
    })
    .mockResolvedValue(stream)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia }, permissions: { query: async () => permission } })
  const reader = { read: async () => [], dispose: () => {} } as unknown as QrReader
  const lifeCycle = { state: new BehaviorSubject('resumed') } as unknown as AppLifeCycle
  const bloc = new DeviceCodeScanBloc(reader, { check: vi.fn() }, lifeCycle, vi.fn(), () => {})
  const stop = bloc.startScanning({ play: async () => {} } as HTMLVideoElement)
  await vi.advanceTimersByTimeAsync(1000)
  allow()
  await vi.advanceTimersByTimeAsync(500)
  expect(getUserMedia).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1000)
  expect(bloc.state.value.camera).toBe('denied')
  allow()
  await vi.advanceTimersByTimeAsync(100)
  expect(bloc.state.value.camera).toBe('running')
  stop()
  bloc.dispose()
})
