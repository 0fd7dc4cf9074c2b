import type { MapContentDisplayOptions } from '../map_content_and_services'

export interface WeightZIndexPair {
  /** Size of the shape: the area of a polygon, or the length of a line. */
  readonly weight: number
  readonly zIndex: number
}

type AnnotationSortBy = NonNullable<MapContentDisplayOptions['sort_objects_events_key']>

/** Each kind of shape has its own range of z-indexes: this number, followed by seven digits. */
export const firstDigitsOfZIndex = { polygon: 30, polyline: 40 }

const highestInBand = 9_999_999

/**
 * Returns the z-index for a new shape. With `sortBy: 'weight'`, larger shapes are below smaller ones. Otherwise, the
 * new shape is above all existing ones.
 */
export function nextZIndex(
  existing: readonly WeightZIndexPair[],
  prefix: number,
  sortBy: AnnotationSortBy,
  weight: number,
): number {
  if (sortBy === 'weight') return generateZIndex(existing, prefix, weight)
  return 1 + existing.reduce((highest, { zIndex }) => Math.max(highest, zIndex), prefix * 1e7)
}

export function generateZIndex(existing: readonly WeightZIndexPair[], prefix: number, weight: number): number {
  if (weight < 0) throw new RangeError('Argument should not be negative')
  let rank = Math.round((1 - Math.log(weight + 1) / Math.log(Number.MAX_SAFE_INTEGER)) * highestInBand)
  let step = 1
  for (const other of existing) {
    if (rank !== stripPrefix(other.zIndex, prefix)) continue
    rank += weight > other.weight ? -step : step
    step += 1
  }
  return appendPrefix(prefix, Math.min(highestInBand, Math.max(0, rank)))
}

/**
 * Returns a shape's z-index: the prefix for its kind, followed by its rank. Extremely large shapes have short ranks,
 * which are padded to five digits.
 */
const appendPrefix = (prefix: number, rank: number) => Number(`${prefix}${String(rank).padStart(5, '0')}`)

export function stripPrefix(zIndex: number, prefix: number): number {
  const [text, start] = [String(zIndex), String(prefix)]
  return text.length > start.length && text.startsWith(start) ? Number(text.slice(start.length)) : zIndex
}
