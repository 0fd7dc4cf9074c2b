import { forUsers, ok, oneAfterAnother, Refusal, type UserCall } from '../family'
import { isForced, takeFromPlan } from '../money/on_demand_charges'
import { hasFullRights } from '../world/device'
import type { Media } from '../world/media'
import type { FilterRequest } from '../world/media_filter'
import { mediaToJson } from '../world/media_json'
import { requireRight } from './devices'
import { findMedia, linksFor, mediaOf } from './gallery'

const files = 'file-manager'

interface UpdateItem {
  readonly imageGuid: string
  readonly isFavorite?: boolean | null
  readonly tags?: readonly { readonly name: string }[] | null
}

function applyChange(item: Media, { isFavorite, tags }: UpdateItem): Media {
  item.isFavorite = isFavorite ?? item.isFavorite
  item.tags = tags?.map(({ name }) => name) ?? item.tags
  item.changedAt = Date.now()
  return item
}

/** Returns an item that the user may change. Throws a `Refusal` if it's gone, or if the user may only view it. */
function changeableMediaOf(call: UserCall, guid = call.values.guid): Media {
  const item = mediaOf(call, guid)
  requireRight(call, item.device)
  return item
}

function updateOne(call: UserCall) {
  applyChange(changeableMediaOf(call), call.body as UpdateItem)
  return ok()
}

/** Doesn't change items in the trash, but returns their guids. */
function updateMany(call: UserCall, areShort: boolean) {
  const link = linksFor(call, areShort)
  const changes = (call.body as UpdateItem[]).map(change => ({
    item: changeableMediaOf(call, change.imageGuid),
    change,
  }))
  const updated = changes.filter(({ item }) => !item.isTrashed).map(({ item, change }) => applyChange(item, change))
  return ok({
    updatedImages: updated.map(item => mediaToJson(item, call.user, link)),
    deletedImages: changes.flatMap(({ item }) => (item.isTrashed ? item.guid : [])),
  })
}

function addTags(call: UserCall, guids: readonly string[]) {
  const { tagNames } = call.body as { tagNames: string[] }
  const items = guids.map(guid => changeableMediaOf(call, guid))
  for (const item of items) item.tags = [...new Set([...item.tags, ...tagNames])]
  return ok()
}

/** Returns the guids in a request body. Plain ones are only sent while the flag `old_file_manager_api` is on. */
const guidsOf = (body: unknown) =>
  (body as (string | { imageGuid: string })[]).map(item => (typeof item === 'string' ? item : item.imageGuid))

/** Moves items to the trash. If any of them doesn't exist, moves none and returns an error for each missing one. */
function moveToTrash(call: UserCall) {
  const byGuid = new Map(findMedia(call, {}).map(item => [item.guid, item]))
  const guids = guidsOf(call.body)
  const missing = guids.filter(guid => !byGuid.has(guid))
  if (missing.length > 0) {
    const errors = [{ code: 'ImageNotFound', message: 'ImageNotFound' }]
    return { status: 400, body: missing.map(globalId => ({ globalId, errors })) }
  }
  const items = guids.flatMap(guid => byGuid.get(guid) ?? [])
  for (const { device } of items) requireRight(call, device)
  for (const item of items) item.isTrashed = true
  return ok()
}

/** Whether the user may delete or restore an item. */
const mayDelete = ({ user }: UserCall, { device }: Media): boolean => hasFullRights(device, user)

function inTrash(call: UserCall, matches: (guid: string) => boolean): Media[] {
  const items = findMedia(call, { isTrashed: true }).filter(({ guid }) => matches(guid))
  if (items.length === 0) throw new Refusal(404, 'ImageNotFound')
  return items
}

/** Returns the requested items. Throws a `Refusal` if any of them isn't in the trash. */
function requestedInTrash(call: UserCall): Media[] {
  const guids = new Set(guidsOf(call.body))
  const items = inTrash(call, guid => guids.has(guid))
  if (items.length < guids.size) throw new Refusal(404, 'ImageNotFound')
  for (const { device } of items) requireRight(call, device)
  return items
}

