import type { Season } from '../pictures/manifest'
import { between, type Random } from '../pictures/random'
import { dayMs, instantAt, minuteMs, moonPhaseAt, wallClock } from './clock'
import type { Device } from './device'
import { takesPictures } from './models'
import { type Scene, scenesFor, seasonAt } from './scenes'

type MediaType = 'CameraPhoto' | 'CameraVideo' | 'AnimatedThumbnails' | 'Panoramic180' | 'Panoramic360'

export interface Media {
  readonly guid: string
  device: Device
  readonly scene: Scene
  readonly type: MediaType
  /**
   * The time at which the item was taken. No two items of a user have the same time. Otherwise the app could miss one,
   * because it loads the items that are older than the last loaded one.
   */
  takenAt: number
  sendingMs: number
  readonly isOnDemand: boolean
  isFavorite: boolean
  hqStatus: 'NotRequested' | 'Pending' | 'Completed' | 'Failed' | 'Disabled'
  tags: readonly string[]
  isColorized: boolean
  isTrashed: boolean
  /** The state of the antler score, after the user has requested one. */
  buckScoring?: 'InProgress' | 'Completed'
  changedAt?: number
}

/** Whether the time printed at the bottom of the picture is the time at which the item was taken. */
export function isPrintedTimeTrue({ scene, takenAt, device }: Media): boolean {
  const minutes = Math.floor(wallClock(takenAt, device.timezone) / minuteMs) % 1440
  return Math.abs(minutes - scene.clock) <= 1
}

export const uploadedAt = ({ takenAt, sendingMs }: Media): number => takenAt + sendingMs

export interface MediaOptions {
  readonly devices: readonly Device[]
  readonly scenes: readonly Scene[]
  readonly count: number
  readonly now: number
  readonly random: Random
}

/** Creates the media that the devices took within the last year, newest first. */
export function createMedia({ devices, scenes, count, now, random }: MediaOptions): Media[] {
  const cameras = devices.filter(({ model, plan }) => takesPictures(model) && plan)
  const media = latestMedia(cameras, scenes, now, random)
  const activity = Array.from({ length: 365 }, (_, daysAgo) => activityOf(now - daysAgo * dayMs, random))
  const mediaPerUnit = (count - media.length) / activity.reduce((sum, share) => sum + share, 0)
  const scenesBySeason = findScenesBySeason(cameras, scenes)
  const weightedCameras = cameras.flatMap(device => Array<Device>(weightOf(device)).fill(device))
  let due = 0
  // If a day gets fewer photos and videos than planned, earlier days get the rest. If some are still left after a
  // year, the loop starts again with today.
  for (let daysAgo = 0; media.length < count && daysAgo < 730; daysAgo++) {
    due += daysAgo < 365 ? (activity[daysAgo] ?? 0) * mediaPerUnit : 0
    const dayCount = Math.min(Math.round(due), count - media.length)
    const at = now - (daysAgo % 365) * dayMs
    const dayMedia = mediaOfDay({
      at,
      now,
      weightedCameras,
      scenesByCamera: scenesBySeason[seasonAt(at)],
      count: dayCount,
      random,
    })
    due -= dayMedia.length
    media.push(...dayMedia.sort(newestFirst))
  }
  let before = Number.POSITIVE_INFINITY
  const uploads = new Set<number>()
  for (const item of media.sort(newestFirst)) {
    if (item.takenAt >= before) item.takenAt = before - 1
    before = item.takenAt
    if (isBacklog(item, now)) item.sendingMs = now - item.takenAt
    while (uploads.has(uploadedAt(item))) item.sendingMs++
    uploads.add(uploadedAt(item))
  }
  return media
}

/** Whether the item was taken while the camera had no signal. The camera uploads such items long after newer ones. */
const isBacklog = ({ device, takenAt }: Media, now: number): boolean =>
  device.traits.has('sends late') && takenAt < now - 60 * dayMs && takenAt > now - 120 * dayMs

export const newestFirst = (one: Media, other: Media): number => other.takenAt - one.takenAt

/** Returns how many media a day has compared with others. It varies a lot, and is highest in autumn. */
function activityOf(at: number, random: Random): number {
  if (random() < 0.07) return 0
  const season = { winter: 0.9, spring: 0.8, summer: 0.9, autumn: 1.7 }[seasonAt(at)]
  return season * (0.25 + random() ** 3 * 3)
}

/** Creates a few photos of the last minutes, so that the gallery starts with recent ones. */
function latestMedia(cameras: readonly Device[], scenes: readonly Scene[], now: number, random: Random): Media[] {
  return cameras
    .filter(({ traits }) => traits.has('busy'))
    .slice(0, 3)
    .flatMap((device, index) => {
      const at = now - (4 + index * 13 + random() * 5) * minuteMs
      const scene = sceneNow(device, scenes, at)
      return scene ? [newMedia(device, scene, at, random)] : []
    })
}

/** Returns the photo, video or panorama that best fits the device and the time. Undefined if there is none. */
export function sceneNow(
  device: Device,
  scenes: readonly Scene[],
  at: number,
  kind?: Scene['kind'],
): Scene | undefined {
  const wall = wallClock(at, device.timezone)
  const minutes = Math.floor(wall / minuteMs) % 1440
  const isDark = minutes < 360 || minutes >= 1140
  const hoursApart = ({ clock }: Scene) => Math.min(Math.abs(clock - minutes), 1440 - Math.abs(clock - minutes)) / 60
  const distance = (scene: Scene) => hoursApart(scene) + (scene.isNight === isDark ? 0 : 24)
  const candidates = kind
    ? scenes.filter(scene => scene.kind === kind)
    : scenes.filter(scene => scene.kind !== 'panorama')
  return scenesFor(candidates, device, seasonAt(wall)).sort((one, other) => distance(one) - distance(other))[0]
}

