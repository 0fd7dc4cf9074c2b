import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum, withDefault } from '../json'
import { Device } from './device'

export const MediaType = wireEnum({
  animatedThumbnails: 'AnimatedThumbnails',
  cameraVideo: 'CameraVideo',
  cameraPhoto: 'CameraPhoto',
  panoramic360: 'Panoramic360',
  panoramic180: 'Panoramic180',
})
export type MediaType = (typeof MediaType.members)[number]

/** How far the request for the better version of an item has come. */
export const HqPhotoState = wireEnum({
  notRequested: 'NotRequested',
  pending: 'Pending',
  completed: 'Completed',
  failed: 'Failed',
  disabled: 'Disabled',
})
export type HqPhotoState = (typeof HqPhotoState.members)[number]

export const ItemSource = wireEnum({ device: 'Device', mobile: 'MobileApp', unknown: 'unknown' })
export type ItemSource = (typeof ItemSource.members)[number]

export const PressureTendency = wireEnum({
  steady: 'Steady',
  falling: 'Falling',
  rising: 'Rising',
  unknown: 'unknown',
})
export type PressureTendency = (typeof PressureTendency.members)[number]

export const MoonPhase = wireEnum({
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

/** Where a part of a panorama looks. */
export const ImageDirection = wireEnum({
  north: 'North',
  northNortheast: 'North_NorthEast',
  northeast: 'NorthEast',
  eastNortheast: 'East_NorthEast',
  east: 'East',
  eastSoutheast: 'East_SouthEast',
  southeast: 'SouthEast',
  southSoutheast: 'South_SouthEast',
  south: 'South',
  southSouthwest: 'South_SouthWest',
  southwest: 'SouthWest',
  westSouthwest: 'West_SouthWest',
  west: 'West',
  westNorthwest: 'West_NorthWest',
  northwest: 'NorthWest',
  northNorthwest: 'North_NorthWest',
  unknown: 'unknown',
})
export type ImageDirection = (typeof ImageDirection.members)[number]

export const ScoreRecognitionStatus = wireEnum({
  inProgress: 'InProgress',
  completed: 'Completed',
  failed: 'Failed',
  notApplicable: 'NotApplicable',
})
export type ScoreRecognitionStatus = (typeof ScoreRecognitionStatus.members)[number]

/** Addresses by position; an empty text stands where there is none. */
const urls = z.readonly(
  z.array(
    z.pipe(
      z.nullish(z.string()),
      z.transform(url => url ?? ''),
    ),
  ),
)

/** One that makes no sense counts as missing: a camera's broken clock must not spoil the list. */
const captureTime = z.catch(optional(z.iso.datetime({ offset: true, local: true })), () => undefined)

export const ImageTagModel = z.object({
  name: z.string(),
  imageGuid: optional(z.string()),
  tagId: optional(whole),
})
export type ImageTagModel = z.infer<typeof ImageTagModel>

/** An animal that the cloud has found on a picture. */
export const TagBoxModel = z.object({
  /** Left, top, right and bottom, in pixels of the picture as it was analysed. */
  coordinates: z.array(z.number()),
  tag: optional(ImageTagModel),
  /** The zone of a panorama that it was found in. */
  imageZone: optional(whole),
  recognitionProducer: optional(whole),
  scoreRecognitionStatus: ScoreRecognitionStatus.or('notApplicable'),
})
export type TagBoxModel = z.infer<typeof TagBoxModel>

/**
 * One photo, video or panorama in the cloud. Times are ISO texts with the camera's offset. Reads the cloud's JSON and
 * what the app has stored of it.
 */
export const GalleryItemModel = z.object({
  imageGuid: z.string(),
  deviceId: whole,
  /** Unknown kinds are shown as photos. */
  type: MediaType.optionalOr('cameraPhoto'),
  imageSource: ItemSource.or('unknown'),
  device: optional(Device),
  /** The camera, when the account doesn't have it any more. */
  detachedDevice: optional(Device),
  deviceName: optional(z.string()),

  /** One for each part of a panorama; a video's file comes first. */
  imageUrls: urls,
  thumbnailUrls: optional(urls),
  hqImageUrls: optional(urls),
  colorizedImageUrls: optional(urls),
  enhancedColorizedImageUrls: optional(urls),
  imageUrl: optional(z.string()),
  thumbnailUrl: optional(z.string()),
  hqImageUrl: optional(z.string()),
  colorizedImageUrl: optional(z.string()),
  enhancedColorizedImageUrl: optional(z.string()),
  filename: optional(z.string()),
  fileExtension: optional(z.string()),

  createdDateTime: captureTime,
  uploadedTime: optional(z.string()),
  lastUpdatedTime: optional(z.string()),

  isFavorite: optional(z.boolean()),
  isOnDemand: optional(z.boolean()),
  isGrayscale: withDefault(z.boolean(), false),
  /** The better version is a 4K picture. */
  is4KSupported: withDefault(z.boolean(), false),
  hqPhotoStatus: HqPhotoState.or('disabled'),
  description: optional(z.string()),

  latitude: optional(z.number()),
  longitude: optional(z.number()),
  moonPhase: MoonPhase.optional,
  /** In °F. */
  temperature: optional(z.number()),
  /** In mph. */
  wind: optional(z.number()),
  /** In degrees, where it comes from. */
  windDirection: optional(z.number()),
  /** In inHg. */
  pressure: optional(z.number()),
  pressureTendency: PressureTendency.or('unknown'),

  /** The zone from 1 to 6 whose sensor set off a panorama. */
  pirZone: optional(whole),
  imageDirections: z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(wires => (wires ?? []).flatMap(wire => ImageDirection.fromWire(wire) ?? [])),
  ),
  imageTags: listOf(ImageTagModel, 'tag'),
  /** Comes with an item's details only. */
  animalRecognitionResults: z.pipe(
    z.nullish(listOf(TagBoxModel, 'tag box')),
    z.transform(boxes => boxes ?? undefined),
  ),
})
export type GalleryItemModel = Readonly<z.infer<typeof GalleryItemModel>>
