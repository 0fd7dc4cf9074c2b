import type { Box } from '../pictures/manifest'
import { dayMs, isoIn } from './clock'
import { deviceReference } from './device'
import { colorizedOf, isPrintedTimeTrue, type Media, uploadedAt } from './media'
import { tagNames } from './scenes'
import type { User } from './user'

/** Returns the URL for a path on the media host. */
export type Link = (path: string) => string

type Variant = 'image' | 'thumbnail' | 'colorized' | 'hq'

export const moonPhases = [
  'NewMoon',
  'WaxingCrescent',
  'FirstQuarter',
  'WaxingGibbous',
  'FullMoon',
  'WaningGibbous',
  'LastQuarter',
  'WaningCrescent',
]
/** The server's names for directions, clockwise from north. */
const directions = [
  'North',
  'North_NorthEast',
  'NorthEast',
  'East_NorthEast',
  'East',
  'East_SouthEast',
  'SouthEast',
  'South_SouthEast',
  'South',
  'South_SouthWest',
  'SouthWest',
  'West_SouthWest',
  'West',
  'West_NorthWest',
  'NorthWest',
  'North_NorthWest',
]

interface Zones {
  /** The zone (one of the camera's directions) whose motion sensor triggered the panorama. */
  readonly pirZone: number | null
  /**
   * The numbers of the zones that the photo or panorama shows, from left to right. Each zone has its own image file.
   */
  readonly zones: readonly number[]
  /** Returns which part of the simulated scene is visible in a zone. The parts are numbered from 1. */
  readonly partOf: (zone: number) => number
}

const wrapZone = (number: number) => ((number + 5) % 6) + 1

function zonesOf({ type, device, takenAt, scene }: Media): Zones {
  // A video appears as a series of three still images until the user requests the video itself.
  if (type === 'AnimatedThumbnails') return { pirZone: null, zones: [1, 2, 3], partOf: still => still }
  if (type !== 'Panoramic180' && type !== 'Panoramic360') return { pirZone: null, zones: [1], partOf: () => 1 }
  const busiest =
    1 +
    Math.max(
      0,
      scene.pictures.findIndex(({ subjects }) => subjects.length > 0),
    )
  if (type === 'Panoramic360') return { pirZone: busiest, zones: [1, 2, 3, 4, 5, 6], partOf: zone => zone }
  const pirZone = device.model.code === '528' ? 2 : 1 + (takenAt % 6)
  return {
    pirZone,
    zones: [-1, 0, 1].map(beside => wrapZone(pirZone + beside)),
    partOf: zone => wrapZone(zone - pirZone + busiest + 6),
  }
}

export function mediaToJson(media: Media, user: User, link: Link) {
  const { device, scene, guid, takenAt, type, hqStatus } = media
  const { pirZone, zones, partOf } = zonesOf(media)
  const urls = (variant: Variant) => zones.map(zone => link(pathOf(media, variant, partOf(zone))))
  const imageUrls = urls('image')
  const thumbnailUrls = urls('thumbnail')
  const hqImageUrls = hqStatus === 'Completed' ? urls('hq').slice(0, scene.kind === 'video' ? 1 : undefined) : []
  const colorizedImageUrls = media.isColorized ? urls('colorized') : []
  const iso = (at: number) => isoIn(device.timezone, at)
  return {
    imageGuid: guid,
    colorizedImageUrl: colorizedImageUrls[0] ?? null,
    imageUrl: imageUrls[0],
    imageUrls,
    thumbnailUrls,
    thumbnailUrl: thumbnailUrls[0],
    deviceId: device.id,
    device: deviceReference(device, user),
    moonPhase: moonPhases[scene.moonPhase],
    createdDateTime: iso(takenAt),
    filename: `QC_${String(takenAt % 10_000).padStart(4, '0')}`,
    description: null,
    temperature: scene.temperatureF,
    isOnDemand: media.isOnDemand,
    ...weatherAt(takenAt),
    isFavorite: media.isFavorite,
    hqPhotoStatus: hqStatus,
    hqImageUrl: hqImageUrls[0] ?? null,
    type,
    imageSource: 'Device',
    latitude: device.latitude,
    longitude: device.longitude,
    imageTags: media.tags.map((name, index) => ({ imageGuid: guid, tagId: index + 1, name })),
    deviceName: device.name,
    uploadedTime: iso(uploadedAt(media)),
    pirZone,
    imageDirections: pirZone ? zones.map(zone => directionAt((device.rotateAngle ?? 0) + (zone - 1) * 60)) : [],
    hqImageUrls,
    colorizedImageUrls,
    lastUpdatedTime: iso(media.changedAt ?? uploadedAt(media)),
    fileExtension: type === 'CameraVideo' ? extensionOf(media) : 'jpg',
    is4KSupported: device.model.typeName.includes('4K'),
    // The app offers to colorize grayscale photos. So a photo only counts as grayscale if it has a colorized version.
    isGrayscale: scene.isNight && colorizedOf(scene) !== undefined,
  }
}

