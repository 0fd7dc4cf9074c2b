import { BehaviorSubject, combineLatest, Subject } from 'rxjs'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { MediaDetailsArgs } from './media_details_routes'

/** The members of `GalleryBloc` that this page uses. */
export type GalleryBlocUsedByMediaDetails = Pick<
  GalleryBloc,
  'imageLists' | 'total' | 'paging' | 'loadMore' | 'reloadItem' | 'revealIndex' | 'indexOf'
>

export interface GalleryItemsAndCurrentIndex {
  /**
   * Index in the gallery's list. Equals the list's length if the user has swiped past the last item and waits for more.
   */
  readonly index: number
  readonly items: readonly GalleryItemModel[]
  readonly hasNext: boolean
}

/** The current item. Undefined if the user has swiped past the last one and waits for more. */
export const currentItem = ({ items, index }: GalleryItemsAndCurrentIndex): GalleryItemModel | undefined => items[index]

/**
 * An event that the page explains with a message. `vanished`: the current item no longer exists on the server.
 * `noMore`: the user has swiped past the last item, but loading more has failed.
 */
type MediaDetailsEvent = 'vanished' | 'noMore'

/** More items are loaded when the user is this many items from the end of the list. */
const loadMoreWithin = 4
/** Loads the details of an item only if the user stays at it for this long. */
const detailsDelayMs = 250

export const hasLoadedMediaDetails = ({ deviceName, animalRecognitionResults }: GalleryItemModel): boolean =>
  deviceName !== undefined && animalRecognitionResults !== undefined

const hasDetails = (item: GalleryItemModel | undefined): boolean => item !== undefined && hasLoadedMediaDetails(item)

/**
 * Controls which item of the gallery's list is shown, and loads its details. The loaded details also update the
 * gallery's list.
 */
export class MediaDetailsBloc {
  readonly events = new Subject<MediaDetailsEvent>()
  /** Loads the details of the current item into the gallery's list. */
  readonly details = new ServerData<void>(() => this.#loadDetails(), { freshForMs: Number.POSITIVE_INFINITY })
  readonly #disposables = new DisposableResources()
  readonly #place: BehaviorSubject<GalleryItemsAndCurrentIndex>
  /** GUID of the current item, which stays the same when the list changes. */
  #guid: string | undefined
  /** GUID of the last item that was removed from the list while it was on the screen. */
  #removedGuid: string | undefined
  /** Whether the list comes from the phone, so that the server may no longer have all its items. */
  #isStoredList = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly gallery: GalleryBlocUsedByMediaDetails,
    { position, guid }: MediaDetailsArgs,
  ) {
    const listedAt = guid === undefined ? -1 : gallery.indexOf(guid)
    const items = gallery.imageLists.value.data?.items ?? []
    const index = Math.min(listedAt < 0 ? position : listedAt, Math.max(0, items.length - 1))
    this.#place = new BehaviorSubject<GalleryItemsAndCurrentIndex>({ index, items, hasNext: false })
    this.#guid = items[index]?.imageGuid
    this.#disposables.add(combineLatest([gallery.imageLists, gallery.paging]).subscribe(() => this.#updatePlace()))
    this.#disposables.add(() => clearTimeout(this.#timer))
    this.#disposables.add(this.details)
    this.#afterMove()
  }

  get place(): ObservableValue<GalleryItemsAndCurrentIndex> {
    return this.#place
  }

  canStep(by: -1 | 1): boolean {
    const { index, items, hasNext } = this.#place.value
    return by < 0 ? index > 0 : index < items.length - 1 || (hasNext && index < items.length)
  }

  step(by: -1 | 1): void {
    if (!this.canStep(by)) return
    const { items, hasNext, index } = this.#place.value
    this.#place.next({ items, hasNext, index: index + by })
    this.#guid = items[index + by]?.imageGuid
    this.#afterMove()
  }

  /** Prevents the message that the item no longer exists. Call this when the user has deleted the item. */
  ignoreRemoval({ imageGuid }: GalleryItemModel): void {
    if (this.#removedGuid === imageGuid) this.#removedGuid = undefined
  }

  /** Updates the index of the current item when the list has changed. */
  #updatePlace(): void {
    const { imageLists, paging } = this.gallery
    const { items = [], source } = imageLists.value.data ?? {}
    const hasNext = source === 'cloud' && paging.value !== 'complete'
    const previous = this.#place.value
    const index = this.#indexIn(items, previous.index, hasNext && paging.value !== 'failed')
    const hasMoved = items[index]?.imageGuid !== this.#guid
    if (hasMoved) this.#removedGuid = this.#guid
    const previousItem = currentItem(previous)
    const isMissing = hasMoved && previousItem && this.#isStoredList && source === 'cloud'
    this.#isStoredList = source === 'cache'
    this.#guid = items[index]?.imageGuid
    if (items !== previous.items || hasNext !== previous.hasNext || index !== previous.index) {
      this.#place.next({ items, hasNext, index })
    }
    const needsMoreItems = index === items.length && paging.value === 'idle'
    // A reloaded list contains no details.
    const hasLostDetails = hasDetails(previousItem) && !hasDetails(items[index])
    if (hasMoved || needsMoreItems || hasLostDetails) this.#afterMove()
    const wasWaiting = previous.items.length > 0 && previous.index === previous.items.length
    if (wasWaiting && paging.value === 'failed') this.events.next('noMore')
    // Another phone has deleted the item. Tell the user instead of showing the next one without a word.
    if (isMissing) this.events.next('vanished')
  }

  #indexIn(items: readonly GalleryItemModel[], previousIndex: number, mayWait: boolean): number {
    const same = this.#guid === undefined ? -1 : items.findIndex(({ imageGuid }) => imageGuid === this.#guid)
    if (same >= 0) return same
    // The current item is no longer in the list, or the user was waiting for more items at the end of the list. In
    // both cases, show the item that now has the same index.
    const isWaiting = this.#guid === undefined && mayWait
    return Math.max(0, Math.min(previousIndex, isWaiting ? items.length : items.length - 1))
  }

  /**
   * Reloads an item. If this fails, the item stays as it is. If the current item no longer exists, `vanished` is
   * emitted.
   */
  async reload(item: GalleryItemModel): Promise<GalleryItemModel | undefined> {
    const { imageGuid } = item
    const loaded = await this.gallery.reloadItem(item)
    if (!loaded && this.#removedGuid === imageGuid) this.events.next('vanished')
    return loaded
  }

  async #loadDetails(): Promise<void> {
    const item = currentItem(this.#place.value)
    if (!item || hasLoadedMediaDetails(item)) return
    if (!hasDetails(await this.reload(item))) throw new AppFailure('unexpected', 'The details didn’t load')
  }

  #afterMove(): void {
    const { index, items, hasNext } = this.#place.value
    if (items.length > 0) this.gallery.revealIndex(Math.min(index, items.length - 1))
    // If loading more items has failed, try again only when the user swipes past the last one.
    const isWantedSoon = index >= items.length - loadMoreWithin && this.gallery.paging.value !== 'failed'
    if (hasNext && (isWantedSoon || index === items.length)) void this.gallery.loadMore()
    clearTimeout(this.#timer)
    // Ends the load for the previous item, and its retries.
    if (this.details.value.status !== 'ready') this.details.set()
    if (!hasDetails(items[index])) this.#timer = setTimeout(() => void this.details.reload(), detailsDelayMs)
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}
