import { BehaviorSubject, filter, firstValueFrom, NEVER } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import type { GridScrollPosition, PagingState } from '../../domain/gallery/gallery_bloc'
import { GalleryMediaStore, pageSize } from '../../domain/gallery/gallery_media_store'
import { GallerySelection } from '../../domain/gallery/gallery_selection'
import { groupGalleryItemsByDate } from '../../domain/gallery/items_by_date'
import type { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { getMillisecondsSince } from '../../kernel/clock'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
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

  readonly selection: GallerySelection
  readonly scrollToTopRequests = NEVER
  scrollPosition: GridScrollPosition | undefined
  revealedGuid: string | undefined
  readonly #list: GalleryMediaStore
  readonly #paging = new BehaviorSubject<PagingState>('idle')
  readonly #disposables = new DisposableResources()
  /** Aborted when the list is reloaded, so that responses to earlier requests are ignored. */
  #loading = new AbortController()
  #renewedAt = 0

  constructor(
    private readonly media: CloudGalleryUseCase,
    private readonly trash: TrashUseCase,
    private readonly cameras: Pick<CamerasBloc, 'request'>,
    private readonly pictures: Pick<NetworkImageLoader, 'forget'>,
  ) {
    this.#list = new GalleryMediaStore(media.devicesByCloudId)
    this.selection = new GallerySelection(this.#list)
    this.#disposables.add(media.devicesByCloudId.subscribe(devices => devices && this.#list.updateDevices(devices)))
    this.#disposables.add(() => this.#loading.abort())
  }

  get lists() {
    return this.#list.lists
  }

  get total(): ObservableValue<number | undefined> {
    return this.#list.total
  }

  get paging(): ObservableValue<PagingState> {
    return this.#paging
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /**
   * Loads the first page. Resolves to the number of media in the trash: 0 if it can't be loaded, undefined if the load
   * was aborted.
   */
  async load(): Promise<number | undefined> {
    this.#loading.abort()
    this.#loading = new AbortController()
    const { signal } = this.#loading
    this.#list.startReload()
    this.#paging.next('loading')
    const counted = this.#loadTotal(signal)
    try {
      const page = await this.media.loadTrash({ takeCount: pageSize }, signal)
      if (signal.aborted) return undefined
      this.#list.show(groupGalleryItemsByDate(page), { lastSeen: undefined, loadedUntil: endOfTime })
      this.#paging.next(page.length === 0 ? 'complete' : 'idle')
    } catch (error) {
      if (signal.aborted) return undefined
      AppLogger.e('TrashBloc: load failed', error)
      this.#list.fail(AppFailure.from(error))
      this.#paging.next('idle')
    }
    return counted
  }

  /** Appends the next page, or several at once if the user scrolls fast. */
  async loadMore(count = pageSize): Promise<void> {
    if (this.#paging.value === 'loading' || this.#paging.value === 'complete') return
    const { signal } = this.#loading
    this.#paging.next('loading')
    try {
      const takeCount = Math.ceil(count / pageSize) * pageSize
      const page = await this.#list.loadNext(from => this.media.loadTrash({ takeCount, ...from }, signal))
      if (signal.aborted) return
      this.#list.append(page)
      this.#paging.next(page.items.length === 0 ? 'complete' : 'idle')
    } catch (error) {
      if (signal.aborted) return
      AppLogger.e('TrashBloc: loadMore failed', error)
      this.#paging.next('failed')
    }
  }

  /** Loads new image URLs. Reloads all items, since the other URLs will expire soon, too. */
  async renewAddresses(): Promise<void> {
    if (getMillisecondsSince(this.#renewedAt) < 60_000) return
    this.#renewedAt = Date.now()
    const { signal } = this.#loading
    try {
      this.#list.replace(await this.media.loadTrash({ takeCount: this.#list.items.length }, signal))
    } catch (error) {
      if (!signal.aborted) AppLogger.e('TrashBloc: Failed to renew expired URLs', error)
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
    return this.#paging.value === 'complete' || this.#list.items.length === this.total.value
  }

  async #loadAll(signal: AbortSignal): Promise<void> {
    while (this.#paging.value !== 'complete') {
      await this.loadMore(200)
      // `loadMore` returns at once if a page is already being loaded.
      const paging = await firstValueFrom(this.#paging.pipe(filter(state => state !== 'loading')))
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
    if (hasMore || this.lists.value.status === 'failed') await this.load()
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
      await this.load()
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

  async #loadTotal(signal: AbortSignal): Promise<number> {
    try {
      const count = await this.media.countTrash(signal)
      this.#list.setTotal(count)
      return count
    } catch (error) {
      if (!signal.aborted) AppLogger.e('TrashBloc: fetchCount failed', error)
      return 0
    }
  }
}