/** Leaves out media that the user may only view. */
function allInTrashExcept(call: UserCall): Media[] {
  const except = new Set((call.body as { exceptGuids: string[] | null }).exceptGuids)
  return inTrash(call, guid => !except.has(guid)).filter(item => mayDelete(call, item))
}

function deletePermanently({ cloud }: UserCall, items: readonly Media[]) {
  const removed = new Set(items)
  const { media } = cloud.world
  media.splice(0, media.length, ...media.filter(item => !removed.has(item)))
  return ok()
}

function restore(items: readonly Media[]) {
  for (const item of items) item.isTrashed = false
  return ok()
}

const pendingLimit = 10

async function requestHq(call: UserCall) {
  const item = changeableMediaOf(call)
  const isVideo = item.scene.kind === 'video'
  const pending = findMedia(call, { physicalDeviceIdentifier: [item.device.key] }).filter(
    ({ hqStatus }) => hqStatus === 'Pending',
  )
  // Check this limit before `takeFromPlan`, which may charge the user.
  if (pending.length >= pendingLimit) {
    throw new Refusal(400, isVideo ? 'MaxPendingHqVideosPerDeviceReached' : 'MaxPendingHqImagesPerDeviceReached')
  }
  if (!(await takeFromPlan(call, item.device, isVideo ? 'hdVideo' : 'photo')))
    throw new Refusal(400, isVideo ? 'HqVideoSubscriptionLimit' : 'HqPhotoSubscriptionLimit')
  item.hqStatus = 'Pending'
  call.cloud.later(() => {
    if (item.hqStatus === 'Pending') item.hqStatus = 'Completed'
  }, 4)
  return ok()
}

function cancelHq(call: UserCall) {
  const item = changeableMediaOf(call)
  if (item.hqStatus === 'Pending') item.hqStatus = 'NotRequested'
  return ok()
}

/** Endpoints that change media: favorites, tags, the trash and high-quality versions. */
export default forUsers({
  [`PATCH /api/v2/${files}/images/:guid`]: updateOne,
  [`PATCH /api/v2/${files}/images/:guid/:device`]: updateOne,
  [`POST /api/v2/${files}/images/update-favorites`]: call => updateMany(call, false),
  [`POST /api/v3/${files}/images/update-favorites`]: call => updateMany(call, true),
  [`PUT /api/v2/${files}/tags`]: call => addTags(call, (call.body as { imageGuids: string[] }).imageGuids),
  [`PUT /api/v3/${files}/tags`]: call => addTags(call, guidsOf((call.body as { imageIds: unknown }).imageIds)),
  [`GET /api/v2/${files}/tags`]: call => {
    const names = new Set(findMedia(call, {}).flatMap(({ tags }) => tags))
    const tags = [...names].map((name, index) => ({ imageGuid: null, tagId: index + 1, name }))
    return ok(tags.length > 0 ? tags : undefined)
  },
  [`DELETE /api/v1/${files}/images`]: moveToTrash,
  [`DELETE /api/v3/${files}/user-images`]: call => {
    const { skipCount } = call.body as FilterRequest
    const items = findMedia(call).slice(skipCount ?? 0)
    for (const item of items) if (mayDelete(call, item)) item.isTrashed = true
    return ok()
  },
  [`DELETE /api/v1/${files}/trash`]: call => deletePermanently(call, requestedInTrash(call)),
  [`DELETE /api/v1/${files}/trash/all`]: call => deletePermanently(call, allInTrashExcept(call)),
  [`POST /api/v1/${files}/trash/restore`]: call => restore(requestedInTrash(call)),
  [`POST /api/v1/${files}/trash/restore/all`]: call => restore(allInTrashExcept(call)),
  ...oneAfterAnother(
    {
      [`PATCH /api/v1/${files}/images/:guid/hq/request`]: requestHq,
      [`PATCH /api/v1/${files}/images/:guid/:device/hq/request`]: requestHq,
    },
    isForced,
  ),
  [`PATCH /api/v1/${files}/images/:guid/hq/cancel`]: cancelHq,
  [`PATCH /api/v1/${files}/images/:guid/:device/hq/cancel`]: cancelHq,
})
