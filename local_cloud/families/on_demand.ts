import { forUsers, ok, Refusal } from '../family'
import { takeFromPlan } from '../money/beyond_plan'
import type { Device } from '../world/device'
import { newMedia, sceneNow } from '../world/media'
import { countSent } from '../world/plans'
import type { Scene } from '../world/scenes'
import type { World } from '../world/world'
import { deviceOf } from './devices'

/** A camera takes no other request until it has answered the last one. */
const busy = ['Off', 'PhotoRequested', 'VideoRequested', 'PhotoRequestConfirmed']

/** Pictures and videos that a camera is asked for. It takes them in its own time, or doesn't answer at all. */
export default forUsers({
  'POST /api/v1/device-management/iot/:device/ondemand': async call => {
    const { cloud } = call
    const device = deviceOf(call)
    const kind = kindOf((call.body as { type: string }).type)
    if (busy.includes(device.onDemandState)) throw new Refusal(400, 'ODStateNotSupported')
    if (!(await takeFromPlan(call, device, kind === 'video'))) {
      throw new Refusal(400, kind === 'video' ? 'VideoOnDemandSubscriptionLimit' : 'PhotoOnDemandSubscriptionLimit')
    }
    const become = (state: string) => () => {
      device.onDemandState = state
    }
    become(kind === 'video' ? 'VideoRequested' : 'PhotoRequested')()
    // A camera sleeps most of the time, and a weak line takes its own.
    const [isAwakeAt, hasSentAt, isReadyAt] = [5, 12, 26]
    if (device.traits.has('no signal') || device.traits.has('silent for weeks')) {
      cloud.later(become('PhotoRequestTimeout'), hasSentAt)
      cloud.later(become('CameraDisconnected'), isReadyAt)
      return ok()
    }
    cloud.later(become('PhotoRequestConfirmed'), isAwakeAt)
    cloud.later(() => {
      deliver(cloud.world, device, kind)
      device.onDemandState = 'PhotoUploaded'
    }, hasSentAt)
    // Long enough for an app that asks every ten seconds.
    cloud.later(become('OnDemandEnabled'), isReadyAt)
    return ok()
  },
})

function kindOf(type: string): Scene['kind'] {
  if (type.startsWith('Video')) return 'video'
  return type.startsWith('Panorama') ? 'panorama' : 'photo'
}

function deliver({ media, scenes }: World, device: Device, kind: Scene['kind']): void {
  const now = Date.now()
  // Not every site has a video. One from elsewhere is better than none.
  const scene = sceneNow(device, scenes, now, kind) ?? scenes.find(other => other.kind === kind)
  if (!scene) return
  media.unshift({ ...newMedia(device, scene, now, Math.random, true), sendingMs: 0 })
  device.lastSyncAt = now
  device.newPhotos++
  if (device.plan) countSent(device.plan)
}