/**
 * Returns the path of a file on the media host. In a panorama, the number after the underscore tells the app which
 * part the file contains.
 */
export function pathOf(media: Media, variant: Variant, part = 1): string {
  const { guid, device, scene, type } = media
  const isVideo = variant === 'hq' ? scene.kind === 'video' : variant === 'image' && type === 'CameraVideo'
  const bar = !isVideo && scene.kind !== 'panorama' && !isPrintedTimeTrue(media) ? '-without-bar' : ''
  return `media/${device.id}/${scene.name}/${variant}${bar}/${guid}_${part}.${isVideo ? extensionOf(media) : 'jpg'}`
}

/** The only sample video that also exists as AVI. The oldest cameras use this format, which browsers can't play. */
const sceneWithAvi = 'trail_video_01'

function extensionOf({ scene: { name, pictures }, device, type }: Media): string {
  if (name === sceneWithAvi && type === 'CameraVideo' && device.model.code.startsWith('3')) return 'avi'
  return pictures[0]?.file.split('.').at(-1) ?? ''
}

export const directionAt = (angle: number) => directions[Math.round((angle % 360) / 22.5) % 16]

/** Pixels of a photo in normal quality. */
const photoSize = { width: 1920, height: 1080 }
const panoramaPartSize = { width: 640, height: 360 }

export function boxesOf(media: Media) {
  const { scene, guid } = media
  if (scene.kind === 'video') return []
  const { width, height } = scene.kind === 'panorama' ? panoramaPartSize : photoSize
  const corners = (box: Box) => [
    box.x * width,
    box.y * height,
    (box.x + box.width) * width,
    (box.y + box.height) * height,
  ]
  const { zones, partOf } = zonesOf(media)
  return zones.flatMap(zone =>
    (scene.pictures[partOf(zone) - 1]?.subjects ?? []).flatMap(({ animal, each }) =>
      each.map(box => ({
        coordinates: corners(box).map(Math.round),
        tag: { imageGuid: guid, tagId: scene.tags.indexOf(tagNames[animal]) + 1, name: tagNames[animal] },
        imageZone: zone,
        recognitionProducer: 1,
        scoreRecognitionStatus: (animal === 'whiteTailBuck' && media.buckScoring) || 'NotApplicable',
      })),
    ),
  )
}

/**
 * Returns wind (miles per hour, degrees) and pressure (inches of mercury), which change as fronts pass every few days.
 */
export function weatherAt(at: number) {
  const front = Math.sin(at / (1.1 * dayMs)) + Math.sin(at / (0.37 * dayMs)) / 2
  const isFalling = Math.cos(at / (1.1 * dayMs))
  return {
    windDirection: Math.floor((((at / dayMs) * 47) % 360) + front * 10 + 360) % 360,
    wind: Math.round(Math.abs(front) * 90) / 10,
    pressure: Math.round((29.95 + front * 0.3) * 100) / 100,
    pressureTendency: Math.abs(isFalling) < 0.3 ? 'Steady' : isFalling < 0 ? 'Falling' : 'Rising',
  }
}
