import { type Family, ok, Refusal } from '../family'
import { newMedia, sceneNow } from '../world/media'

/** Cameras send photos while someone looks at the gallery: `{ "email", "count" }`. */
export default {
  'POST /control/photos': ({ cloud: { world }, body }) => {
    const { email, count = 1 } = body as { email: string; count?: number }
    const devices = world.devices.filter(({ owner, site }) => owner.email === email && site)
    const now = Date.now()
    const photos = Array.from({ length: count }, (_, index) => {
      const device = devices[index % devices.length]
      const scene = device && sceneNow(device, world.scenes, now, 'photo')
      if (!scene) throw new Refusal(404, 'DeviceNotFound')
      device.newPhotos++
      return { ...newMedia(device, scene, now - index, Math.random, false), sendingMs: 0 }
    })
    world.media.unshift(...photos)
    return ok(photos.map(({ guid }) => guid))
  },
} satisfies Family
