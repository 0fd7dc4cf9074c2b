import { BehaviorSubject, combineLatest, Subject } from 'rxjs'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { Disposables } from '../../kernel/disposables'
import type { Value } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { MediaDetailsArgs } from './media_details_routes'

/** The part of the gallery's list that this view lives on. */
export type ViewedGallery = Pick<
  GalleryBloc,
  'imageLists' | 'total' | 'paging' | 'loadMore' | 'reloadItem' | 'revealIndex' | 'indexOf'
>

export interface MediaPlace {
  /** In the gallery's list; its length stands for the page that waits for more. */
  readonly index: number
  readonly items: readonly GalleryItemModel[]
  readonly hasNext: boolean
}

/** Undefined on the page that waits for more. */
export const itemShown = ({ items, index }: MediaPlace): GalleryItemModel | undefined => items[index]

/** `vanished`: the cloud no longer has the item on the screen. `noMore`: the user waited for more in vain. */
type MediaDetailsEvent = 'vanished' | 'noMore'

/** The next page of the list is wanted before the user is at its end. */
const soonAtEnd = 4
/** Who swipes on doesn't want to know more of this one. */
const staysAfterMs = 250

export const hasDetails = ({ deviceName, animalRecognitionResults }: GalleryItemModel): boolean =>
  deviceName !== undefined && animalRecognitionResults !== undefined

/**
 * Where in the gallery's list the user is. The items themselves stay the gallery's: what arrives late for one that is
 * no longer on the screen changes it there, and nothing here.
 */
export class MediaDetailsBloc {
  readonly events = new Subject<MediaDetailsEvent>()
  readonly #opened = new Disposables()
  readonly #place: BehaviorSubject<MediaPlace>
  readonly #withoutDetails = new BehaviorSubject<ReadonlySet<string>>(new Set())
  /** The item that the user looks at, however the list moves. */
  #guid: string | undefined
  /** The last item that left the list while the user looked at it. */
  #lost: string | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly gallery: ViewedGallery,
    { position, guid }: MediaDetailsArgs,
  ) {
    const known = guid === undefined ? -1 : gallery.indexOf(guid)
    const items = gallery.imageLists.value.data?.items ?? []
    const index = Math.min(known < 0 ? position : known, Math.max(0, items.length - 1))
    this.#place = new BehaviorSubject<MediaPlace>({ index, items, hasNext: false })
    this.#guid = items[index]?.imageGuid
    this.#opened.add(combineLatest([gallery.imageLists, gallery.paging]).subscribe(() => this.#follow()))
    this.#opened.add(() => clearTimeout(this.#timer))
    this.#arrive()
  }

  get place(): Value<MediaPlace> {
    return this.#place
  }

  /** The items whose details couldn't be loaded; nobody should wait for them. */
  get withoutDetails(): Value<ReadonlySet<string>> {
    return this.#withoutDetails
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
    this.#arrive()
  }

  /** The user has deleted it: that it is gone is no news to them. */
  letGo({ imageGuid }: GalleryItemModel): void {
    if (this.#lost === imageGuid) this.#lost = undefined
  }

  /** The list has changed: more has come, something has gone, an item knows more. */
  #follow(): void {
    const { imageLists, paging } = this.gallery
    const items = imageLists.value.data?.items ?? []
    const hasNext = imageLists.value.data?.source === 'cloud' && paging.value !== 'complete'
    const former = this.#place.value
    const index = this.#indexIn(items, former.index, hasNext && paging.value !== 'failed')
    const hasMoved = items[index]?.imageGuid !== this.#guid
    if (hasMoved) this.#lost = this.#guid
    this.#guid = items[index]?.imageGuid
    if (items !== former.items || hasNext !== former.hasNext || index !== former.index) {
      this.#place.next({ items, hasNext, index })
    }
    const isWaitingInVain = index === items.length && paging.value === 'idle'
    if (hasMoved || isWaitingInVain) this.#arrive()
    const wasWaiting = former.items.length > 0 && former.index === former.items.length
    if (wasWaiting && paging.value === 'failed') this.events.next('noMore')
  }

  #indexIn(items: readonly GalleryItemModel[], former: number, mayWait: boolean): number {
    const same = this.#guid === undefined ? -1 : items.findIndex(({ imageGuid }) => imageGuid === this.#guid)
    if (same >= 0) return same
    // On the waiting page, or the item has gone: then the one that took its place is next.
    const isWaiting = this.#guid === undefined && mayWait
    return Math.max(0, Math.min(former, isWaiting ? items.length : items.length - 1))
  }

  /**
   * Asks the cloud for its own word of an item. Without an answer nothing changes; when the item on the screen turns out
   * to be gone, the user hears of it.
   */
  async reload(item: GalleryItemModel): Promise<GalleryItemModel | undefined> {
    const { imageGuid } = item
    const loaded = await this.gallery.reloadItem(item)
    if (!loaded && this.#lost === imageGuid) this.events.next('vanished')
    const without = new Set(this.#withoutDetails.value)
    if (loaded && hasDetails(loaded) ? without.delete(imageGuid) : without.add(imageGuid)) {
      this.#withoutDetails.next(without)
    }
    return loaded
  }

  /** Once more after a failure, for who wants to read them. */
  loadMissingDetails(): void {
    const item = itemShown(this.#place.value)
    if (item && !hasDetails(item) && this.#withoutDetails.value.has(item.imageGuid)) void this.reload(item)
  }

  #arrive(): void {
    const { index, items, hasNext } = this.#place.value
    if (items.length > 0) this.gallery.revealIndex(Math.min(index, items.length - 1))
    // After a failure the next page is asked for again when the user comes to wait for it.
    const isWantedSoon = index >= items.length - soonAtEnd && this.gallery.paging.value !== 'failed'
    if (hasNext && (isWantedSoon || index === items.length)) void this.gallery.loadMore()
    clearTimeout(this.#timer)
    const item = items[index]
    if (item && !hasDetails(item)) this.#timer = setTimeout(() => void this.reload(item), staysAfterMs)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
