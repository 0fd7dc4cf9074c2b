import { type Family, ok, Refusal } from '../family'
import { herdOf } from './deer_profiles'

export const host = 'media'

/** Serves the avatars of deer profiles. Their links must be signed. */
export default {
  'GET /deer-avatars/:id': call => {
    if (!call.cloud.sessions.isSigned(call.path, call.query)) throw new Refusal(403, 'LinkExpired')
    const face = herdOf(call).faces.get(Number(call.values.id))
    if (!face) throw new Refusal(404, 'NotFound')
    return { ...ok(face), headers: { 'Content-Type': 'image/jpeg' } }
  },
} satisfies Family
