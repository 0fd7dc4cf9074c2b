import * as z from 'zod/mini'
import { reportError } from '../kernel/error_reporting'
import { createLenientListSchema, createOptionalSchema, roundedDownNumberSchema } from '../models/json_schemas'
import type { LocationCoordinates } from '../models/location_coordinates'
import { readWkt } from '../utils/wkt'
import { polygonArea } from './geometry/measurer'

const text = z.pipe(
  z.nullish(z.union([z.string(), z.number(), z.boolean()])),
  z.transform(value => (value === undefined || value === null ? undefined : String(value))),
)

/** A detail of a piece of land, such as its county. */
export type LandParcelAttribute = z.infer<typeof LandParcelAttribute>
export const LandParcelAttribute = z.pipe(
  z.object({ name: text, label: text, value: z.optional(z.unknown()), display_value: text }),
  z.transform(({ display_value: displayValue, ...field }) => ({ ...field, displayValue })),
)

/** A piece of land in a response of the land service. */
export type LandParcel = z.infer<typeof LandParcel>
export const LandParcel = z.object({
  id: createOptionalSchema(roundedDownNumberSchema),
  label: z.string(),
  /** The outline as well-known text (WKT). */
  geometry: z.string(),
  color: z.pipe(
    text,
    // Only six-digit hex colors can be drawn.
    z.transform(color => (color && /^#[\da-f]{6}$/i.test(color) ? color : undefined)),
  ),
  /** Area in acres. */
  area: createOptionalSchema(z.number()),
  fields: createLenientListSchema(LandParcelAttribute, 'land field'),
})

export const landParcelListSchema = createLenientListSchema(LandParcel, 'piece of land')

/** Details of a private parcel of land, to show to the user. */
export interface PrivateLandsInfoModel {
  readonly id: number | undefined
  readonly owner: string
  readonly point: LocationCoordinates
  /** Area in square meters. */
  readonly area: number
  readonly county: string | undefined
  readonly state: string | undefined
  readonly province: string | undefined
  readonly propertyAddress: string | undefined
  readonly mailingAddress: string | undefined
  readonly ontarioPropertyId: string | undefined
  readonly lookupDescription: string | undefined
  readonly lookupLink: string | undefined
  /** The label and value of each detail from the service. */
  readonly displayValues: ReadonlyMap<string, string>
}

/** Converts a response of the land service to the details of a parcel. Undefined if its outline can't be parsed. */
export function createPrivateLandInfo(
  { id, label, geometry, fields }: LandParcel,
  point: LocationCoordinates,
): PrivateLandsInfoModel | undefined {
  const displayed = (name: string) => fields.find(field => field.name === name)?.displayValue
  try {
    return {
      id,
      owner: label,
      point,
      area: areaOf(geometry),
      county: displayed('county'),
      state: displayed('state'),
      province: fields.find(field => field.label?.toLowerCase() === 'province')?.displayValue,
      propertyAddress: displayed('property_address'),
      mailingAddress: displayed('mailing_address'),
      ontarioPropertyId: displayed('ontario_property_id'),
      lookupDescription: displayed('lookup_description'),
      lookupLink: displayed('lookup_link'),
      displayValues: new Map(fields.map(field => [field.label ?? '', field.displayValue ?? ''])),
    }
  } catch (error) {
    reportError('parcel outline', error)
    return undefined
  }
}

function areaOf(wkt: string): number {
  const geometry = readWkt(wkt)
  const polygons = geometry.type === 'MultiPolygon' ? geometry.coordinates : []
  if (geometry.type === 'Polygon') polygons.push(geometry.coordinates)
  const toPoints = (rings: (typeof polygons)[number]) =>
    rings.map(ring => ring.map(([lon = 0, lat = 0]) => ({ lon, lat })))
  return polygons.reduce((sum, rings) => sum + polygonArea(toPoints(rings)), 0)
}
