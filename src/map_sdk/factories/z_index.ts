import type { FeatureProperties } from '../map_configuration'

export interface WeightZIndexPair {
  /** Area or length. */
  readonly weight: number
  readonly zIndex: number
}

export type AnnotationSortBy = NonNullable<FeatureProperties['sort_objects_events_key']>

/** Each kind of shape has a band of its own: this number, followed by seven digits. */
export const orderPrefixes = { polygon: 30, polyline: 40 }

const highestInBand = 9_999_999

/** A place above the existing ones or, sorted by weight, above the larger and below the smaller ones. */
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
  let place = Math.round((1 - Math.log(weight + 1) / Math.log(Number.MAX_SAFE_INTEGER)) * highestInBand)
  let step = 1
  for (const other of existing) {
    if (place !== stripPrefix(other.zIndex, prefix)) continue
    place += weight > other.weight ? -step : step
    step += 1
  }
  return appendPrefix(prefix, Math.min(highestInBand, Math.max(0, place)))
}

/** Short places get five digits only, which real shapes never need. */
const appendPrefix = (prefix: number, place: number) => Number(`${prefix}${String(place).padStart(5, '0')}`)

export function stripPrefix(zIndex: number, prefix: number): number {
  const [text, start] = [String(zIndex), String(prefix)]
  return text.length > start.length && text.startsWith(start) ? Number(text.slice(start.length)) : zIndex
}
