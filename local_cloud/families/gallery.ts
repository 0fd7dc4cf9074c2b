import { forUsers, ok, ownState, Refusal, type UserCall } from '../family'
import { devicesOf } from '../world/device'
import { colorizedOf, type Media, uploadedAt } from '../world/media'
import { type FilterRequest, filterMedia, isByUpload } from '../world/media_filter'
import { boxesOf, type Link, mediaToJson, pathOf } from '../world/media_json'
import { tagNames } from '../world/scenes'
import { deviceOf } from './devices'

const files = 'file-manager'

/** Returns a function that makes links to media: signed URLs that expire, or short paths that need the media token. */
export function linksFor({ cloud, headers }: UserCall, areShort: boolean): Link {
  if (areShort) return path => path
  const host = `http://${(headers.host ?? 'localhost').replace(/:\d+$/, '')}:${cloud.mediaPort}`
  return path => `${host}/${path}?${cloud.sessions.sign(`/${path}`)}`
}

/** Returns the media that the user can see and that match the filter in the request body. */
export function findMedia(call: UserCall, request = (call.body ?? {}) as FilterRequest): Media[] {
  const { cloud, user } = call
  return filterMedia(cloud.world.media, devicesOf(user, cloud.world.devices), user, request)
}

/** Returns the item with this guid. Throws a `Refusal` if the user can't see it. */
export function mediaOf(call: UserCall, guid = call.values.guid): Media {
  const item = call.cloud.world.media.find(media => media.guid === guid)
  const isVisible = item && devicesOf(call.user, call.cloud.world.devices).includes(item.device)
  if (!isVisible) throw new Refusal(400, 'InvalidValue')
  return item
}

/**
 * Returns the next chunk of the matching media. In version 6, the request says how many items to skip. In later
 * versions, it contains the time of the last loaded item instead, and the number is ignored.
 */
function chunk(call: UserCall, version: 6 | 7 | 8) {
  const request = (call.body ?? {}) as FilterRequest
  const all = findMedia(call, request)
  const cursor = isByUpload(request) ? request.uploadedDateTime : request.createdDateTime
  const timeOf = isByUpload(request) ? uploadedAt : ({ takenAt }: Media) => takenAt
  const isRemaining = (item: Media) => !cursor || timeOf(item) < Date.parse(cursor)
  const remaining = version === 6 ? all.slice(request.skipCount ?? 0) : all.filter(isRemaining)
  const link = linksFor(call, version === 8)
  const images = remaining.slice(0, request.takeCount ?? 50).map(item => mediaToJson(item, call.user, link))
  return ok({ images, pageNumber: 0 })
}

const countsKeptForMs = 5 * 60_000
const cachedCounts = ownState(() => new Map<string, { readonly count: number; readonly at: number }>())

/**
 * Counts the matching media. Keeps the number for some minutes, even if media are added or deleted meanwhile. Requests
 * with `ignoreCache` get the current number, but don't replace the one that is kept.
 */
function countMedia(call: UserCall) {
  const count = () => findMedia(call).length
  if (call.query.get('ignoreCache') === 'true') return ok(count())
  const counts = cachedCounts(call)
  const key = JSON.stringify([call.user.email, call.body])
  const cached = counts.get(key)
  const current = cached && Date.now() - cached.at < countsKeptForMs ? cached : { count: count(), at: Date.now() }
  counts.set(key, current)
  return ok(current.count)
}

function latest(call: UserCall, areShort: boolean) {
  const link = linksFor(call, areShort)
  const newest = new Map<Media['device'], Media>()
  for (const item of findMedia(call, {})) if (!newest.has(item.device)) newest.set(item.device, item)
  return ok([...newest.values()].map(item => mediaToJson(item, call.user, link)))
}

