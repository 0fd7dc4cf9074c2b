import type { Geometry, Position } from 'geojson'
import * as z from 'zod/mini'
import { reportError } from '../../kernel/error_reporting'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { capitalize } from '../../utils/text'
import { convertLineToWkt, convertPolygonToWkt, readWkt } from '../../utils/wkt'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import type { LocationCoordinates } from '../location_coordinates'
import { ArgbHexColor, mapObjectColorSchema } from './argb_color'
import { MapObjectDetails, serializeMapObjectDetails } from './marker_model'

/** Points of a shape. A line has one list; an area has its outline and optional holes. */
export type MapShapePoints = readonly (readonly LocationCoordinates[])[]

const toPoints = (positions: readonly Position[]) => positions.map(([lon = 0, lat = 0]) => ({ lon, lat }))

function ringsOf(shape: Geometry): MapShapePoints {
  if (shape.type === 'LineString') return [toPoints(shape.coordinates)]
  if (shape.type === 'Polygon') return shape.coordinates.map(toPoints)
  return shape.type === 'MultiPolygon' ? shape.coordinates.flat().map(toPoints) : []
}

/**
 * Parses the points of a line or area from WKT, a text format such as `LINESTRING (30 10, 10 30)`. If the text is
 * invalid, there are no points.
 */
const Shape = z.pipe(
  z.string(),
  z.transform((wkt): MapShapePoints => {
    if (wkt === '' || wkt.endsWith('EMPTY')) return []
    try {
      return ringsOf(readWkt(wkt))
    } catch (error) {
      reportError('a shape of the map', error)
      return []
    }
  }),
)

const writeShape = (isArea: boolean, [first = [], ...holes]: MapShapePoints): string => {
  if (first.length === 0) return ''
  return isArea ? convertPolygonToWkt([first, ...holes]) : convertLineToWkt(first)
}

const text = createSchemaWithFallback(z.string(), '')

/** One type of soil within an area. */
export type SoilDataModel = z.infer<typeof SoilDataModel>
export const SoilDataModel = z.object({
  orderNumber: roundedDownNumberSchema,
  soilOrder: createOptionalSchema(z.string()),
  label: createOptionalSchema(z.string()),
  /** Size of the soil area in acres. */
  area: z.number(),
  percentArea: z.number(),
  muName: text,
  floodingFrequency: text,
  availableWaterStorage: text,
  bedrockDepth: text,
  waterTableDepth: text,
  waterTableDepthAprJun: text,
  hydricClassification: text,
  farmlandClass: text,
  drainageClassDominantCondition: text,
  drainageClassWettestComponent: text,
  color: ArgbHexColor,
  wkt: Shape,
})

export type ShapeSoilData = z.infer<typeof ShapeSoilData>
export const ShapeSoilData = z.object({
  lastUpdated: createOptionalSchema(z.string()),
  soils: createLenientListSchema(SoilDataModel, 'soil'),
})

const soilsToJson = (data: ShapeSoilData | undefined) =>
  data
    ? {
        lastUpdated: data.lastUpdated ?? null,
        soils: data.soils.map(({ soilOrder = null, label = null, wkt, ...soil }) => ({
          ...soil,
          soilOrder,
          label,
          wkt: writeShape(true, wkt),
        })),
      }
    : null

/** Origin of a line or area: a recorded path, a soil area, or drawn by hand. */
export const MapShapeCreationMethod = defineServerEnum({ trackPath: 'TrackPath', soil: 'Soil', other: 'Other' })
export type MapShapeCreationMethod = (typeof MapShapeCreationMethod.members)[number]

/** A line or area on the map. In lists, size and soils are missing. */
export type MapShape = z.infer<typeof MapShape>
export const MapShape = z.object({
  markerId: z.string(),
  name: text,
  color: mapObjectColorSchema,
  fillColor: createOptionalSchema(ArgbHexColor),
  fillOpacity: createOptionalSchema(z.number()),
  category: z.string(),
  shape: Shape,
  size: createOptionalSchema(z.number()),
  advancedInfo: createOptionalSchema(MapObjectDetails),
  mapToolCategory: MapShapeCreationMethod.or('other'),
  soilsList: createOptionalSchema(ShapeSoilData),
})

