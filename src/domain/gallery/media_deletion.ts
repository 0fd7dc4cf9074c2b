import { filter, firstValueFrom } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { provideWhileSignedIn } from '../../kernel/scope'
import { hasPermission } from '../../models/camera/device_access_rights'
import { type FilterModel, getGalleryFilterDeviceIds } from '../../models/gallery/filter_model'
import { createGalleryFilterRequest } from '../../models/gallery/filter_request_model'
import type { Device } from '../../models/gallery/gallery_item_device'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideoOrPreview } from '../../models/gallery/media_kind_and_quality'
import { CamerasBloc } from '../devices/cameras_bloc'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import type { GalleryBloc } from './gallery_bloc'
import { galleryErrorTexts as texts } from './gallery_error_texts'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { type GallerySelectionState, isGalleryItemActionAllowed, isMediaUploadedAfterTime } from './gallery_selection'
import type { MediaBatchOperation } from './media_batch_operation'

/** The maximum number of media that a request can exclude from deletion. */
const maxExceptions = 100

/** Moves media to the trash. They stay in the lists until the server has confirmed the deletion. */
export class MediaDeletionUseCase {
  static readonly provided = provideWhileSignedIn(
    get =>
      new MediaDeletionUseCase(
        get(CloudGalleryUseCase),
        get(GalleryInitialPageCacheUseCase),
        get(CamerasBloc),
        get(Feedback),
      ),
  )

  constructor(
    private readonly cloud: CloudGalleryUseCase,
    private readonly firstPages: GalleryInitialPageCacheUseCase,
    private readonly cameras: Pick<CamerasBloc, 'request'>,
    private readonly feedback: Feedback,
  ) {}

  /** Resolves to whether the item was deleted. If not, the user sees a message. */
  async deleteItem(item: GalleryItemModel): Promise<boolean> {
    this.feedback.clearMessage()
    try {
      await this.#delete([item])
      return true
    } catch (error) {
      AppLogger.e('Failed to delete items', error)
      this.feedback.showFailure(error, texts.galleryDeleteError[isVideoOrPreview(item) ? 'video' : 'photo'])
      return false
    }
  }

  /**
   * Deletes the selected media of a gallery. Rejects if a batch fails. The batches before it stay deleted. Also rejects
   * if the gallery's filter has changed since the user was asked, which ends the selection.
   */
  async deleteChosen(gallery: GalleryBloc, operation: MediaBatchOperation): Promise<void> {
    const { allUploadedUntil } = requireSelection(gallery)
    if (allUploadedUntil !== undefined && gallery.paging.value !== 'complete') {
      await this.#deleteAllBut(gallery, allUploadedUntil, operation)
    } else {
      await operation.inBatches(gallery.selection.items, batch => this.#delete(batch, operation.signal))
    }
  }

  /**
   * Deselects media that the user isn't allowed to delete. Resolves to the number of media that `deleteChosen` would
   * delete. After "select all", that can be more than the gallery shows: the user may have got another camera on
   * another phone. So this corrects the gallery's total, too. Rejects if the media can't be counted.
   */
  async limitSelectionToDeletable(gallery: GalleryBloc, signal?: AbortSignal): Promise<number> {
    const { selection, paging } = gallery
    const chosen = selection.chosen.value
    if (chosen?.allUploadedUntil === undefined || paging.value === 'complete') return selection.items.length
    const allowed = this.#restrictToDeletable(gallery)
    const count = allowed ? await this.countRemaining(gallery, signal) : 0
    if (selection.chosen.value !== chosen) return count
    if (allowed !== gallery.filter.value && count < selection.count) selection.limitToDeletable(count)
    else selection.updateTotal(count)
    return count
  }

  /**
   * Counts the selected media that the server still has and that the user may delete. Rejects if the selection has ended.
   */
  async countRemaining(gallery: GalleryBloc, signal?: AbortSignal): Promise<number> {
    const { allUploadedUntil, toggledGuids } = requireSelection(gallery)
    const chosen = gallery.selection.items
    if (allUploadedUntil === undefined) return chosen.length
    const { request, isListed } = this.#createDeletionRequest(gallery, allUploadedUntil)
    const isKept = (guid: string) => {
      const item = gallery.itemAt(gallery.indexOf(guid))
      return !item || isListed(item)
    }
    const listed = (await this.cloud.countMatching(request, signal)) - [...toggledGuids].filter(isKept).length
    return Math.max(0, listed) + chosen.filter(item => isMediaUploadedAfterTime(item, allUploadedUntil)).length
  }

  async #delete(items: readonly GalleryItemModel[], signal?: AbortSignal): Promise<void> {
    await this.cloud.deleteItems(items, signal)
    this.cameras.request.outdate()
    await this.firstPages.removeItems(items)
  }

