import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { LiveViewStatePoller } from '../session/live_view_state_poller'
import { estimateCameraRotationProgress, LiveViewZoneBloc } from './live_view_zone_bloc'

/** Simulates a camera that reports immediately that it's turning. The turn takes three seconds. */
function setUp({ isRefusing = false } = {}) {
  const turns: string[] = []
  let [zone, target] = [1, undefined as number | undefined]
  const send = async ({ path }: ApiCall<unknown>) => {
    if (path.endsWith('/state')) {
      const rotationState = { currentZone: zone, rotationState: target }
      return { onDemandState: 'streamStarted', onDemandError: 'none', rotationState }
    }
    const requested = path.split('/').at(-1) ?? ''
    turns.push(requested)
    if (isRefusing) throw new Error('no')
    target = Number(requested.replace('Zone', ''))
    setTimeout(() => ([zone, target] = [target ?? zone, undefined]), 3000)
    return undefined
  }
  const cloud = { send: send as never }
  const poller = new LiveViewStatePoller(cloud, '609_1')
  const bloc = new LiveViewZoneBloc({} as AppCameraModel, 6, cloud, poller, { track: () => {} } as never)
  let errors = 0
  bloc.rotationErrors.subscribe(() => errors++)
  poller.start()
  const turnFromElsewhere = (to: number) => {
    target = to
    setTimeout(() => ([zone, target] = [to, undefined]), 6000)
  }
  return { bloc, turns, turnFromElsewhere, errors: () => errors, end: () => [bloc.dispose(), poller.dispose()] }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('combines several swipes into one turn', async () => {
  const { bloc, turns, errors, end } = setUp()
  void bloc.swipeZone('previous')
  await vi.advanceTimersByTimeAsync(1500)
  expect(turns).toEqual(['Zone6'])
  expect(bloc.zoneState.value).toMatchObject({ isEnabled: false, activeZoneIndex: 5 })
  void bloc.swipeZone('previous')
  void bloc.swipeZone('previous')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(turns).toEqual(['Zone6', 'Zone4'])
  expect(bloc.zoneState.value).toEqual({ isEnabled: true, progress: 0, activeZoneIndex: 3 })
  expect(errors()).toBe(0)
  end()
})

it('follows a turn that somebody else has started', async () => {
  const { bloc, turns, turnFromElsewhere, errors, end } = setUp()
  await vi.advanceTimersByTimeAsync(1000)
  turnFromElsewhere(4)
  await vi.advanceTimersByTimeAsync(5000)
  expect(bloc.zoneState.value).toMatchObject({ isEnabled: false, activeZoneIndex: 3 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(bloc.zoneState.value).toMatchObject({ isEnabled: true, activeZoneIndex: 3 })
  expect([turns, errors(), bloc.selectedZone.value]).toEqual([[], 0, 3])
  end()
})

it('returns to the previous zone if the camera can’t turn, and reports that once', async () => {
  const { bloc, errors, end } = setUp({ isRefusing: true })
  await bloc.switchZone(2)
  await vi.advanceTimersByTimeAsync(5000)
  expect(bloc.zoneState.value).toEqual({ isEnabled: true, progress: 0, activeZoneIndex: 0 })
  expect([errors(), bloc.selectedZone.value]).toEqual([1, 0])
  end()
})

it('never shows a turn as complete before the camera reports it', () => {
  expect(estimateCameraRotationProgress(10_000)).toBeCloseTo(0.9025)
  expect(estimateCameraRotationProgress(600_000)).toBeLessThanOrEqual(0.95)
})
