import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  map,
  merge,
  type Observable,
  Subject,
} from 'rxjs'
import * as z from 'zod/mini'
import type { ApiCall } from '../../cloud/api_call'
import {
  deleteImages,
  deleteUserImages,
  type GalleryApiVersion,
  getImages,
  getImagesList,
  getMediaById,
  getMediaCount,
  type ImageIdModel,
  lenientMediaItemListSchema,
  updateFavorites,
} from '../../cloud/api_calls/gallery'
import { resetPhotosPushCounter } from '../../cloud/api_calls/notifications'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { isMediaMatchingGalleryFilter } from '../../models/gallery/filter_matches'
import {
  type FilterModel,
  getGalleryFilterDeviceIds,
  isSameGalleryFilter,
  unrestrictedGalleryFilter,
} from '../../models/gallery/filter_model'
import {
  createGalleryFilterRequest,
  type FilterRequestModel,
  type GalleryPagination,
} from '../../models/gallery/filter_request_model'
import { convertCameraToGalleryDevice, type Device } from '../../models/gallery/gallery_item_device'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { createOptionalSchema, createSchemaWithFallback } from '../../models/json_schemas'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { yieldToMainThread } from '../../utils/yield_to_main_thread'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'
import { galleryErrorTexts as texts } from './gallery_error_texts'

/**
 * A page of gallery items that aren't validated yet. The items are validated a few at a time, since validating the
 * whole page at once would interrupt scrolling on old phones.
 */
const UnreadPage = z.object({ images: createSchemaWithFallback(z.array(z.unknown()), []) })
const validatedAtOnce = 5
const checkedAtOnce = 10

/**
 * The user's cameras by cloud ID. All gallery items of a camera refer to the same object, which saves memory in long
 * lists.
 */
type Devices = ReadonlyMap<number, Device>

/** Items whose favorite mark was added or removed. */
export interface SavedFavorites {
  readonly guids: readonly string[]
  readonly isFavorite: boolean
}

