import { BehaviorSubject } from 'rxjs'
import type { AppFailure } from '../../kernel/failure'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../kernel/state'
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

/** Returns the request parameters for the items after the given one. */
export const createNextPageRequest = (item: GalleryItemModel | undefined): GalleryPagination => ({
  createdDateTime: item?.createdDateTime,
  uploadedDateTime: item?.uploadedTime,
})

/** Requests for a page ask for at least this many items. */
export const pageSize = 50

/**
 * Whether the server's list has ended, so that `page` contains nothing after the item `last`. An empty page may never
 * come: after the last item, some servers send that item again. A long page can also end with it, if new media have
 * shifted the positions.
 */
export const isAfterEnd = (page: readonly GalleryItemModel[], last: GalleryItemModel | undefined): boolean =>
  page.length === 0 || (page.length < pageSize && page.at(-1)?.imageGuid === last?.imageGuid)

/** The items after the last one, and how many positions they are ahead in the server's list. Empty at its end. */
interface NextPage {
  readonly items: readonly GalleryItemModel[]
  readonly positionCount: number
}

type ListTimes = Pick<ImageLists, 'lastSeen' | 'loadedUntil'>

type Devices = ReadonlyMap<number, Device>

/**
 * The media of a gallery and their total number. Remembers the user's changes, so that responses to earlier requests
 * don't revert them.
 */
export class GalleryMediaStore {
  readonly #lists = new BehaviorSubject<Loadable<ImageLists>>({ status: 'loading' })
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

  constructor(private readonly devices: ObservableValue<Devices | undefined>) {}

  get lists(): ObservableValue<Loadable<ImageLists>> {
    return this.#lists
  }

  /** The number of media on the server, not only of the loaded ones. */
  get total(): ObservableValue<number | undefined> {
    return this.#total
  }

  get items(): readonly GalleryItemModel[] {
    return this.#lists.value.data?.items ?? []
  }

  /** Removes all items. Call this when the filter has changed. */
  clear(): void {
    this.#lists.next({ status: 'loading' })
    this.#total.next(undefined)
  }

  /** Marks the list as loading. The current items stay until the response arrives. */
  startReload(): void {
    for (const [guid, { isSaved }] of this.#favorites) if (isSaved) this.#favorites.delete(guid)
    this.#removedGuids.clear()
    this.#lists.next(createLoadingState(this.#lists.value))
  }

  /** Keeps the current items, because the reload was aborted. */
  stopReload(): void {
    const { data } = this.#lists.value
    if (data) this.#lists.next(createLoadedState(data))
  }

  /** Shows these items until the server responds. */
  showStored(stored: readonly GalleryItemModel[], expectedNew: number, lastSeen: MediaSeenByUser): void {
    const items = groupGalleryItemsByDate(stored.filter(item => !this.#removedGuids.has(item.imageGuid)))
    this.#lists.next({ ...this.#lists.value, data: { ...items, source: 'cache', expectedNew, lastSeen } })
  }

  show(lists: GalleryItemsByDate, times: ListTimes): void {
    const isGone = ({ imageGuid }: GalleryItemModel) => this.#removedGuids.has(imageGuid)
    const remaining = lists.items.some(isGone) ? removeItems(lists, isGone) : lists
    this.#nextOffset = remaining.items.length
    this.#lists.next(createLoadedState({ ...remaining, ...times, source: 'cloud', expectedNew: 0 }))
  }

  /** Keeps the current items, but removes the placeholders for new ones. */
  fail(error: AppFailure): void {
    this.#change(() => ({ expectedNew: 0 }))
    this.#lists.next(createLoadFailedState(error, this.#lists.value))
  }

  /**
   * Loads the items after the last one. New media shift the positions on the server, so the next page can consist of media
   * that belong further up in the list. Such pages are skipped. If items are removed meanwhile, starts again: otherwise,
   * some items would be missing.
   */
  async loadNext(load: (from: GalleryPagination) => Promise<readonly GalleryItemModel[]>): Promise<NextPage> {
    const removalCount = this.#removalCount
    let last = this.items.at(-1)
    let skippedCount = 0
    for (;;) {
      const page = await load({ skipCount: this.#nextOffset + skippedCount, ...createNextPageRequest(last) })
      if (removalCount !== this.#removalCount) return this.loadNext(load)
      const remaining = page.filter(item => !this.#removedGuids.has(item.imageGuid))
      const items = this.#findNextItems(remaining)
      if (items.length > 0 || isAfterEnd(page, last)) return { items, positionCount: skippedCount + remaining.length }
      skippedCount += page.length
      last = page.at(-1)
    }
  }

  append({ items, positionCount }: NextPage): void {
    this.#nextOffset += positionCount
    if (items.length > 0) this.#change(lists => appendGalleryItems(lists, this.withLocalChanges(items)))
  }

  replace(fresh: readonly GalleryItemModel[]): void {
    this.#change(lists => replaceGalleryItemsByGuid(lists, this.withLocalChanges(fresh)))
  }

  /**
   * Removes items from the list. `unseen` is the number of other media that were deleted on the server. They aren't
   * in the list, so they only reduce its total.
   */
  remove(guids: ReadonlySet<string>, unseen = 0): void {
    for (const guid of guids) this.#removedGuids.add(guid)
    const { items } = this
    const left = items.filter(item => !guids.has(item.imageGuid)).length
    const count = items.length - left
    if (count + unseen === 0) return
    this.#removalCount++
    this.#nextOffset -= count
    this.#changeTotal(-count - unseen)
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

  /** Leaves out items that the list already contains, and new media that belong above its last item. */
  #findNextItems(page: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
    const { items, loadedUntil } = this.#lists.value.data ?? { items: [] }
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
    const state = this.#lists.value
    if (state.data) this.#lists.next({ ...state, data: { ...state.data, ...change(state.data) } })
  }
}
