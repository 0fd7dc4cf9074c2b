import { BehaviorSubject, combineLatest, map } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { ServerData } from '../../kernel/server_data'
import { type Loadable, type ObservableValue, withStoredData } from '../../kernel/state'
import type { GalleryPagination } from '../../models/gallery/filter_request_model'
import type { Device } from '../../models/gallery/gallery_item_device'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { MediaSeenByUser } from './gallery_new_media_use_case'
import { isMediaUploadedAfterTime } from './gallery_selection'
import {
  appendGalleryItems,
  type GalleryItemsByDate,
  groupGalleryItemsByDate,
  removeItems,
  replaceGalleryItemsByGuid,
  timeOf,
  updateCamerasInGalleryItems,
} from './items_by_date'

/** The loaded media of a gallery. */
export interface ImageLists extends GalleryItemsByDate {
  /** `cache` until the server has responded. Until then, nothing can be changed and no further pages are loaded. */
  readonly source: 'cache' | 'cloud'
  /** The number of newer media that are about to load. The grid shows placeholders for them above the first item. */
  readonly expectedNew: number
  /** Media that were uploaded after these times are marked as new. Undefined once the user has seen the marks. */
  readonly lastSeen: MediaSeenByUser | undefined
  /** The list contains everything that was uploaded until this time, by the server's clock. */
  readonly loadedUntil?: string | undefined
}

/** State of loading further items. `complete`: the last item is loaded. */
export type PagingState = 'idle' | 'loading' | 'failed' | 'complete'

const getPagingState = (page: Loadable<'idle' | 'complete'>): PagingState =>
  page.status === 'ready' ? page.data : page.status

/** Returns the request parameters for the items after the given one. */
export const createNextPageRequest = (item: GalleryItemModel | undefined): GalleryPagination => ({
  createdDateTime: item?.createdDateTime,
  uploadedDateTime: item?.uploadedTime,
})

/** Requests for a page ask for at least this many items. */
export const pageSize = 50
export const maxItemsPerRequest = 4 * pageSize

/**
 * Whether the server's list has ended, so that `page` contains nothing after the item `last`. An empty page may never
 * come: after the last item, some servers send that item again. A long page can also end with it, if new media have
 * shifted the positions.
 */
export const isAfterEnd = (page: readonly GalleryItemModel[], last: GalleryItemModel | undefined): boolean =>
  page.length === 0 || (page.length < pageSize && page.at(-1)?.imageGuid === last?.imageGuid)

type ListTimes = Pick<ImageLists, 'lastSeen' | 'loadedUntil'>

type Devices = ReadonlyMap<number, Device>

/**
 * The media of a gallery and their total number. Remembers the user's changes, so that responses to earlier requests
 * don't revert them.
 */