type ScenesByCamera = ReadonlyMap<Device, readonly Scene[]>

function findScenesBySeason(cameras: readonly Device[], scenes: readonly Scene[]): Record<Season, ScenesByCamera> {
  const withoutPanoramas = scenes.filter(({ kind }) => kind !== 'panorama')
  const scenesIn = (season: Season) =>
    new Map(
      cameras.map(device => [device, scenesFor(device.model.panorama ? scenes : withoutPanoramas, device, season)]),
    )
  return {
    winter: scenesIn('winter'),
    spring: scenesIn('spring'),
    summer: scenesIn('summer'),
    autumn: scenesIn('autumn'),
  }
}

interface Day {
  readonly at: number
  readonly now: number
  /** Cameras that take many photos are in the list several times, so that they are picked more often. */
  readonly weightedCameras: readonly Device[]
  readonly scenesByCamera: ScenesByCamera
  readonly count: number
  readonly random: Random
}

/**
 * Creates the photos and videos of a day. Each picture shows a time and a moon phase. It is only used at that time of
 * day, and more often on days with that moon phase.
 */
function mediaOfDay({ at: day, now, weightedCameras, scenesByCamera, count, random }: Day): Media[] {
  const media: Media[] = []
  const seen = new Map<Device, Scene[]>()
  const moon = moonPhaseAt(day)
  for (let tries = 0; media.length < count && tries < count * 4; tries++) {
    const device = weightedCameras[Math.floor(random() * weightedCameras.length)]
    const scenes = device && scenesByCamera.get(device)
    const scene = scenes?.[Math.floor(random() * scenes.length)]
    if (!device || !scene || random() > likelihoodOf(scene, moon) || seen.get(device)?.includes(scene)) continue
    seen.set(device, [...(seen.get(device) ?? []), scene])
    const midnight = Math.floor(wallClock(day, device.timezone) / dayMs) * dayMs
    let at = instantAt(midnight + scene.clock * minuteMs, device.timezone) + random() * 40_000
    const burst = scene.kind === 'photo' ? 1 + Math.floor(random() ** 2 * 4) : 1
    for (let shot = 0; shot < burst && media.length < count; shot++) {
      if (at > Math.min(now, lastUploadOf(device)) || at < device.onboardedAt) break
      media.push(newMedia(device, scene, at, random))
      at += between(random, 1500, 6000)
    }
  }
  return media
}

/**
 * Returns the time of the last photo that a camera has sent. After its plan has expired, a camera sends no more
 * photos.
 */
const lastUploadOf = ({ plan, lastSyncAt }: Device) =>
  plan?.status === 'Reactivation' ? Math.min(plan.expiresAt, lastSyncAt) : lastSyncAt

function likelihoodOf({ kind, moonPhase }: Scene, moon: number): number {
  if (kind !== 'photo') return 1
  const difference = Math.abs(moonPhase - moon)
  return 1 / (1 + Math.min(difference, 8 - difference))
}

const weightOf = ({ traits }: Device) => (traits.has('busy') ? 12 : traits.has('quiet') ? 1 : 3)

/** Estimates how many photos each camera has sent this month. The media can't be counted, as they are created later. */
export function countMonth({ devices, count }: Pick<MediaOptions, 'devices' | 'count'>): void {
  const cameras = devices.filter(({ model }) => takesPictures(model))
  const weights = cameras.reduce((sum, camera) => sum + weightOf(camera), 0)
  for (const camera of cameras) {
    const { plan } = camera
    if (!plan || plan.photosLeft === 0) continue
    const sent = Math.round(((count / 12) * weightOf(camera)) / weights)
    if (plan.photosLeft !== null) plan.photosLeft = Math.max(1, plan.photosLeft + plan.photosUsed - sent)
    plan.photosUsed = sent
  }
}

const newMedia = (device: Device, scene: Scene, at: number, random: Random, isOnDemand?: boolean): Media => ({
  guid: newGuid(random),
  device,
  scene,
  type: typeOf(device, scene, random),
  takenAt: Math.floor(at),
  sendingMs: Math.floor(between(random, 20_000, 140_000)),
  isOnDemand: isOnDemand ?? random() < 0.03,
  isFavorite: random() < 0.04 && scene.subjects.length > 0,
  hqStatus: random() < 0.1 && scene.kind === 'photo' ? 'Completed' : 'NotRequested',
  tags: scene.tags,
  isColorized: random() < 0.5 && colorizedOf(scene) !== undefined,
  isTrashed: false,
})

/** Creates an item that arrives now. A video is a whole one, never a series of still images. */
export function newArrival(device: Device, scene: Scene, at: number, isOnDemand: boolean): Media {
  const item = newMedia(device, scene, at, Math.random, isOnDemand)
  return { ...item, sendingMs: 0, type: scene.kind === 'video' ? 'CameraVideo' : item.type }
}

/** Returns the file of the colorized version of a night photo. Undefined if there is none. */
export function colorizedOf({ pictures: [picture] }: Scene): string | undefined {
  return picture?.kind === 'photo' ? picture.colorized : undefined
}

function typeOf({ model }: Device, { kind }: Scene, random: Random): MediaType {
  if (kind === 'panorama') return model.panorama ?? 'Panoramic360'
  if (kind === 'video') return random() < 0.3 ? 'AnimatedThumbnails' : 'CameraVideo'
  return 'CameraPhoto'
}

const newGuid = (random: Random): string => `${eightDigits(random)}-3d29-41d3-9c28-9858${eightDigits(random)}`

const eightDigits = (random: Random): string =>
  Math.floor(random() * 2 ** 32)
    .toString(16)
    .padStart(8, '0')
