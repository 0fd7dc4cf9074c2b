import { type Family, forUsers, ok, oneAfterAnother, Refusal, type UserCall } from '../family'
import { isForced, takeFromPlan } from '../money/on_demand_charges'
import type { Device } from '../world/device'
import { newArrival, sceneNow } from '../world/media'
import { countSent } from '../world/plans'
import type { Scene } from '../world/scenes'
import type { World } from '../world/world'
import { deviceOf } from './devices'

/** States in which a camera accepts no request: on-demand mode is off, or another request is pending. */
const unavailableStates = ['Off', 'PhotoRequested', 'VideoRequested', 'PhotoRequestConfirmed']

/**
 * Requests for on-demand photos and videos. A camera delivers them after some time; without a signal, it never does.
 */
const endpoints: Family<UserCall> = {
  'POST /api/v1/device-management/iot/:device/ondemand': async call => {
    const { cloud } = call
    const device = deviceOf(call)
    const kind = kindOf((call.body as { type: string }).type)
    if (unavailableStates.includes(device.onDemandState)) throw new Refusal(400, 'ODStateNotSupported')
    if (!(await takeFromPlan(call, device, kind === 'video' ? 'video' : 'photo'))) {
      throw new Refusal(400, kind === 'video' ? 'VideoOnDemandSubscriptionLimit' : 'PhotoOnDemandSubscriptionLimit')
    }
    const setState = (state: string) => () => {
      device.onDemandState = state
    }
    setState(kind === 'video' ? 'VideoRequested' : 'PhotoRequested')()
    // The number of steps until the camera has woken up, has sent the photo, and accepts the next request. Each step
    // takes `Cloud.paceMs`.
    const [wakeSteps, uploadSteps, readySteps] = [5, 12, 26]
    if (device.traits.has('no signal') || device.traits.has('silent for weeks')) {
      cloud.later(setState('PhotoRequestTimeout'), uploadSteps)
      cloud.later(setState('CameraDisconnected'), readySteps)
      return ok()
    }
    cloud.later(setState('PhotoRequestConfirmed'), wakeSteps)
    cloud.later(() => {
      deliver(cloud.world, device, kind)
      device.onDemandState = 'PhotoUploaded'
    }, uploadSteps)
    // The camera only accepts the next request some time after the upload. Until then, its state is `PhotoUploaded`.
    // This gives the app, which polls every ten seconds, enough time to see this state.
    cloud.later(setState('OnDemandEnabled'), readySteps)
    return ok()
  },
}

export default forUsers(oneAfterAnother(endpoints, isForced))

function kindOf(type: string): Scene['kind'] {
  if (type.startsWith('Video')) return 'video'
  return type.startsWith('Panorama') ? 'panorama' : 'photo'
}

function deliver({ media, scenes }: World, device: Device, kind: Scene['kind']): void {
  const now = Date.now()
  // Not every site has a video. If the camera's site has none, uses a video of another site.
  const scene = sceneNow(device, scenes, now, kind) ?? scenes.find(other => other.kind === kind)
  if (!scene) return
  media.unshift(newArrival(device, scene, now, true))
  device.lastSyncAt = now
  device.newPhotos++
  if (device.plan && kind !== 'video') countSent(device.plan)
}
