import type { LocationCoordinates } from '../../models/location_coordinates'

/** `invalid` can't be a place on earth; `incomplete` can still become one; `unparted` lacks the comma. */
export type TypedCoordinates =
  | { readonly kind: 'valid'; readonly point: LocationCoordinates }
  | { readonly kind: 'invalid' | 'incomplete' | 'unparted' }

const coordinates = /^(?=.*[.,])\s*-?\d{1,3}(?:\.\d*)?(?:[\s,]+-?\d{0,3}(?:\.\d*)?)?\s*$/

/** One or two numbers with a full stop or a comma somewhere. */
export const seemsCoordinates = (text: string): boolean => coordinates.test(text)

const numberIn = (text: string) => (/\d/.test(text) ? Number(text.trim()) : Number.NaN)

/** Latitude and longitude with a comma between them. */
export function readCoordinates(text: string): TypedCoordinates {
  const hasComma = text.includes(',')
  const parts = text.trim().split(hasComma ? ',' : /\s+/)
  const [lat = Number.NaN, lon = Number.NaN] = parts.map(numberIn)
  if (parts.length !== 2 || Number.isNaN(lat) || Number.isNaN(lon)) return { kind: 'incomplete' }
  if (Math.abs(lat) > 90 || Math.abs(lon) > 180) return { kind: 'invalid' }
  if (!hasComma) return { kind: 'unparted' }
  return { kind: 'valid', point: { lat, lon } }
}