  /**
   * Deletes everything except new uploads and the items that the user has excluded. Most items aren't loaded, so the
   * app sends a filter and the GUIDs of the items to keep.
   *
   * If there are too many GUIDs for one request, the app first deletes all loaded items except those to keep. Then
   * the server's list begins with the items to keep, and the server deletes everything after them.
   */
  async #deleteAllBut(gallery: GalleryBloc, until: string, operation: MediaBatchOperation): Promise<void> {
    const { request, isListed } = this.#createDeletionRequest(gallery, until)
    const { signal } = operation
    // There may be more media than when the user was asked.
    if ((await this.countRemaining(gallery, signal)) > operation.status.value.total)
      throw new AppFailure('unexpected', 'There are more media than the user was told')
    if (operation.isCancelled) return
    requireSelection(gallery)
    const findKept = () => {
      const selected = new Set(gallery.selection.items)
      return gallery.items.filter(item => !selected.has(item) && isListed(item))
    }
    this.cameras.request.outdate()
    const excludedGuids = new Set([...findKept().map(item => item.imageGuid), ...findUnloadedExcludedGuids(gallery)])
    if (excludedGuids.size <= maxExceptions) {
      const chosen = gallery.selection.items
      await this.cloud.deleteMatching({ ...request, exceptGuids: [...excludedGuids] }, signal)
      this.cloud.deleted.next(new Set(chosen.filter(isListed).map(item => item.imageGuid)))
      const unlistedItems = chosen.filter(item => isGalleryItemActionAllowed(item, 'removePhoto') && !isListed(item))
      await operation.inBatches(unlistedItems, batch => this.#delete(batch, signal))
    } else {
      await loadExcludedItems(gallery)
      const kept = findKept()
      await operation.inBatches(gallery.selection.items, batch => this.#delete(batch, signal))
      if (operation.isCancelled) return
      await this.cloud.verifyPosition({ ...request, skipCount: kept.length - 1, takeCount: 1 }, kept.at(-1), signal)
      requireSelection(gallery)
      await this.cloud.deleteMatching({ ...request, skipCount: kept.length }, signal)
    }
    operation.advance(operation.status.value.total)
    await this.firstPages.forget()
  }

  #restrictToDeletable({ filter }: GalleryBloc): FilterModel | undefined {
    return restrictFilterToDeletableMedia(filter.value, [...(this.cloud.devicesByCloudId.value?.values() ?? [])])
  }

  /**
   * Returns the filter for all media in the gallery that the user is allowed to delete, without those uploaded after
   * `until`. Also returns a function that tells whether the filter includes an item.
   */
  #createDeletionRequest(gallery: GalleryBloc, until: string) {
    const { filter } = gallery
    const allowed = this.#restrictToDeletable(gallery)
    if (!allowed) throw new AppFailure('unexpected', 'The user may not delete photos of any camera')
    const request = { ...createGalleryFilterRequest(allowed, { imageOrder: 'createdTime' }), endUploadedDate: until }
    // Whether the request includes the item's camera. If the request is limited to deletable photos, it leaves out
    // cameras that are missing in the app's device list.
    const isIncluded = (item: GalleryItemModel) => allowed === filter.value || item.device !== undefined
    const isListed = (item: GalleryItemModel) =>
      isGalleryItemActionAllowed(item, 'removePhoto') && isIncluded(item) && !isMediaUploadedAfterTime(item, until)
    return { request, isListed }
  }
}

/**
 * Returns the GUIDs of items that the user has excluded after "select all", and that are no longer loaded because the
 * list was reloaded.
 */
function findUnloadedExcludedGuids({ items, selection }: GalleryBloc): readonly string[] {
  const loaded = new Set(items.map(item => item.imageGuid))
  return [...(selection.chosen.value?.toggledGuids ?? [])].filter(guid => !loaded.has(guid))
}

/**
 * Returns the selection. Rejects if it has ended because the gallery's filter has changed, for example because another
 * phone has changed a group. It's then unknown which items to keep, and the group may have got a camera whose photos the
 * user has never seen.
 */
function requireSelection({ selection }: GalleryBloc): GallerySelectionState {
  if (selection.chosen.value) return selection.chosen.value
  throw new AppFailure('unexpected', 'The selection has ended')
}

/**
 * Loads pages until all items that the user has excluded from "select all" are loaded. The server can then delete
 * everything after the loaded items.
 */
async function loadExcludedItems(gallery: GalleryBloc): Promise<void> {
  while (findUnloadedExcludedGuids(gallery).length > 0 && gallery.paging.value !== 'complete') {
    await gallery.loadMore(200)
    const paging = await firstValueFrom(gallery.paging.pipe(filter(state => state !== 'loading')))
    if (paging === 'failed') throw new AppFailure('unreachable', 'Failed to load the photos to keep')
  }
}

/**
 * Excludes cameras whose media the user isn't allowed to delete. Undefined if no camera is left. If no camera has to
 * be excluded, the filter stays the same.
 */
export function restrictFilterToDeletableMedia(
  filter: FilterModel,
  devices: readonly Device[],
): FilterModel | undefined {
  const filterDeviceIds = getGalleryFilterDeviceIds(filter)
  if (filter.groups.length > 0 && filterDeviceIds.length === 0) return undefined
  const requested =
    filterDeviceIds.length > 0 ? filterDeviceIds : devices.map(device => device.physicalDeviceIdentifier)
  const shared = new Set(
    devices.filter(device => !hasPermission(device, 'removePhoto')).map(device => device.physicalDeviceIdentifier),
  )
  const allowed = requested.filter(id => !shared.has(id))
  if (allowed.length === requested.length) return filter
  if (allowed.length === 0) return undefined
  return { ...filter, groups: [], cameras: allowed.map(id => ({ id, name: '', isForeign: false })) }
}
