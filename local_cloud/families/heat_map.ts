import { forUsers, ok, type UserCall } from '../family'
import type { Media } from '../world/media'
import { countsOf } from '../world/photo_counts'
import { found } from './gallery'

function counted({ query, body }: UserCall, media: readonly Media[]) {
  const { granularity } = (body ?? {}) as { readonly granularity?: unknown }
  return query.getAll('aggregations[]').flatMap(aggregation => {
    const trackerInfos = countsOf(media, aggregation, granularity)
    return trackerInfos ? [{ aggregation, trackerInfos }] : []
  })
}

/** What the cameras have seen, counted. */
export default forUsers({
  'POST /api/v1/ir-cache/photo-tracker/tracker-groups': call => ok(counted(call, found(call))),

  'POST /api/v1/ir-cache/photo-tracker/tracker-groups-perdevice': call => {
    const media = found(call)
    const keys = new Set(media.map(({ device }) => device.key))
    return ok(
      [...keys].flatMap(physicalDeviceIdentifier => {
        const seen = media.filter(({ device }) => device.key === physicalDeviceIdentifier)
        return counted(call, seen).map(group => ({ ...group, physicalDeviceIdentifier }))
      }),
    )
  },
})
