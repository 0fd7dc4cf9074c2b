import { accounts } from '../accounts'
import { type Call, forUsers, ok, ownState, Refusal, type UserCall } from '../family'
import { hourMs, isoIn, wallClock } from '../world/clock'
import type { Media } from '../world/media'
import { pathOf } from '../world/media_json'
import { linksFor } from './gallery'

interface Deer {
  readonly id: number
  readonly owner: string
  notes: Readonly<Record<string, unknown>>
  /** Path of the avatar on the media host. */
  face?: string | undefined
}

interface Herd {
  readonly deer: Map<number, Deer>
  /** Uploaded avatars by their number, which is the last part of their path. */
  readonly faces: Map<number, Buffer>
  lastId: number
}

const exampleDeer = [
  { name: 'Old Crow', estimatedAge: 6.5, estimatedScore: 148, huntingProperty: 'Oak Flat', tag: 'White-tailed Buck' },
  { name: 'Split Brow', estimatedAge: 4, estimatedScore: null, huntingProperty: '', tag: 'White-tailed Buck' },
] as const

const stories = [
  'Crosses the creek below the oaks when the wind is in the north, an hour after the does. Never at the feeder by day.\nHas a notch in his left ear.',
  '',
]

/** The deer profiles of all users. The example user who owns a ranch starts with two profiles. */
export const herdOf: (call: Pick<Call, 'cloud'>) => Herd = ownState(({ world: { media } }) => {
  const deer = new Map<number, Deer>()
  const buckPhotos = media.filter(({ tags, scene }) => scene.kind === 'photo' && tags.some(tag => /buck/i.test(tag)))
  for (const [at, { tag: _, ...notes }] of exampleDeer.entries()) {
    const [newest, first] = [buckPhotos[at * 40], buckPhotos.at(-1 - at)]
    const date = (item: Media | undefined) => {
      const wall = item && wallClock(item.takenAt, item.device.timezone)
      return wall && isoIn('UTC', wall - (wall % hourMs))
    }
    deer.set(at + 1, {
      id: at + 1,
      owner: accounts.ranch.email,
      notes: {
        ...notes,
        summary: stories[at],
        dateFirstSeen: date(first),
        dateLastSeen: date(newest),
        harvested: false,
      },
      face: newest && pathOf(newest, 'image'),
    })
  }
  return { deer, faces: new Map(), lastId: deer.size }
})

function deerOf(call: UserCall): Deer {
  const deer = herdOf(call).deer.get(Number(call.values.id))
  if (deer?.owner !== call.user.email) throw new Refusal(404)
  return deer
}

function toJson(call: UserCall, { id, notes, face }: Deer) {
  const { latitude = null, longitude = null, ...rest } = notes
  const place = latitude === null ? null : { latitude, longitude }
  const avatarUrl = face ? linksFor(call, false)(face) : null
  return { deerProfileId: id, isArchived: false, harvestedDate: null, ...rest, lastDetectedLocation: place, avatarUrl }
}

/**
 * Returns the profile from the request body. Like the real server, requires a name, and the dates on which the deer
 * was first and last seen.
 */
function requireNotes({ body }: UserCall): Deer['notes'] {
  const notes = (body ?? {}) as Deer['notes']
  const isComplete = ['name', 'dateFirstSeen', 'dateLastSeen'].every(
    key => typeof notes[key] === 'string' && notes[key],
  )
  if (!isComplete) throw new Refusal(400, 'InvalidValue')
  return notes
}

const path = '/api/v1/deer-profiles'

export default forUsers({
  [`GET ${path}`]: call => {
    const ownDeer = [...herdOf(call).deer.values()].filter(({ owner }) => owner === call.user.email)
    return ok(ownDeer.map(deer => toJson(call, deer)))
  },
  [`GET ${path}/:id`]: call => ok(toJson(call, deerOf(call))),
  [`POST ${path}`]: call => {
    const herd = herdOf(call)
    const id = ++herd.lastId
    herd.deer.set(id, { id, owner: call.user.email, notes: requireNotes(call) })
    return ok(id)
  },
  [`PUT ${path}/:id`]: call => {
    deerOf(call).notes = requireNotes(call)
    return ok()
  },
  [`DELETE ${path}/:id`]: call => {
    herdOf(call).deer.delete(deerOf(call).id)
    return ok()
  },
  [`POST ${path}/:id/avatar`]: async call => {
    const form = await new Response(call.body as Buffer<ArrayBuffer>, {
      headers: { 'Content-Type': call.headers['content-type'] ?? '' },
    }).formData()
    const file = form.get('File')
    if (!(file instanceof File)) throw new Refusal(400, 'InvalidValue')
    const { faces } = herdOf(call)
    faces.set(faces.size + 1, Buffer.from(await file.arrayBuffer()))
    deerOf(call).face = `deer-avatars/${faces.size}`
    return ok()
  },
  [`DELETE ${path}/:id/avatar`]: call => {
    deerOf(call).face = undefined
    return ok()
  },
})