/** Loads, changes and deletes photos and videos on the server. Adds the camera's details to each loaded item. */
export class CloudGalleryUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new CloudGalleryUseCase(get(CloudProvider), get(Gatekeeper), get(LocalCamerasUseCase)),
  )

  /** Emits the GUIDs of media that were moved to the trash. All galleries remove them. */
  readonly deleted = new Subject<ReadonlySet<string>>()
  /** Emits favorites that the server has saved. All galleries show them. */
  readonly savedFavorites = new Subject<SavedFavorites>()
  /**
   * Emits when all galleries have to be reloaded: media were restored from the trash, or media were deleted and the app
   * doesn't know their GUIDs.
   */
  readonly listsOutdated = new Subject<void>()
  readonly #devicesByCloudId = new BehaviorSubject<Devices | undefined>(undefined)
  /**
   * Whether the server has to count media anew. It caches the numbers, so they may be wrong once media have arrived or
   * were deleted or restored.
   */
  #needsFreshCounts = false
  readonly #disposables = new DisposableResources()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly gatekeeper: Gatekeeper,
    private readonly devices: LocalCamerasUseCase,
  ) {
    this.#disposables.add(devices.cameras.records.subscribe(() => this.#readDevices()))
    const arrivals = this.newPhotoCounts.pipe(filter(counts => counts.get(undefined) !== 0))
    this.#disposables.add(
      merge(this.deleted, this.listsOutdated, arrivals).subscribe(() => {
        this.#needsFreshCounts = true
      }),
    )
  }

  /**
   * The user's cameras by cloud ID. Undefined until they are loaded. Only emits changes that affect gallery items.
   */
  get devicesByCloudId(): ObservableValue<Devices | undefined> {
    return this.#devicesByCloudId
  }

  /** The number of unseen photos by camera ID. The total of all cameras has the key `undefined`. */
  get newPhotoCounts(): Observable<ReadonlyMap<string | undefined, number>> {
    return this.devices.cameras.records.pipe(
      map((cameras = []) =>
        cameras.flatMap(({ id, newPhotoCounter: count }) => (count === undefined ? [] : { id, count })),
      ),
      filter(counts => counts.length > 0),
      distinctUntilChanged((one, other) => isDeepEqual(one, other)),
      map(counts => {
        const sum = counts.reduce((total, { count }) => total + count, 0)
        return new Map([[undefined, sum], ...counts.map(({ id, count }) => [id, count] as const)])
      }),
    )
  }

  /** Returns how many unseen photos each camera has, by the camera's `cloudId`. Leaves out cameras without any. */
  countNewByCamera(): ReadonlyMap<number, number> {
    const cameras = this.devices.cameras.records.value ?? []
    return new Map(cameras.flatMap(({ cloudId, newPhotoCounter: count }) => (count ? [[cloudId, count]] : [])))
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get isDemoMode(): boolean {
    return this.cloud.isDemoMode
  }

  /** Loads a page of items, in the server's order. An empty page marks the end of the list. */
  async loadItems(
    filter: FilterModel,
    page: GalleryPagination,
    signal: AbortSignal,
  ): Promise<readonly GalleryItemModel[]> {
    if (matchesNoCamera(filter)) return []
    const isPlain =
      isSameGalleryFilter(filter, unrestrictedGalleryFilter, { considerCamera: false }) && !this.cloud.isDemoMode
    const list = isPlain ? getImagesList : getImages
    const items = await this.#load(list(createGalleryFilterRequest(filter, page), this.#version), signal)
    if (!this.cloud.isDemoMode) return items
    // The demo's responses are only filtered by camera, so the other restrictions are applied here.
    return items.filter(item => isMediaMatchingGalleryFilter({ ...filter, cameras: [], groups: [] }, item))
  }

  /** Loads recently deleted media, which the server keeps for a while. */
  loadTrash(page: GalleryPagination, signal?: AbortSignal): Promise<readonly GalleryItemModel[]> {
    const request = { ...createGalleryFilterRequest(unrestrictedGalleryFilter, page), isTrashed: true }
    return this.#load(getImagesList(request, this.#version), signal)
  }

  countTrash(signal: AbortSignal): Promise<number> {
    return this.countMatching({ ...createGalleryFilterRequest(unrestrictedGalleryFilter), isTrashed: true }, signal)
  }

  async #load(operation: ApiCall<unknown>, signal?: AbortSignal): Promise<readonly GalleryItemModel[]> {
    const { images } = await this.cloud.send({ ...operation, responseSchema: UnreadPage }, { signal })
    const items: GalleryItemModel[] = []
    for (let at = 0; at < images.length; at += validatedAtOnce) {
      await yieldToMainThread()
      const read = z.parse(lenientMediaItemListSchema, images.slice(at, at + validatedAtOnce))
      for (const item of read) items.push({ ...item, device: this.#devicesByCloudId.value?.get(item.deviceId) })
    }
    // Reject if no item is valid: an empty page would look like the end of the list, or like an empty gallery.
    if (items.length === 0 && images.length > 0) throw new AppFailure('unreadable', 'The page has no valid item')
    await yieldToMainThread()
    return items
  }

  async getMediaCount(filter: FilterModel, ignoreCache: boolean, signal: AbortSignal): Promise<number> {
    if (matchesNoCamera(filter)) return 0
    if (this.cloud.isDemoMode) return (await this.loadItems(filter, {}, signal)).length
    this.#needsFreshCounts ||= ignoreCache
    const options = { ignoreCache: this.#needsFreshCounts }
    return (await this.cloud.send(getMediaCount(createGalleryFilterRequest(filter), options), { signal })) ?? 0
  }

  async countNewer(filter: FilterModel, than: string, signal: AbortSignal): Promise<number> {
    const startUploadedDate = new Date(Date.parse(than) + 1).toISOString()
    return this.countMatching({ ...createGalleryFilterRequest(filter), startUploadedDate }, signal)
  }

  /** Loads an item with all details. Undefined if it no longer exists on the server. */
  async loadItem(guid: string, deviceId: number, signal?: AbortSignal): Promise<GalleryItemModel | undefined> {
    try {
      const id = { imageGuid: guid, deviceId }
      const item = await this.cloud.send(getMediaById(id, this.#version), { signal })
      if (item?.device?.lifecycleState === 'detached')
        return { ...item, device: undefined, detachedDevice: item.device }
      if (!item?.device || item.device.accessRights) return item
      const listed = this.#devicesByCloudId.value?.get(deviceId)
      const accessRights = item.device.isForeign ? (listed?.accessRights ?? 'viewOnly') : 'fullRights'
      return { ...item, device: { ...item.device, accessRights } }
    } catch (error) {
      const { code, message } = AppFailure.from(error)
      if (code?.includes('InvalidValue') || message.includes('InvalidValue')) return undefined
      throw error
    }
  }

  /**
   * Resolves to the changed items. Items that no longer exist are missing there. Rejects with an explanation for the user
   * if none is left.
   */
  async updateFavorites(items: readonly GalleryItemModel[], isFavorite: boolean): Promise<readonly GalleryItemModel[]> {
    const changed = await this.changeExisting(items, async existing => {
      const updates = existing.map(({ imageGuid, deviceId }) => ({ imageGuid, deviceId, isFavorite }))
      const deleted = await this.cloud.send(updateFavorites(updates, this.#version))
      // If favorites are removed, the server might list them for that reason.
      if (!isFavorite) return existing
      return this.#removeFromGalleries(existing, ({ imageGuid }) => deleted.includes(imageGuid))
    })
    if (changed.length === 0) throw createMissingItemsFailure(items)
    this.savedFavorites.next({ guids: changed.map(({ imageGuid }) => imageGuid), isFavorite })
    return changed
  }

  /**
   * Calls `change`. If the server refuses it because some items were deleted, for example by another phone, removes
   * them from all galleries and changes the others. Rejects with an explanation for the user if none is left.
   */
  async changeExisting<T>(
    items: readonly GalleryItemModel[],
    change: (items: readonly GalleryItemModel[]) => Promise<T>,
  ): Promise<T> {
    try {
      return await change(items)
    } catch (error) {
      const existing = AppFailure.from(error).kind === 'refused' ? await this.#removeMissing(items) : items
      if (existing.length === items.length) throw error
      if (existing.length > 0) return change(existing)
      throw createMissingItemsFailure(items, error)
    }
  }

  /** Moves items to the trash. Items that no longer exist count as deleted. */
  async deleteItems(images: readonly ImageIdModel[], signal?: AbortSignal): Promise<void> {
    try {
      await this.cloud.send(deleteImages(images, this.#version), { signal })
    } catch (error) {
      const failure = AppFailure.from(error)
      // The server may have deleted the items.
      if (failure.kind === 'unclear') this.listsOutdated.next()
      const missing = missingGuids(failure.body)
      const left = images.filter(({ imageGuid }) => !missing.has(imageGuid))
      if (left.length === images.length) throw error
      AppLogger.i(`Failed to delete items: ${images.length - left.length} are already deleted, resending the others`)
      if (left.length > 0) await this.cloud.send(deleteImages(left, this.#version), { signal })
    }
    this.deleted.next(new Set(images.map(({ imageGuid }) => imageGuid)))
  }

  /**
   * Rejects unless the request returns exactly this item. Call this before deleting everything after a position in
   * the server's list. If the list has changed, the wrong media would be deleted.
   */
  async verifyPosition(request: FilterRequestModel, item?: GalleryItemModel, signal?: AbortSignal): Promise<void> {
    // Don't pass a version: newer versions of this request ignore `skipCount`.
    const found = await this.cloud.send(getImages(request), { signal })
    if (found.length === 1 && found[0]?.imageGuid === item?.imageGuid) return
    throw new AppFailure('unexpected', 'The list has changed on the server')
  }

  async countMatching(request: FilterRequestModel, signal?: AbortSignal): Promise<number> {
    const count = await this.cloud.send(getMediaCount(request, { ignoreCache: true }), { signal })
    // Don't take this for 0: the number decides whether everything that matches may be deleted.
    if (count === undefined) throw new AppFailure('unreadable', 'The response contains no count')
    return count
  }

  /** Moves all media that match the request to the trash. */
  async deleteMatching(request: FilterRequestModel, signal?: AbortSignal): Promise<void> {
    try {
      await this.cloud.send(deleteUserImages(request), { signal })
    } finally {
      // Reload all galleries, even after an error: the server may have deleted the media anyway.
      this.listsOutdated.next()
    }
  }

  /** Marks all photos of these cameras as seen, or of all active cameras by default. Errors are only logged. */
  async resetNewPhotoCounters(cameraIds?: readonly string[]): Promise<void> {
    try {
      const { cameras } = this.devices
      // Wait for the cameras: the gallery may open before they are loaded.
      const all = await firstValueFrom(cameras.records.pipe(filter(records => records !== undefined)))
      const active = all.filter(camera => camera.activationState === 'active')
      const ids = cameraIds ?? active.map(({ id }) => id)
      await sendInBatches(ids, batch => this.cloud.send(resetPhotosPushCounter(batch)))
      cameras.changeAll(ids, () => ({ newPhotoCounter: 0 }))
    } catch (error) {
      AppLogger.i(`Failed to reset counters ${error}`)
    }
  }

  /** Removes items that no longer exist on the server from all galleries. Resolves to the others. */
  async #removeMissing(items: readonly GalleryItemModel[]): Promise<readonly GalleryItemModel[]> {
    const existing: GalleryItemModel[] = []
    for (let at = 0; at < items.length; at += checkedAtOnce) {
      const batch = items.slice(at, at + checkedAtOnce)
      const found = await Promise.all(batch.map(({ imageGuid, deviceId }) => this.loadItem(imageGuid, deviceId)))
      existing.push(...batch.filter((_, index) => found[index]))
    }
    return this.#removeFromGalleries(items, item => !existing.includes(item))
  }

  /** Removes those of the items that were deleted from all galleries. Returns the others. */
  #removeFromGalleries(
    items: readonly GalleryItemModel[],
    isDeleted: (item: GalleryItemModel) => boolean,
  ): readonly GalleryItemModel[] {
    const deleted = items.filter(isDeleted).map(({ imageGuid }) => imageGuid)
    if (deleted.length > 0) this.deleted.next(new Set(deleted))
    return items.filter(item => !isDeleted(item))
  }

  get #version(): GalleryApiVersion {
    return {
      shortUrls: this.gatekeeper.isOn('cloudFrontShortenURL'),
      cursorBased: this.gatekeeper.isOn('cursorBasedGallery'),
      oldApi: this.gatekeeper.isOn('oldFileManagerApi'),
    }
  }

  #readDevices(): void {
    const current = this.#devicesByCloudId.value
    const devices = this.devices.cameras.records.value?.map(camera => {
      const device = convertCameraToGalleryDevice(camera)
      const existing = current?.get(camera.cloudId)
      return [camera.cloudId, existing && isDeepEqual(existing, device) ? existing : device] as const
    })
    if (!devices) return
    const isSame = current?.size === devices.length && devices.every(([id, device]) => current.get(id) === device)
    if (!isSame) this.#devicesByCloudId.next(new Map(devices))
  }
}

const createMissingItemsFailure = (items: readonly GalleryItemModel[], cause?: unknown): AppFailure => {
  const explanation = items.length === 1 ? texts.itemMissing : texts.itemsMissing
  return new AppFailure('refused', 'The items no longer exist', { cause, explanation })
}

const MediaItemDeleteErrorModel = z.object({
  globalId: createOptionalSchema(z.string()),
  errors: z.array(z.object({ code: z.string() })),
})

/** Returns the GUIDs of the items that no longer exist, from the server's response to a refused deletion. */
function missingGuids(body: unknown): ReadonlySet<string> {
  const refused = (Array.isArray(body) ? body : []).flatMap(
    each => MediaItemDeleteErrorModel.safeParse(each).data ?? [],
  )
  const missing = refused.filter(({ errors }) => errors.some(({ code }) => code === 'ImageNotFound'))
  return new Set(missing.flatMap(({ globalId }) => globalId ?? []))
}

/**
 * Whether the filter contains only groups without cameras, so that no media match. Such a filter must not be sent: the
 * request would contain no camera IDs, and the server would return the media of all cameras.
 */
const matchesNoCamera = (filter: FilterModel): boolean =>
  filter.groups.length > 0 && getGalleryFilterDeviceIds(filter).length === 0
