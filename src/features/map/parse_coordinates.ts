import type { LocationCoordinates } from '../../models/location_coordinates'

/**
 * What the typed text contains. `invalid`: numbers that are too large for coordinates. `incomplete`: the user is still
 * typing. `unparted`: no comma between latitude and longitude.
 */
export type CoordinatesParseResult =
  | { readonly kind: 'valid'; readonly point: LocationCoordinates }
  | { readonly kind: 'invalid' | 'incomplete' | 'unparted' }

const coordinates = /^(?=.*[.,])\s*-?\d{1,3}(?:\.\d*)?(?:[\s,]+-?\d{0,3}(?:\.\d*)?)?\s*$/

/** Whether the text looks like coordinates: one or two numbers with a period or comma somewhere. */
export const looksLikeCoordinates = (text: string): boolean => coordinates.test(text)

const parseNumber = (text: string) => (/\d/.test(text) ? Number(text.trim()) : Number.NaN)

export function parseCoordinates(text: string): CoordinatesParseResult {
  const hasComma = text.includes(',')
  const parts = text.trim().split(hasComma ? ',' : /\s+/)
  const [lat = Number.NaN, lon = Number.NaN] = parts.map(parseNumber)
  if (parts.length !== 2 || Number.isNaN(lat) || Number.isNaN(lon)) return { kind: 'incomplete' }
  if (Math.abs(lat) > 90 || Math.abs(lon) > 180) return { kind: 'invalid' }
  if (!hasComma) return { kind: 'unparted' }
  return { kind: 'valid', point: { lat, lon } }
}
