import { filter, firstValueFrom, NEVER } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import type { GridScrollPosition } from '../../domain/gallery/gallery_bloc'
import { GalleryMediaStore, type PagingState, pageSize } from '../../domain/gallery/gallery_media_store'
import { GallerySelection } from '../../domain/gallery/gallery_selection'
import { groupGalleryItemsByDate } from '../../domain/gallery/items_by_date'
import type { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { getMillisecondsSince } from '../../kernel/clock'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import { NetworkImageLoader } from '../../media/network_image_loader'
import { hasPermission } from '../../models/camera/device_access_rights'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { toFullImageUrl } from '../../utils/full_image_url'
import type { GalleryGridDataSource } from './gallery_grid'
import { trashTexts } from './trash_texts'
import { type TrashAction, TrashUseCase } from './trash_use_case'

/**
 * "Select all" only selects media that were uploaded before a certain time. In the trash, this time is in the far
 * future, so that everything is selected.
 */
const endOfTime = '9999-12-31T00:00:00Z'

/** The deleted media that the server still has. This instance exists as long as the trash page is open. */
export class TrashBloc implements GalleryGridDataSource {
  static readonly make = (get: DependencyGetter) =>
    new TrashBloc(
      get(CloudGalleryUseCase),
      new TrashUseCase(get(CloudProvider), get(CloudGalleryUseCase)),
      get(CamerasBloc),
      get(NetworkImageLoader),
    )

  /**
   * Reloads the list, which is in `lists` with the user's changes. It never becomes outdated by itself, since only its
   * beginning would load again, and the user may have scrolled down.
   */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    freshForMs: Number.POSITIVE_INFINITY,
    onError: error => AppLogger.e('TrashBloc: load failed', error),
  })
  readonly selection: GallerySelection
  readonly scrollToTopRequests = NEVER
  scrollPosition: GridScrollPosition | undefined
  revealedGuid: string | undefined
  readonly #list: GalleryMediaStore
  readonly #disposables = new DisposableResources()
  #renewedAt = 0

  constructor(
    private readonly media: CloudGalleryUseCase,
    private readonly trash: TrashUseCase,
    private readonly cameras: Pick<CamerasBloc, 'request'>,
    private readonly pictures: Pick<NetworkImageLoader, 'forget'>,
  ) {
    this.#list = new GalleryMediaStore(media.devicesByCloudId, this.request, (page, signal) =>
      media.loadTrash(page, signal),
    )
    this.selection = new GallerySelection(this.#list)
    this.#disposables.add(media.devicesByCloudId.subscribe(devices => devices && this.#list.updateDevices(devices)))
    this.#disposables.add(this.#list)
    this.#disposables.add(this.request)
  }

  get lists() {
    return this.#list.lists
  }

  get total(): ObservableValue<number | undefined> {
    return this.#list.total
  }

  get paging(): ObservableValue<PagingState> {
    return this.#list.paging
  }

  get nextPage(): GalleryMediaStore['nextPage'] {
    return this.#list.nextPage
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /** Appends the next page, or several at once if the user scrolls fast. */
  loadMore(count?: number): Promise<void> {
    return this.#list.loadMore(count)
  }

  /** Loads new image URLs. Reloads all items, since the other URLs will expire soon, too. */
  async renewAddresses(): Promise<void> {
    if (getMillisecondsSince(this.#renewedAt) < 60_000) return
    this.#renewedAt = Date.now()
    try {
      this.#list.replace(await this.media.loadTrash({ takeCount: this.#list.items.length }))
    } catch (error) {
      AppLogger.e('TrashBloc: Failed to renew expired URLs', error)
    }
  }

  /**
   * Deselects the media of cameras that the user may only view. Returns the names of these cameras. After "select all",
   * this loads the rest of the trash: the requests that change everything can't leave out cameras. Rejects if the signal
   * is aborted meanwhile.
   */
  async deselectProtected(signal: AbortSignal): Promise<readonly string[]> {
    const devices = [...(this.media.devicesByCloudId.value?.values() ?? [])]
    const isAll = this.selection.chosen.value?.allUploadedUntil !== undefined
    if (isAll && devices.some(device => !hasPermission(device, 'removePhoto'))) await this.#loadAll(signal)
    return this.selection.deselectProtected('removePhoto')
  }

  /**
   * After "select all", counts the media again: another phone may have deleted or restored some since the page was
   * opened. If fewer are left than listed, removes the others from the list. Rejects if either fails.
   */
  async updateTotal(signal: AbortSignal): Promise<void> {
    if (this.selection.chosen.value?.allUploadedUntil === undefined) return
    const isComplete = this.#isComplete
    const count = await this.media.countTrash(signal)
    const { items } = this.#list
    if (count < items.length) {
      const left = new Set(await this.trash.findInTrash(items, signal))
      this.#list.remove(new Set(items.filter(item => !left.has(item)).map(item => item.imageGuid)))
    }
    // If the list was complete, only its items are changed, so media that came later don't count.
    this.#list.setTotal(isComplete ? this.#list.items.length : count)
    await this.#reloadIfFailedOrEmpty()
  }

  /** Whether the list contains all media that were in the trash when they were counted. */
  get #isComplete(): boolean {
    return this.paging.value === 'complete' || this.#list.items.length === this.total.value
  }

  async #loadAll(signal: AbortSignal): Promise<void> {
    while (this.paging.value !== 'complete') {
      await this.loadMore(200)
      // `loadMore` returns at once if a page is already being loaded.
      const paging = await firstValueFrom(this.paging.pipe(filter(state => state !== 'loading')))
      signal.throwIfAborted()
      if (paging === 'failed') throw new AppFailure('unreachable', 'Failed to load the rest of the trash')
    }
    this.#list.setTotal(this.#list.items.length)
  }

  /**
   * Restores the selected media or deletes them permanently. Items that are done leave the list at once, even if others
   * fail. Rejects with an explanation for the user if another phone has done the opposite with some of them.
   */
  async run(action: TrashAction, operation: MediaBatchOperation): Promise<void> {
    const { allUploadedUntil, toggledGuids = new Set<string>() } = this.selection.chosen.value ?? {}
    const isBeyondList = allUploadedUntil !== undefined && !this.#isComplete
    try {
      const areAsWanted = isBeyondList
        ? await this.#runAllBut([...toggledGuids], action, operation)
        : await this.#runInBatches(action, operation)
      if (!areAsWanted) {
        const explanation = trashTexts.deletedMediaNotFound
        throw new AppFailure('refused', 'Some media are no longer in the trash', { explanation })
      }
    } finally {
      // Reload all galleries, even after an error: the server may have restored the media anyway.
      if (action === 'restore') {
        this.media.listsOutdated.next()
        this.cameras.request.outdate()
      }
    }
    void this.#reloadIfFailedOrEmpty()
  }

  /** Reloads if loading has failed before, or if the list is empty now although the server may have more media. */
  async #reloadIfFailedOrEmpty(): Promise<void> {
    const hasMore = this.#list.items.length === 0 && this.total.value !== 0
    if (hasMore || this.lists.value.status === 'failed') await this.request.reload()
  }

  async #runInBatches(action: TrashAction, operation: MediaBatchOperation): Promise<boolean> {
    let areAsWanted = true
    await operation.inBatches(this.selection.items, async batch => {
      if (!(await this.trash.change(action, batch, operation.signal))) areAsWanted = false
      this.#removeFromList(action, batch)
    })
    return areAsWanted
  }

  async #runAllBut(
    excludedGuids: readonly string[],
    action: TrashAction,
    operation: MediaBatchOperation,
  ): Promise<boolean> {
    const { items } = this.selection
    let areAsWanted = true
    try {
      // More media may have come into the trash since the user was asked. Those would be changed, too.
      if ((await this.media.countTrash(operation.signal)) > (this.total.value ?? 0))
        throw new AppFailure('unexpected', 'There are more media in the trash than the user was told')
      if (operation.isCancelled) return true
      areAsWanted = await this.trash.changeAllBut(action, excludedGuids, items, operation.signal)
    } catch (error) {
      // Reload the trash: the server may have applied the change although the response was lost.
      await this.request.reload()
      throw error
    }
    operation.advance(operation.status.value.total)
    this.#removeFromList(action, items)
    this.#list.setTotal(excludedGuids.length)
    return areAsWanted
  }

  #removeFromList(action: TrashAction, items: readonly GalleryItemModel[]): void {
    this.#list.remove(new Set(items.map(item => item.imageGuid)))
    if (action === 'remove') for (const item of items) this.#clearCachedImages(item)
  }

  #clearCachedImages({ imageUrls, thumbnailUrls = [], hqImageUrls = [] }: GalleryItemModel): void {
    for (const url of [...imageUrls, ...thumbnailUrls, ...hqImageUrls]) {
      if (url) void this.pictures.forget(toFullImageUrl(url))
    }
  }

  async #load(signal: AbortSignal): Promise<void> {
    this.#list.forgetSavedChanges()
    void this.#loadTotal(signal)
    const page = await this.media.loadTrash({ takeCount: pageSize }, signal)
    signal.throwIfAborted()
    this.#list.show(groupGalleryItemsByDate(page), { lastSeen: undefined, loadedUntil: endOfTime })
  }

  async #loadTotal(signal: AbortSignal): Promise<void> {
    try {
      const count = await this.media.countTrash(signal)
      if (!signal.aborted) this.#list.setTotal(count)
    } catch (error) {
      if (!signal.aborted) AppLogger.e('TrashBloc: fetchCount failed', error)
    }
  }
}
