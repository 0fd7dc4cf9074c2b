import { AppLogger } from '../../diagnostics/app_logger'
import { Feedback } from '../../kernel/feedback'
import { inHome } from '../../kernel/scope'
import { hasPermission } from '../../models/camera/access_rights'
import type { Device } from '../../models/gallery/device'
import { type FilterModel, filterDeviceIds } from '../../models/gallery/filter_model'
import { toFilterRequest } from '../../models/gallery/filter_request_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { CamerasBloc } from '../devices/cameras_bloc'
import { CloudGalleryUseCase } from './cloud_gallery_use_case'
import type { ContinualOperation } from './continual_operation'
import type { GalleryBloc } from './gallery_bloc'
import { galleryDomainTexts as texts } from './gallery_domain_texts'
import { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import { isAllowed, isLater } from './gallery_selection'

/** A request can name so many media that shall stay. */
const mostExceptions = 100

/**
 * Moves media to the trash. They leave every list and what the phone keeps of lists when the cloud has confirmed it, so
 * what is still there afterwards wasn't deleted.
 */
export class MediaDeletion {
  static readonly provided = inHome(
    get =>
      new MediaDeletion(get(CloudGalleryUseCase), get(GalleryInitialPageCacheUseCase), get(CamerasBloc), get(Feedback)),
  )

  constructor(
    private readonly cloud: CloudGalleryUseCase,
    private readonly firstPages: GalleryInitialPageCacheUseCase,
    private readonly cards: Pick<CamerasBloc, 'outdate'>,
    private readonly feedback: Feedback,
  ) {}

  /** Tells the user when it doesn't work. */
  async deleteItem(item: GalleryItemModel): Promise<boolean> {
    try {
      await this.#delete([item])
      return true
    } catch (error) {
      AppLogger.e('Failed to delete items', error)
      this.feedback.showMessage(texts.galleryDeleteError, { type: 'error' })
      return false
    }
  }

  /** Deletes what the user has chosen of a gallery. Fails with the first step that does; earlier ones stay done. */
  async deleteChosen(gallery: GalleryBloc, operation: ContinualOperation): Promise<void> {
    const { allUntil } = gallery.selection.chosen.value ?? {}
    const chosen = gallery.selection.items
    if (allUntil !== undefined && gallery.paging.value !== 'complete') {
      await this.#deleteAllBut(gallery, chosen, allUntil, operation)
    } else {
      await operation.inBatches(chosen, batch => this.#delete(batch, operation.signal))
    }
  }

  async #delete(items: readonly GalleryItemModel[], signal?: AbortSignal): Promise<void> {
    await this.cloud.deleteItems(items, signal)
    this.cards.outdate()
    await this.firstPages.removeItems(items)
  }

  /**
   * Most of what goes isn't loaded, so the cloud is told what to keep: by name, or, when there is more to keep than a
   * request can name, by its places at the list's start. What was uploaded since the list was loaded stays as well.
   */
  async #deleteAllBut(
    { items, filter }: GalleryBloc,
    chosen: readonly GalleryItemModel[],
    allUntil: string,
    operation: ContinualOperation,
  ): Promise<void> {
    const allowed = withoutProtected(filter.value, [...(this.cloud.devices.value?.values() ?? [])])
    if (!allowed) return
    const isGoing = new Set(chosen)
    const kept = items.filter(item => !isGoing.has(item) && !isLater(item, allUntil) && isAllowed(item, 'removePhoto'))
    const request = { ...toFilterRequest(allowed, { imageOrder: 'createdTime' }), endUploadedDate: allUntil }
    const { signal } = operation
    this.cards.outdate()
    if (kept.length <= mostExceptions) {
      await this.cloud.deleteListed({ ...request, exceptGuids: kept.map(item => item.imageGuid) }, signal)
      this.cloud.deleted.next(new Set(chosen.filter(item => !isLater(item, allUntil)).map(item => item.imageGuid)))
      const late = chosen.filter(item => isLater(item, allUntil))
      await operation.inBatches(late, batch => this.#delete(batch, signal))
    } else {
      await operation.inBatches(chosen, batch => this.#delete(batch, signal))
      if (operation.isCancelled) return
      await this.cloud.checkPlace({ ...request, skipCount: kept.length - 1, takeCount: 1 }, kept.at(-1), signal)
      await this.cloud.deleteListed({ ...request, skipCount: kept.length }, signal)
    }
    operation.advance(operation.status.value.total)
    await this.firstPages.forget()
  }
}

/**
 * The filter for what the user may delete of its media; nothing when that is nothing. A filter that names no camera means
 * all of them, so they are named as soon as one has to be left out.
 */
export function withoutProtected(filter: FilterModel, devices: readonly Device[]): FilterModel | undefined {
  const named = filterDeviceIds(filter)
  if (filter.groups.length > 0 && named.length === 0) return undefined
  const wanted = named.length > 0 ? named : devices.map(device => device.physicalDeviceIdentifier)
  const shared = new Set(
    devices.filter(device => !hasPermission(device, 'removePhoto')).map(device => device.physicalDeviceIdentifier),
  )
  const allowed = wanted.filter(id => !shared.has(id))
  if (allowed.length === wanted.length) return filter
  if (allowed.length === 0) return undefined
  return { ...filter, groups: [], cameras: allowed.map(id => ({ id, name: '', isForeign: false })) }
}