function latestPanorama(call: UserCall, areShort: boolean) {
  const device = deviceOf(call)
  const type = call.query.get('searchType') === 'Type180' ? 'Panoramic180' : 'Panoramic360'
  const item = findMedia(call, { physicalDeviceIdentifier: [device.key] }).find(media => media.type === type)
  const json = item && mediaToJson(item, call.user, linksFor(call, areShort))
  return ok({
    deviceId: device.id,
    deviceName: device.name,
    thumbnailUrls: json?.thumbnailUrls ?? [],
    imageUrls: json?.imageUrls ?? [],
    hqImageUrls: json?.hqImageUrls ?? [],
    colorizedImageUrls: [],
    enhancedColorizedImageUrls: [],
  })
}

/**
 * Returns a single item. Unlike items in lists, it includes the boxes around recognized animals. Only panoramas have
 * lists of URLs for their other versions.
 */
function singleItem(call: UserCall, areShort: boolean) {
  const item = mediaOf(call)
  const json = mediaToJson(item, call.user, linksFor(call, areShort))
  const isPanorama = item.scene.kind === 'panorama'
  return ok({
    ...json,
    hqImageUrls: isPanorama ? json.hqImageUrls : undefined,
    colorizedImageUrls: isPanorama ? json.colorizedImageUrls : undefined,
    animalRecognitionResults: boxesOf(item),
  })
}

const boxes = (call: UserCall, guids: readonly string[]) =>
  ok(Object.fromEntries(guids.map(guid => [guid, boxesOf(mediaOf(call, guid))])))

/** Endpoints that read media. The newest version of each returns short paths instead of signed URLs. */
export default forUsers({
  [`POST /api/v6/${files}/images`]: call => chunk(call, 6),
  [`POST /api/v7/${files}/images`]: call => chunk(call, 7),
  [`POST /api/v8/${files}/images`]: call => chunk(call, 8),
  [`POST /api/v6/${files}/images-list`]: call => chunk(call, 6),
  [`POST /api/v7/${files}/images-list`]: call => chunk(call, 7),
  [`POST /api/v8/${files}/images-list`]: call => chunk(call, 8),
  [`POST /api/v3/${files}/images/count`]: countMedia,
  [`GET /api/v3/${files}/images/latest`]: call => latest(call, false),
  [`GET /api/v4/${files}/images/latest`]: call => latest(call, true),
  [`GET /api/v3/${files}/images/latest/:device/panoramic`]: call => latestPanorama(call, false),
  [`GET /api/v4/${files}/images/latest/:device/panoramic`]: call => latestPanorama(call, true),
  [`POST /api/v2/${files}/images/animal-recognition`]: call =>
    boxes(
      call,
      (call.body as { imageGuid: string }[]).map(({ imageGuid }) => imageGuid),
    ),
  [`GET /api/v2/${files}/images/animal-recognition`]: call => boxes(call, call.query.getAll('imageGuids[]')),
  [`GET /api/v2/${files}/images/:guid`]: call => singleItem(call, false),
  [`GET /api/v3/${files}/images/:guid`]: call => singleItem(call, true),
  [`GET /api/v2/${files}/images/:guid/:device`]: call => singleItem(call, false),
  [`GET /api/v3/${files}/images/:guid/:device`]: call => singleItem(call, true),
  [`GET /api/v3/${files}/images/:guid/on-demand-colorize`]: call => colorize(call),
  [`GET /api/v3/${files}/images/:guid/:device/on-demand-colorize`]: call => colorize(call),
  [`GET /api/v1/${files}/animal-classes`]: () => ok(Object.values(tagNames)),
})

function colorize(call: UserCall) {
  const item = mediaOf(call)
  if (!colorizedOf(item.scene)) throw new Refusal(400, 'ColorizationFailed')
  item.isColorized = true
  const link = linksFor(call, call.query.get('returnCloudFrontUrls') === 'true')
  const url = link(pathOf(item, 'colorized'))
  return ok({ imageGuid: item.guid, colorizedImageUrl: url, colorizedImageUrls: [url] })
}
