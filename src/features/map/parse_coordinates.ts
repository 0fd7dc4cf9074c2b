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
export const looksLikeCoordinates = (text: string): boolean => coordinates.test(replaceDecimalCommas(text))

/** Converts "52,52 13,405" and "52,52; 13,405" to "52.52, 13.405". Returns other texts unchanged. */
function replaceDecimalCommas(text: string): string {
  const parts = text.trim().split(/\s*;\s*|\s*,\s+|\s+/)
  const [latitude = '', longitude] = parts
  if (parts.length === 2 && /\d,\d/.test(text)) return parts.map(part => part.replace(',', '.')).join(', ')
  // The user is still typing the latitude: "52,5200" or "52,52,"
  const isLatitude = longitude === undefined && /^-?\d+,(\d{3,}|\d+,)$/.test(latitude)
  return isLatitude ? latitude.replace(',', '.') : text
}

const parseNumber = (text: string) => (/\d/.test(text) ? Number(text.trim()) : Number.NaN)

export function parseCoordinates(text: string): CoordinatesParseResult {
  const typed = replaceDecimalCommas(text)
  const hasComma = typed.includes(',')
  const parts = typed.trim().split(hasComma ? ',' : /\s+/)
  const [lat = Number.NaN, lon = Number.NaN] = parts.map(parseNumber)
  if (parts.length !== 2 || Number.isNaN(lat) || Number.isNaN(lon)) return { kind: 'incomplete' }
  if (Math.abs(lat) > 90 || Math.abs(lon) > 180) return { kind: 'invalid' }
  if (!hasComma) return { kind: 'unparted' }
  return { kind: 'valid', point: { lat, lon } }
}
