import type { Season } from '../pictures/manifest'
import { between, type Random } from '../pictures/random'
import { dayMs, instantAt, minuteMs, moonPhaseAt, wallClock } from './clock'
import type { Device } from './device'
import { takesPictures } from './models'
import { type Scene, scenesFor, seasonAt } from './scenes'

export type MediaType = 'CameraPhoto' | 'CameraVideo' | 'AnimatedThumbnails' | 'Panoramic180' | 'Panoramic360'

export interface Media {
  readonly guid: string
  device: Device
  readonly scene: Scene
  readonly type: MediaType
  /** No two of a user are the same, nor are the times of upload: a page can go on where another ended. */
  takenAt: number
  sendingMs: number
  readonly isOnDemand: boolean
  isFavorite: boolean
  hqStatus: 'NotRequested' | 'Pending' | 'Completed' | 'Failed' | 'Disabled'
  tags: readonly string[]
  isColorized: boolean
  isTrashed: boolean
  /** How far the measuring of the buck's antlers is, once somebody has asked for it. */
  buckScoring?: 'InProgress' | 'Completed'
  changedAt?: number
}

/** Whether the picture's information bar shows the time at which it was taken. */
export function isPrintedTimeTrue({ scene, takenAt, device }: Media): boolean {
  const minutes = Math.floor(wallClock(takenAt, device.timezone) / minuteMs) % 1440
  return Math.abs(minutes - scene.clock) <= 1
}

export const uploadedAt = ({ takenAt, sendingMs }: Media): number => takenAt + sendingMs

export interface Order {
  readonly devices: readonly Device[]
  readonly scenes: readonly Scene[]
  readonly count: number
  readonly now: number
  readonly random: Random
}

/** What the devices took within the last year, newest first. */
export function takeMedia({ devices, scenes, count, now, random }: Order): Media[] {
  const cameras = devices.filter(({ model, plan }) => takesPictures(model) && plan)
  const media = latestMedia(cameras, scenes, now, random)
  const busyness = Array.from({ length: 365 }, (_, daysAgo) => busynessOf(now - daysAgo * dayMs, random))
  const perShare = (count - media.length) / busyness.reduce((sum, share) => sum + share, 0)
  const views = viewsBySeason(cameras, scenes)
  const wheel = cameras.flatMap(device => Array<Device>(weightOf(device)).fill(device))
  let owed = 0
  // What a day could not hold, an older one takes; twice round is more than enough.
  for (let daysAgo = 0; media.length < count && daysAgo < 730; daysAgo++) {
    owed += daysAgo < 365 ? (busyness[daysAgo] ?? 0) * perShare : 0
    const wanted = Math.min(Math.round(owed), count - media.length)
    const at = now - (daysAgo % 365) * dayMs
    const taken = mediaOfDay({ at, now, wheel, views: views[seasonAt(at)], wanted, random })
    owed -= taken.length
    media.push(...taken.sort(newestFirst))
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

/** Some cameras have no signal for weeks. The photos of that time come long after newer ones: only just now. */
const isBacklog = ({ device, takenAt }: Media, now: number): boolean =>
  device.traits.has('sends late') && takenAt < now - 60 * dayMs && takenAt > now - 120 * dayMs

export const newestFirst = (one: Media, other: Media): number => other.takenAt - one.takenAt

/** Some days hardly anything moves, on others everything does. Autumn is the best time. */
function busynessOf(at: number, random: Random): number {
  if (random() < 0.07) return 0
  const season = { winter: 0.9, spring: 0.8, summer: 0.9, autumn: 1.7 }[seasonAt(at)]
  return season * (0.25 + random() ** 3 * 3)
}

/** The first page is worth looking at whenever the cloud starts: a few pictures of the last minutes. */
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

/** The picture whose light fits the hour best. */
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
  const seen = kind ? scenes.filter(scene => scene.kind === kind) : scenes.filter(scene => scene.kind !== 'panorama')
  return scenesFor(seen, device, seasonAt(wall)).sort((one, other) => distance(one) - distance(other))[0]
}

type Views = ReadonlyMap<Device, readonly Scene[]>

function viewsBySeason(cameras: readonly Device[], scenes: readonly Scene[]): Record<Season, Views> {
  const plain = scenes.filter(({ kind }) => kind !== 'panorama')
  const viewsIn = (season: Season) =>
    new Map(cameras.map(device => [device, scenesFor(device.model.panorama ? scenes : plain, device, season)]))
  return { winter: viewsIn('winter'), spring: viewsIn('spring'), summer: viewsIn('summer'), autumn: viewsIn('autumn') }
}

interface Day {
  readonly at: number
  readonly now: number
  /** Each camera as often as it is busy. */
  readonly wheel: readonly Device[]
  readonly views: Views
  readonly wanted: number
  readonly random: Random
}

/** Cameras see their site's pictures at the time that these show, those of the night's moon more often. */
function mediaOfDay({ at: day, now, wheel, views, wanted, random }: Day): Media[] {
  const media: Media[] = []
  const seen = new Map<Device, Scene[]>()
  const moon = moonPhaseAt(day)
  for (let tries = 0; media.length < wanted && tries < wanted * 4; tries++) {
    const device = wheel[Math.floor(random() * wheel.length)]
    const scenes = device && views.get(device)
    const scene = scenes?.[Math.floor(random() * scenes.length)]
    if (!device || !scene || random() > likelihoodOf(scene, moon) || seen.get(device)?.includes(scene)) continue
    seen.set(device, [...(seen.get(device) ?? []), scene])
    const midnight = Math.floor(wallClock(day, device.timezone) / dayMs) * dayMs
    let at = instantAt(midnight + scene.clock * minuteMs, device.timezone) + random() * 40_000
    const burst = scene.kind === 'photo' ? 1 + Math.floor(random() ** 2 * 4) : 1
    for (let shot = 0; shot < burst && media.length < wanted; shot++) {
      if (at > Math.min(now, sentUntil(device)) || at < device.onboardedAt) break
      media.push(newMedia(device, scene, at, random))
      at += between(random, 1500, 6000)
    }
  }
  return media
}

/** Without a plan a camera goes on, but sends nothing. */
const sentUntil = ({ plan, lastSyncAt }: Device) =>
  plan?.status === 'Reactivation' ? Math.min(plan.expiresAt, lastSyncAt) : lastSyncAt

function likelihoodOf({ kind, moonPhase }: Scene, moon: number): number {
  if (kind !== 'photo') return 1
  const apart = Math.abs(moonPhase - moon)
  return 1 / (1 + Math.min(apart, 8 - apart))
}

const weightOf = ({ traits }: Device) => (traits.has('busy') ? 12 : traits.has('quiet') ? 1 : 3)

/** What each camera has sent this month, by how busy it is: the media themselves are made when they are asked for. */
export function countMonth({ devices, count }: Pick<Order, 'devices' | 'count'>): void {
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

export const newMedia = (device: Device, scene: Scene, at: number, random: Random, isOnDemand?: boolean): Media => ({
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

/** The file of a night picture with its colours guessed, where there is one. */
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
