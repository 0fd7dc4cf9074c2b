import type { LocationCoordinates } from '../../../../models/location_coordinates'
import { isRoughLocation, type PhoneLocation } from '../../../../platform/phone_location_sensor'

// Turns the positions that a phone reports during a walk into a clean path. The position of a phone at rest drifts by
// some meters, and single positions can be far off.

export interface WalkRecording {
  readonly points: readonly LocationCoordinates[]
  /**
   * A position far from the last point, which may be wrong. It's only added to the path if the next position is close
   * to it.
   */
  readonly outlier?: PhoneLocation | undefined
  readonly smallMoves: number
  readonly isPaused: boolean
  readonly isStill: boolean
  /**
   * Whether recording has just continued after a pause. The next position is then added to the path, no matter how far
   * away it is.
   */
  readonly isContinuing: boolean
}

export const initialWalkRecording: WalkRecording = {
  points: [],
  smallMoves: 0,
  isPaused: false,
  isStill: false,
  isContinuing: false,
}

const maxStepM = 80
const goodAccuracyM = 10
const gapSpacingM = 12
const maxGapPoints = 80
const maxSmallMoves = 2
const earthRadiusM = 6_378_137

export function addPositionToWalkRecording(walk: WalkRecording, position: PhoneLocation): WalkRecording {
  if (walk.isPaused || isRoughLocation(position)) return walk
  const last = walk.points.at(-1)
  if (!last) return withPoints(walk, [position])
  if (walk.isStill) return walk
  if (walk.isContinuing) return withGap(walk, position)
  const distance = getGreatCircleDistanceMeters(last, position)
  if (distance === 0) return { ...walk, outlier: undefined }
  if (distance > maxStepM) {
    const isConfirmed = walk.outlier && getGreatCircleDistanceMeters(walk.outlier, position) <= maxStepM
    return walk.outlier && isConfirmed ? withGap(walk, walk.outlier) : { ...walk, outlier: position }
  }
  const minDistance = position.accuracy > goodAccuracyM ? 10 : 5
  if (distance > minDistance) return withPoints(walk, [position])
  if (walk.smallMoves < maxSmallMoves) return { ...walk, smallMoves: walk.smallMoves + 1 }
  return withPoints(walk, [between(last, position, 0.5)])
}

/** The sensors are off during a pause. So the phone no longer counts as still, even if it was when the pause began. */
export const pauseWalkRecording = (walk: WalkRecording): WalkRecording =>
  walk.isPaused ? walk : { ...walk, isPaused: true, isStill: false, smallMoves: 0, outlier: undefined }

export const resumeWalkRecording = (walk: WalkRecording): WalkRecording =>
  walk.isPaused ? { ...walk, isPaused: false, isContinuing: true } : walk

/** Applies what the motion sensor reports. No points are added while the phone doesn't move. */
export const applyPhoneMotionToWalkRecording = (walk: WalkRecording, isStill: boolean): WalkRecording =>
  isStill === walk.isStill ? walk : { ...walk, isStill, isContinuing: walk.isContinuing || !isStill }

const withPoints = (walk: WalkRecording, added: readonly LocationCoordinates[]): WalkRecording => ({
  ...walk,
  points: [...walk.points, ...added.map(({ lon, lat }) => ({ lon, lat }))],
  outlier: undefined,
  smallMoves: 0,
  isContinuing: false,
})

/** Adds a position. Fills a large gap with points along the great circle. */
function withGap(walk: WalkRecording, position: PhoneLocation): WalkRecording {
  const last = walk.points.at(-1)
  const distance = last ? getGreatCircleDistanceMeters(last, position) : 0
  if (!last || distance <= maxStepM) return withPoints(walk, [position])
  const count = Math.min(maxGapPoints, Math.ceil(distance / gapSpacingM))
  return withPoints(
    walk,
    Array.from({ length: count }, (_, index) =>
      index + 1 === count ? position : between(last, position, (index + 1) / count),
    ),
  )
}

const toRadians = (degrees: number) => (degrees * Math.PI) / 180
const toDegrees = (radians: number) => (radians * 180) / Math.PI

function angleBetween(a: LocationCoordinates, b: LocationCoordinates): number {
  const [lat1, lat2] = [toRadians(a.lat), toRadians(b.lat)]
  const [north, east] = [Math.sin((lat2 - lat1) / 2), Math.sin(toRadians(b.lon - a.lon) / 2)]
  return 2 * Math.asin(Math.sqrt(north ** 2 + Math.cos(lat1) * Math.cos(lat2) * east ** 2))
}

/**
 * Distance along the surface of the earth, also between distant places. Walks use it because gaps are filled along the
 * same line. For other purposes, `getDistanceInMeters` is enough.
 */
export const getGreatCircleDistanceMeters = (a: LocationCoordinates, b: LocationCoordinates): number =>
  angleBetween(a, b) * earthRadiusM

/** Returns the point between `a` and `b` on the great circle: `a` for a `fraction` of 0, `b` for 1. */
function between(a: LocationCoordinates, b: LocationCoordinates, fraction: number): LocationCoordinates {
  const angle = angleBetween(a, b)
  if (angle === 0) return a
  const weights = [Math.sin((1 - fraction) * angle), Math.sin(fraction * angle)].map(sine => sine / Math.sin(angle))
  const sum = [a, b].reduce(
    (total, { lat, lon }, index) => {
      const weight = weights[index] ?? 0
      const radius = weight * Math.cos(toRadians(lat))
      return {
        x: total.x + radius * Math.cos(toRadians(lon)),
        y: total.y + radius * Math.sin(toRadians(lon)),
        z: total.z + weight * Math.sin(toRadians(lat)),
      }
    },
    { x: 0, y: 0, z: 0 },
  )
  return { lat: toDegrees(Math.atan2(sum.z, Math.hypot(sum.x, sum.y))), lon: toDegrees(Math.atan2(sum.y, sum.x)) }
}