export class GalleryMediaStore {
  /** Loads the items after the last one. Call `loadMore`, and watch this only after a failure. */
  readonly nextPage = new ServerData<'idle' | 'complete'>(signal => this.#loadNextPage(signal), {
    onError: error => AppLogger.e('Gallery: Failed to load the next page', error),
  })
  readonly #lists = new BehaviorSubject<Loadable<ImageLists>>({ status: 'loading' })
  readonly #data = new BehaviorSubject<ImageLists | undefined>(undefined)
  readonly #paging = new BehaviorSubject<PagingState>('loading')
  readonly #total = new BehaviorSubject<number | undefined>(undefined)
  /**
   * Favorites that the user has changed, by GUID. They override responses to earlier requests, which would revert the
   * change.
   */
  readonly #favorites = new Map<string, { readonly isFavorite: boolean; readonly isSaved: boolean }>()
  readonly #removedGuids = new Set<string>()
  /** The position in the server's list at which the next page starts. */
  #nextOffset = 0
  /**
   * The number of removals so far. Each removal shifts the positions in the server's list. If items are loading
   * meanwhile, they are therefore loaded again.
   */
  #removalCount = 0
  /** The number of items that the next page should have. */
  #nextCount = pageSize

  constructor(
    private readonly devices: ObservableValue<Devices | undefined>,
    /** Loads the list from its beginning, and calls `show`. */
    request: ServerData<void>,
    private readonly loadItems: (page: GalleryPagination, signal: AbortSignal) => Promise<readonly GalleryItemModel[]>,
  ) {
    combineLatest([request.changes, this.#data])
      .pipe(map(([state, data]) => withStoredData(state, data)))
      .subscribe(this.#lists)
    this.nextPage.set('idle')
    // While the list is reloaded, no further pages load: the new list may end earlier.
    combineLatest([request.changes, this.nextPage.changes])
      .pipe(map(([list, page]) => (list.status === 'loading' ? 'loading' : getPagingState(page))))
      .subscribe(this.#paging)
  }

  get lists(): ObservableValue<Loadable<ImageLists>> {
    return this.#lists
  }

  get paging(): ObservableValue<PagingState> {
    return this.#paging
  }

  /** The number of media on the server, not only of the loaded ones. */
  get total(): ObservableValue<number | undefined> {
    return this.#total
  }

  get items(): readonly GalleryItemModel[] {
    return this.#data.value?.items ?? []
  }

  /** Removes all items. Call this when the filter has changed. */
  clear(): void {
    this.#data.next(undefined)
    this.#total.next(undefined)
    this.nextPage.set('idle')
  }

  /** Forgets the changes that the server has saved. Call this when a reload begins, since its response contains them. */
  forgetSavedChanges(): void {
    for (const [guid, { isSaved }] of this.#favorites) if (isSaved) this.#favorites.delete(guid)
    this.#removedGuids.clear()
  }

  /** Shows these items until the server responds. */
  showStored(stored: readonly GalleryItemModel[], expectedNew: number, lastSeen: MediaSeenByUser): void {
    const items = groupGalleryItemsByDate(stored.filter(item => !this.#removedGuids.has(item.imageGuid)))
    this.#data.next({ ...items, source: 'cache', expectedNew, lastSeen })
  }

  show(lists: GalleryItemsByDate, times: ListTimes): void {
    const isGone = ({ imageGuid }: GalleryItemModel) => this.#removedGuids.has(imageGuid)
    const remaining = lists.items.some(isGone) ? removeItems(lists, isGone) : lists
    this.#nextOffset = remaining.items.length
    this.#data.next({ ...remaining, ...times, source: 'cloud', expectedNew: 0 })
    this.nextPage.set(lists.items.length === 0 ? 'complete' : 'idle')
  }

  /** Removes the placeholders for new items. Call this when the list has failed to load. */
  removePlaceholders(): void {
    this.#change(() => ({ expectedNew: 0 }))
  }

  /**
   * Appends the next page, or several at once if the user scrolls fast. Only an empty page marks the end of the list,
   * because the total count can be outdated.
   */
  async loadMore(count = pageSize): Promise<void> {
    const isPossible = this.#paging.value === 'idle' || this.#paging.value === 'failed'
    if (!isPossible || this.#data.value?.source !== 'cloud') return
    this.#nextCount = Math.min(Math.ceil(count / pageSize) * pageSize, maxItemsPerRequest)
    await this.nextPage.reload()
  }

  replace(fresh: readonly GalleryItemModel[]): void {
    this.#change(lists => replaceGalleryItemsByGuid(lists, this.withLocalChanges(fresh)))
  }

  /**
   * Removes items from the list. `unlisted` is the number of other media that were deleted on the server. They aren't
   * in the list, so they only reduce its total.
   */
  remove(guids: ReadonlySet<string>, unlisted = 0): void {
    for (const guid of guids) this.#removedGuids.add(guid)
    const { items } = this
    const left = items.filter(item => !guids.has(item.imageGuid)).length
    const count = items.length - left
    if (count + unlisted === 0) return
    this.#removalCount++
    this.#nextOffset -= count
    this.#changeTotal(-count - unlisted)
    if (count > 0) this.#change(lists => removeItems(lists, item => guids.has(item.imageGuid)))
  }

  setTotal(total: number): void {
    this.#total.next(total)
  }

  /** Sets which media are marked as new. */
  setLastSeen(lastSeen: MediaSeenByUser | undefined): void {
    this.#change(() => ({ lastSeen }))
  }

  /** Remembers that the list contains everything that was uploaded until this time. */
  setLoadedUntil(loadedUntil: string): void {
    this.#change(() => ({ loadedUntil }))
  }

  /** How the user has changed the item's favorite mark, and whether the server has saved this. */
  favoriteOf(guid: string): { readonly isFavorite: boolean; readonly isSaved: boolean } | undefined {
    return this.#favorites.get(guid)
  }

  setFavorite(guid: string, isFavorite: boolean, { isSaved }: { readonly isSaved: boolean }): void {
    this.#favorites.set(guid, { isFavorite, isSaved })
    this.replace(this.items.filter(item => item.imageGuid === guid))
  }

  updateDevices(devices: Devices): void {
    this.#change(lists => updateCamerasInGalleryItems(lists, devices))
  }

  /**
   * Adds the user's own changes and the current details of the cameras to items from a response, because the response
   * may be outdated.
   */
  withLocalChanges(items: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
    const devices = this.devices.value
    return items.map(item => {
      const isFavorite = this.#favorites.get(item.imageGuid)?.isFavorite ?? item.isFavorite
      const device = devices?.get(item.deviceId) ?? item.device
      return isFavorite === item.isFavorite && device === item.device ? item : { ...item, isFavorite, device }
    })
  }

  dispose(): void {
    this.nextPage.dispose()
  }

  /**
   * Loads and appends the items after the last one. New media shift the positions on the server, so the next page can
   * consist of media that belong further up in the list. Such pages are skipped. If items are removed meanwhile, starts
   * again: otherwise, some items would be missing.
   */
  async #loadNextPage(signal: AbortSignal): Promise<'idle' | 'complete'> {
    const removalCount = this.#removalCount
    let last = this.items.at(-1)
    let skippedCount = 0
    for (;;) {
      const from = { skipCount: this.#nextOffset + skippedCount, ...createNextPageRequest(last) }
      const page = await this.loadItems({ takeCount: this.#nextCount, ...from }, signal)
      signal.throwIfAborted()
      if (removalCount !== this.#removalCount) return this.#loadNextPage(signal)
      const remaining = page.filter(item => !this.#removedGuids.has(item.imageGuid))
      const items = this.#findNextItems(remaining)
      if (items.length > 0 || isAfterEnd(page, last)) {
        this.#nextOffset += skippedCount + remaining.length
        if (items.length > 0) this.#change(lists => appendGalleryItems(lists, this.withLocalChanges(items)))
        return items.length > 0 ? 'idle' : 'complete'
      }
      skippedCount += page.length
      last = page.at(-1)
    }
  }

  /** Leaves out items that the list already contains, and new media that belong above its last item. */
  #findNextItems(page: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
    const { items, loadedUntil } = this.#data.value ?? { items: [] }
    const last = items.at(-1)
    const guids = new Set(items.map(({ imageGuid }) => imageGuid))
    const isNewAndAbove = (item: GalleryItemModel) =>
      last && loadedUntil && isMediaUploadedAfterTime(item, loadedUntil) && timeOf(item) > timeOf(last)
    return page.filter(item => !guids.has(item.imageGuid) && !isNewAndAbove(item))
  }

  #changeTotal(by: number): void {
    if (this.#total.value !== undefined) this.#total.next(Math.max(0, this.#total.value + by))
  }

  #change(change: (lists: ImageLists) => Partial<ImageLists>): void {
    const data = this.#data.value
    if (data) this.#data.next({ ...data, ...change(data) })
  }
}
