import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { ScoreRecognitionStatus } from './antler_score_status'
import { Device } from './gallery_item_device'
import { ImageDirection } from './photo_compass_direction'

export const MediaType = defineServerEnum({
  animatedThumbnails: 'AnimatedThumbnails',
  cameraVideo: 'CameraVideo',
  cameraPhoto: 'CameraPhoto',
  panoramic360: 'Panoramic360',
  panoramic180: 'Panoramic180',
})
export type MediaType = (typeof MediaType.members)[number]

const HqPhotoState = defineServerEnum({
  notRequested: 'NotRequested',
  pending: 'Pending',
  completed: 'Completed',
  failed: 'Failed',
  disabled: 'Disabled',
})

const ItemSource = defineServerEnum({ device: 'Device', mobile: 'MobileApp', unknown: 'unknown' })

export const PressureTendency = defineServerEnum({
  steady: 'Steady',
  falling: 'Falling',
  rising: 'Rising',
  unknown: 'unknown',
})
export type PressureTendency = (typeof PressureTendency.members)[number]

export const MoonPhase = defineServerEnum({
  newMoon: 'NewMoon',
  waxingCrescent: 'WaxingCrescent',
  firstQuarter: 'FirstQuarter',
  waxingGibbous: 'WaxingGibbous',
  fullMoon: 'FullMoon',
  waningGibbous: 'WaningGibbous',
  lastQuarter: 'LastQuarter',
  waningCrescent: 'WaningCrescent',
})
export type MoonPhase = (typeof MoonPhase.members)[number]

/**
 * URLs of the parts of a panorama, or the URL of a photo. A missing URL becomes an empty string, so that the other
 * URLs keep their index.
 */
const urls = z.readonly(
  z.array(
    z.pipe(
      z.nullish(z.string()),
      z.transform(url => url ?? ''),
    ),
  ),
)

/** An invalid time, as from a camera with a wrong clock, counts as missing instead of making the item invalid. */
const captureTime = z.catch(createOptionalSchema(z.iso.datetime({ offset: true, local: true })), () => undefined)

export const ImageTagModel = z.object({
  name: z.string(),
  imageGuid: createOptionalSchema(z.string()),
  tagId: createOptionalSchema(roundedDownNumberSchema),
})
export type ImageTagModel = z.infer<typeof ImageTagModel>

/** An animal recognized on a photo. */
export const TagBoxModel = z.object({
  /** Left, top, right and bottom, in pixels of the analyzed photo. */
  coordinates: z.array(z.number()),
  tag: createOptionalSchema(ImageTagModel),
  /** For a panorama: the zone (one of the camera's directions) in which the animal is visible. */
  imageZone: createOptionalSchema(roundedDownNumberSchema),
  recognitionProducer: createOptionalSchema(roundedDownNumberSchema),
  scoreRecognitionStatus: ScoreRecognitionStatus.or('notApplicable'),
})
export type TagBoxModel = z.infer<typeof TagBoxModel>

/**
 * A photo, video or panorama. Times are ISO strings with the camera's UTC offset. Parses responses and stored items.
 */
export const GalleryItemModel = z.object({
  imageGuid: z.string(),
  deviceId: roundedDownNumberSchema,
  /** Unknown types count as photos. */
  type: MediaType.optionalOr('cameraPhoto'),
  imageSource: ItemSource.or('unknown'),
  device: createOptionalSchema(Device),
  /** The camera, if it was removed from the account. */
  detachedDevice: createOptionalSchema(Device),
  deviceName: createOptionalSchema(z.string()),

  /** URLs of the photo, or of each part of a panorama. For a video, the first one is the video file. */
  imageUrls: urls,
  thumbnailUrls: createOptionalSchema(urls),
  hqImageUrls: createOptionalSchema(urls),
  colorizedImageUrls: createOptionalSchema(urls),
  enhancedColorizedImageUrls: createOptionalSchema(urls),
  imageUrl: createOptionalSchema(z.string()),
  thumbnailUrl: createOptionalSchema(z.string()),
  hqImageUrl: createOptionalSchema(z.string()),
  colorizedImageUrl: createOptionalSchema(z.string()),
  enhancedColorizedImageUrl: createOptionalSchema(z.string()),
  filename: createOptionalSchema(z.string()),
  fileExtension: createOptionalSchema(z.string()),

  createdDateTime: captureTime,
  uploadedTime: createOptionalSchema(z.string()),
  lastUpdatedTime: createOptionalSchema(z.string()),

  isFavorite: createOptionalSchema(z.boolean()),
  isOnDemand: createOptionalSchema(z.boolean()),
  isGrayscale: createSchemaWithFallback(z.boolean(), false),
  /** Whether the high-quality version is a 4K photo. */
  is4KSupported: createSchemaWithFallback(z.boolean(), false),
  hqPhotoStatus: HqPhotoState.or('disabled'),
  description: createOptionalSchema(z.string()),

  latitude: createOptionalSchema(z.number()),
  longitude: createOptionalSchema(z.number()),
  moonPhase: MoonPhase.optional,
  /** Air temperature in °F. */
  temperature: createOptionalSchema(z.number()),
  /** Wind speed in mph. */
  wind: createOptionalSchema(z.number()),
  /** Direction that the wind comes from, in degrees. */
  windDirection: createOptionalSchema(z.number()),
  /** Air pressure in inches of mercury. */
  pressure: createOptionalSchema(z.number()),
  pressureTendency: PressureTendency.or('unknown'),

  /** Zone from 1 to 6 whose motion sensor triggered the panorama. */
  pirZone: createOptionalSchema(roundedDownNumberSchema),
  imageDirections: z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(wires => (wires ?? []).flatMap(wire => ImageDirection.fromWire(wire) ?? [])),
  ),
  imageTags: createLenientListSchema(ImageTagModel, 'tag'),
  /** Undefined until the item's details are loaded. */
  animalRecognitionResults: z.pipe(
    z.nullish(createLenientListSchema(TagBoxModel, 'tag box')),
    z.transform(boxes => boxes ?? undefined),
  ),
})
export type GalleryItemModel = Readonly<z.infer<typeof GalleryItemModel>>
