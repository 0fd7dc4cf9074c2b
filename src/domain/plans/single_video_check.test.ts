import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { OnDemandState } from '../../models/camera/current_camera_activity'
import { createSingleVideoCheck } from './single_video_check'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each<[string, OnDemandState, { isNew: boolean; gapS: number; isPending: boolean }, string]>([
  ['the camera records it', 'photoConfirmed', { isNew: false, gapS: 600, isPending: true }, 'paid'],
  ['the camera has never been busy', 'onDemandEnabled', { isNew: true, gapS: 8, isPending: false }, 'notPaid'],
  ['nobody saw the camera for a while', 'onDemandEnabled', { isNew: true, gapS: 60, isPending: false }, 'untraceable'],
  ['the app was restarted', 'onDemandEnabled', { isNew: false, gapS: 8, isPending: false }, 'untraceable'],
  ['an earlier request has timed out', 'photoRequestTimeout', { isNew: true, gapS: 8, isPending: true }, 'notPaid'],
  ['the request has timed out', 'photoRequestTimeout', { isNew: true, gapS: 8, isPending: false }, 'paid'],
])(
  'finds out whether a new video was ordered if %s',
  async (_, onDemandState, { isNew, gapS, isPending }, expected) => {
    const send = async () => [{ deviceState: { onDemandState } }]
    const cloud = { send: send as unknown as CloudProvider['send'] }
    const check = createSingleVideoCheck(cloud, ['cam'], { previousState: 'onDemandEnabled' }, isNew)
    for (let checks = 0; checks < 3; checks++) {
      await vi.advanceTimersByTimeAsync(gapS * 1000)
      await check(isPending)
    }
    expect(await check(isPending)).toBe(expected)
  },
)
