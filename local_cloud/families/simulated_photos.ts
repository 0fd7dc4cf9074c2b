import { type Family, ok, Refusal } from '../family'
import { notify } from '../push/inboxes'
import type { Device } from '../world/device'
import { newArrival, sceneNow } from '../world/media'
import { countSent } from '../world/plans'
import type { Scene } from '../world/scenes'

/** What a new photo can be required to show, whatever the season and the time of day. */
const motifs = {
  buck: ({ kind, subjects: [subject, ...others] }) =>
    kind === 'photo' && subject?.animal === 'whiteTailBuck' && subject.count === 1 && others.length === 0,
  video: ({ kind }) => kind === 'video',
  videoPreview: ({ kind }) => kind === 'video',
  panorama: ({ kind }) => kind === 'panorama',
} satisfies Record<string, (scene: Scene) => boolean>

export type PhotoMotif = keyof typeof motifs

function sceneWith(motif: PhotoMotif, { site, model }: Device, scenes: readonly Scene[]): Scene | undefined {
  if (motif === 'panorama' && !model.panorama) return undefined
  return scenes.find(scene => scene.site === site && motifs[motif](scene))
}

interface PhotoRequest {
  readonly email: string
  readonly count?: number
  readonly motif?: PhotoMotif
  readonly isTold?: boolean
}

/**
 * Makes the cameras of a user send new photos, as in `{ "email", "count" }`. With `"motif": "video"`, "panorama" or
 * "buck", they show that, and with "videoPreview", only the still images of a video. With `"isTold": true`, the user's
 * phone gets a notification of the newest one.
 */
export default {
  'POST /control/photos': ({ cloud, body }) => {
    const { world } = cloud
    const { email, count = 1, motif, isTold } = body as PhotoRequest
    const now = Date.now()
    const shots = world.devices.flatMap(device => {
      if (device.owner.email !== email) return []
      const scene = motif ? sceneWith(motif, device, world.scenes) : sceneNow(device, world.scenes, now, 'photo')
      return scene ? [{ device, scene }] : []
    })
    const photos = Array.from({ length: count }, (_, index) => {
      const shot = shots[index % shots.length]
      if (!shot) throw new Refusal(404, 'DeviceNotFound')
      const { device, scene } = shot
      device.newPhotos++
      if (device.plan) countSent(device.plan)
      const item = newArrival(device, scene, now - index, false)
      return motif === 'videoPreview' ? { ...item, type: 'AnimatedThumbnails' as const } : item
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
