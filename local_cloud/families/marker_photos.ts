import { type Family, ok, Refusal } from '../family'
import { mapObjectsOf } from '../world/map_objects'

export const host = 'media'

/** Serves the photos that users have added to map markers. Their links must be signed. */
export default {
  'GET /marker-photos/:id': call => {
    if (!call.cloud.sessions.isSigned(call.path, call.query)) throw new Refusal(403, 'LinkExpired')
    const photo = mapObjectsOf(call).photos.get(call.values.id ?? '')
    if (!photo || 'path' in photo.source) throw new Refusal(404, 'NotFound')
    return { ...ok(photo.source.bytes), headers: { 'Content-Type': photo.source.type } }
  },
} satisfies Family
