import { type Family, ok, Refusal } from '../family'
import { notify } from '../push/inboxes'
import { newMedia, sceneNow } from '../world/media'
import { countSent } from '../world/plans'

/**
 * Makes the cameras of a user send new photos, as in `{ "email", "count" }`. With `"isTold": true`, the user's phone
 * gets a notification of the newest one.
 */
export default {
  'POST /control/photos': ({ cloud, body }) => {
    const { world } = cloud
    const { email, count = 1, isTold } = body as { email: string; count?: number; isTold?: boolean }
    const devices = world.devices.filter(({ owner, site }) => owner.email === email && site)
    const now = Date.now()
    const photos = Array.from({ length: count }, (_, index) => {
      const device = devices[index % devices.length]
      const scene = device && sceneNow(device, world.scenes, now, 'photo')
      if (!scene) throw new Refusal(404, 'DeviceNotFound')
      device.newPhotos++
      if (device.plan) countSent(device.plan)
      return { ...newMedia(device, scene, now - index, Math.random, false), sendingMs: 0 }
    })
    world.media.unshift(...photos)
    const [newest] = photos
    if (isTold && newest) {
      const link = `quarrowcam://media/${newest.device.id}?imageGuid=${newest.guid}`
      notify({ cloud }, email, { title: 'New photo', body: newest.device.name, link })
    }
    return ok(photos.map(({ guid }) => guid))
  },
} satisfies Family