/** Request body for a line or area, without its ID. */
export const serializeMapShape = (tool: MapShape) => ({
  name: tool.name,
  color: tool.color,
  fillColor: tool.fillColor ?? null,
  fillOpacity: tool.fillOpacity ?? null,
  category: tool.category,
  shape: writeShape(getMapShapeKind(tool) === 'area', tool.shape),
  size: tool.size ?? null,
  advancedInfo: serializeMapObjectDetails(tool.advancedInfo),
  mapToolCategory: MapShapeCreationMethod.toWire(tool.mapToolCategory),
  soilsList: soilsToJson(tool.soilsList),
})

/** Whether two shapes have the same content. Ignores their IDs, sizes and soils. */
export const isSameMapShapeContent = (one: MapShape, other: MapShape): boolean => {
  const comparedFields = ({ size, soilsList, ...json }: ReturnType<typeof serializeMapShape>) => json
  return isDeepEqual(comparedFields(serializeMapShape(one)), comparedFields(serializeMapShape(other)))
}

const toolSubtypes = {
  line: { road: 'ffeb3843', path: 'ff38eb55', trail: 'ffebae38', fence: 'ff9c27b0', other: 'ff008e97' },
  area: {
    boundary: 'ffeb3843',
    foodPlot: 'ff38eb55',
    other: 'ffebae38',
    parcelInfo: 'ff970009',
    sanctuary: 'ff008e97',
    water: 'ff0057ff',
  },
} as const satisfies Readonly<Record<string, Readonly<Record<string, string>>>>

export type MapShapeKind = keyof typeof toolSubtypes
export type MapShapeSubtype = keyof (typeof toolSubtypes)['line'] | keyof (typeof toolSubtypes)['area']

export const getSubtypesOfMapShapeKind = (kind: MapShapeKind) =>
  Object.keys(toolSubtypes[kind]) as readonly MapShapeSubtype[]

const colorOf = (kind: MapShapeKind, subtype: MapShapeSubtype): string =>
  (toolSubtypes[kind] as Readonly<Partial<Record<MapShapeSubtype, string>>>)[subtype] ?? toolSubtypes[kind].other

/** Returns whether an object on the map is a line or an area. Undefined if it's neither. */
export const getMapShapeKind = ({ category }: Pick<MapShape, 'category'>): MapShapeKind | undefined =>
  (['line', 'area'] as const).find(kind => kind === category.split('_')[1]?.toLowerCase())

export function getMapShapeSubtype(tool: Pick<MapShape, 'category'>): MapShapeSubtype {
  const last = tool.category.split('_').at(-1)?.toLowerCase()
  return (
    getSubtypesOfMapShapeKind(getMapShapeKind(tool) ?? 'area').find(subtype => subtype.toLowerCase() === last) ??
    'other'
  )
}

export const serializeMapShapeCategory = (kind: MapShapeKind, subtype: MapShapeSubtype): string =>
  ['MapTools', capitalize(kind), capitalize(subtype)].join('_')

interface ToolColors {
  readonly color: string
  readonly fillColor: string
}

export const getMapShapeSubtypeColors = (kind: MapShapeKind, subtype: MapShapeSubtype): ToolColors => {
  const color = colorOf(kind, subtype)
  return { color, fillColor: color }
}

/**
 * Returns the colors of a line or area. Soil areas and recorded paths have their own colors; all other lines and
 * areas have the color of their subtype.
 */
export function getMapShapeColors(tool: MapShape): ToolColors {
  const subtypeColors = getMapShapeSubtypeColors(getMapShapeKind(tool) ?? 'area', getMapShapeSubtype(tool))
  if (tool.mapToolCategory === 'soil') return { color: tool.color, fillColor: tool.fillColor ?? tool.color }
  return tool.mapToolCategory === 'trackPath' ? { ...subtypeColors, color: tool.color } : subtypeColors
}

/** Average of the points of the outline. */
export function getMapShapeCenter([ring = []]: MapShapePoints): LocationCoordinates {
  const count = Math.max(1, ring.length)
  const sum = ring.reduce((so, { lat, lon }) => ({ lat: so.lat + lat, lon: so.lon + lon }), { lat: 0, lon: 0 })
  return { lat: sum.lat / count, lon: sum.lon / count }
}
