import { forUsers, ok } from '../family'
import type { Media } from '../world/media'
import { directionAt } from '../world/media_json'
import { found } from './gallery'

/** Cameras that look all around see their animals on every side. */
function directionOf({ device, takenAt, type }: Media): string {
  const angle = type === 'Panoramic360' ? Math.floor(takenAt / 60_000) * 157.5 : device.rotateAngle
  return directionAt(angle) ?? 'unknown'
}

const groups = { Direction: (media: Media) => [directionOf(media)], Tags: ({ tags }: Media) => tags }

function countsOf(media: readonly Media[], valuesOf: (media: Media) => readonly string[]) {
  const counts = new Map<string, number>()
  for (const value of media.flatMap(valuesOf)) counts.set(value, (counts.get(value) ?? 0) + 1)
  const most = [...counts].sort(([, one], [, other]) => other - one)
  return most.map(([value, count]) => ({ value, count, startDate: null, endDate: null }))
}

/** What the cameras have seen, counted. */
export default forUsers({
  'POST /api/v1/ir-cache/photo-tracker/tracker-groups-perdevice': call => {
    const media = found(call)
    const keys = new Set(media.map(({ device }) => device.key))
    const wanted = call.query.getAll('aggregations[]').filter(name => name in groups) as (keyof typeof groups)[]
    return ok(
      [...keys].flatMap(physicalDeviceIdentifier => {
        const seen = media.filter(({ device }) => device.key === physicalDeviceIdentifier)
        return wanted.map(aggregation => ({
          aggregation,
          physicalDeviceIdentifier,
          trackerInfos: countsOf(seen, groups[aggregation]),
        }))
      }),
    )
  },
})
