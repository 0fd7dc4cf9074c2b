import { forUsers, ok, type UserCall } from '../family'
import type { Media } from '../world/media'
import { countsOf } from '../world/photo_counts'
import { findMedia } from './gallery'

function countMedia({ query, body }: UserCall, media: readonly Media[]) {
  const { granularity } = (body ?? {}) as { readonly granularity?: unknown }
  return query.getAll('aggregations[]').flatMap(aggregation => {
    const trackerInfos = countsOf(media, aggregation, granularity)
    return trackerInfos ? [{ aggregation, trackerInfos }] : []
  })
}

/** Counts the photos and videos that match a filter, for the charts and the heat map. */
export default forUsers({
  'POST /api/v1/ir-cache/photo-tracker/tracker-groups': call => ok(countMedia(call, findMedia(call))),

  'POST /api/v1/ir-cache/photo-tracker/tracker-groups-perdevice': call => {
    const media = findMedia(call)
    const deviceKeys = new Set(media.map(({ device }) => device.key))
    return ok(
      [...deviceKeys].flatMap(physicalDeviceIdentifier => {
        const ofDevice = media.filter(({ device }) => device.key === physicalDeviceIdentifier)
        return countMedia(call, ofDevice).map(group => ({ ...group, physicalDeviceIdentifier }))
      }),
    )
  },
})
