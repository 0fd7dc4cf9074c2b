import * as z from 'zod/mini'
import { isDeepEqual } from '../../utils/is_deep_equal'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import type { LocationCoordinates } from '../location_coordinates'
import { MarkerWeatherInfoModel } from '../weather/marker_weather_info_model'
import { mapObjectColorSchema } from './argb_color'
import { MarkerImageModel } from './marker_photo_model'

const text = createOptionalSchema(z.string())

export const MarkerWeapon = defineServerEnum({
  none: 'None',
  shotgun: 'ShotGun',
  rifle: 'Rifle',
  bow: 'Bow',
  knife: 'Knife',
  spear: 'Spear',
  chainsaw: 'Chainsaw',
})
export type MarkerWeapon = (typeof MarkerWeapon.members)[number]

/** A photo that a user has added to a marker. In lists of markers, the server sends only the IDs of the photos. */
const AnyImage = z.union([
  z.pipe(
    z.string(),
    z.transform((imageId): MarkerImageModel => ({ imageId, awsKey: '' })),
  ),
  MarkerImageModel,
])

/** Local time. The server adds a UTC offset, which has no meaning. */
const wallTime = createOptionalSchema(
  z.pipe(
    z.string(),
    z.transform(written => /^[\d-]+T[\d:.]+/.exec(written)?.[0] ?? written),
  ),
)

export type MapObjectDetails = z.infer<typeof MapObjectDetails>
export const MapObjectDetails = z.object({
  estimatedAge: createOptionalSchema(roundedDownNumberSchema),
  observedDate: wallTime,
  quantity: createOptionalSchema(roundedDownNumberSchema),
  story: text,
  weight: createOptionalSchema(roundedDownNumberSchema),
  weaponUsed: MarkerWeapon.optional,
  imageInfo: createLenientListSchema(AnyImage, 'marker photo'),
})

/** The period for which a marker of the type "rain station" shows the rainfall. */
const RainStationInfo = z.object({ startDate: wallTime, endDate: wallTime })

/** A marker on the map. When the server lists all markers, it leaves out `weatherInfo` and `rainStationInfo`. */
export type MarkerModel = z.infer<typeof MarkerModel>
export const MarkerModel = z.object({
  markerId: z.string(),
  name: createSchemaWithFallback(z.string(), ''),
  color: mapObjectColorSchema,
  fillColor: mapObjectColorSchema,
  fillOpacity: createSchemaWithFallback(z.number(), 1),
  category: z.string(),
  latitude: z.number(),
  longitude: z.number(),
  weatherInfo: createOptionalSchema(MarkerWeatherInfoModel),
  rainStationInfo: createOptionalSchema(RainStationInfo),
  advancedInfo: createOptionalSchema(MapObjectDetails),
})

export const getMarkerCoordinates = ({ latitude, longitude }: MarkerModel): LocationCoordinates => ({
  lat: latitude,
  lon: longitude,
})

const orNull = (record: Readonly<Record<string, unknown>> | undefined, keys: readonly string[]) =>
  record ? Object.fromEntries(keys.map(key => [key, record[key] ?? null])) : null

export const serializeMapObjectDetails = (info: MapObjectDetails | undefined) =>
  info
    ? {
        ...orNull(info, ['estimatedAge', 'observedDate', 'quantity', 'story', 'weight']),
        weaponUsed: info.weaponUsed ? MarkerWeapon.toWire(info.weaponUsed) : null,
        imageInfo: info.imageInfo.map(({ imageId }) => imageId),
      }
    : null

/** Request body for a marker, without its ID. */
export const serializeMarker = (marker: MarkerModel) => ({
  ...orNull(marker, ['name', 'color', 'fillColor', 'fillOpacity', 'category', 'latitude', 'longitude']),
  weatherInfo: orNull(marker.weatherInfo, Object.keys(MarkerWeatherInfoModel.shape)),
  rainStationInfo: orNull(marker.rainStationInfo, ['startDate', 'endDate']),
  advancedInfo: serializeMapObjectDetails(marker.advancedInfo),
})

/** Whether two markers have the same content. Ignores their IDs and weather. */
export const isSameMarkerContent = (one: MarkerModel, other: MarkerModel): boolean => {
  const comparedFields = ({ weatherInfo, rainStationInfo, ...json }: ReturnType<typeof serializeMarker>) => json
  return isDeepEqual(comparedFields(serializeMarker(one)), comparedFields(serializeMarker(other)))
}
