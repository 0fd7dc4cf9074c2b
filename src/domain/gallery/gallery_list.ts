import { BehaviorSubject } from 'rxjs'
import type { AppFailure } from '../../kernel/failure'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { Device } from '../../models/gallery/device'
import type { RequestedPage } from '../../models/gallery/filter_request_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { appendPage, type DatedItems, datedItems, removeItems, replaceItems, withDevices } from './dated_items'
import type { LastSeen } from './gallery_new_media_use_case'

/** What the gallery shows. */
export interface ImageLists extends DatedItems {
  /** `cache` until the cloud has answered for the first time: then nothing may be changed and no page follows. */
  readonly source: 'cache' | 'cloud'
  /** So many newer media are on their way; their places are kept free above the first item. */
  readonly expectedNew: number
  /** What has come since is marked as new. Undefined when the marks have done their work. */
  readonly lastSeen: LastSeen | undefined
  /** By the cloud's clock: what was uploaded later came after the list was loaded. */
  readonly loadedUntil?: string | undefined
}

/** Where a page begins that goes on behind an item. */
export const after = (item: GalleryItemModel | undefined): RequestedPage => ({
  createdDateTime: item?.createdDateTime,
  uploadedDateTime: item?.uploadedTime,
})

/** What was known of the list at the cloud's last answer. */
type Arrived = Pick<ImageLists, 'lastSeen' | 'loadedUntil'>

type Devices = ReadonlyMap<number, Device>

/**
 * The media of a gallery and how many there are in all. Whoever changes media changes them here; an answer of the cloud
 * that was under way meanwhile brings nothing back.
 */
export class GalleryList {
  readonly #lists = new BehaviorSubject<Loadable<ImageLists>>({ status: 'loading' })
  readonly #total = new BehaviorSubject<number | undefined>(undefined)
  /** What the user has chosen holds against answers that the cloud began before it knew. */
  readonly #favorites = new Map<string, { readonly isFavorite: boolean; readonly isSaved: boolean }>()
  readonly #dropped = new Set<string>()
  /** How many media the cloud has handed out for this list, also those that came twice: there the next page begins. */
  #handedOut = 0
  /** Differs when places in the cloud's list have moved. */
  #moves = 0

  constructor(private readonly devices: Value<Devices | undefined>) {}

  get lists(): Value<Loadable<ImageLists>> {
    return this.#lists
  }

  /** In the cloud, not only loaded. */
  get total(): Value<number | undefined> {
    return this.#total
  }

  get items(): readonly GalleryItemModel[] {
    return this.#lists.value.data?.items ?? []
  }

  /** Other media are wanted. */
  clear(): void {
    this.#lists.next({ status: 'loading' })
    this.#total.next(undefined)
  }

  /** The list is asked for anew. What is there stays until the answer. */
  wait(): void {
    for (const [guid, { isSaved }] of this.#favorites) if (isSaved) this.#favorites.delete(guid)
    this.#dropped.clear()
    this.#lists.next(loading(this.#lists.value))
  }

  /** Until the cloud answers. */
  showStored(stored: readonly GalleryItemModel[], expectedNew: number, lastSeen: LastSeen): void {
    const items = datedItems(stored.filter(item => !this.#dropped.has(item.imageGuid)))
    this.#lists.next({ ...this.#lists.value, data: { ...items, source: 'cache', expectedNew, lastSeen } })
  }

  show(lists: DatedItems, arrived: Arrived): void {
    const isGone = ({ imageGuid }: GalleryItemModel) => this.#dropped.has(imageGuid)
    const present = lists.items.some(isGone) ? removeItems(lists, isGone) : lists
    this.#handedOut = present.items.length
    this.#lists.next(ready({ ...present, ...arrived, source: 'cloud', expectedNew: 0 }))
  }

  fail(error: AppFailure): void {
    this.#lists.next(failed(error, this.#lists.value))
  }

  /**
   * What follows the last item. What leaves the list while the page is on its way moves the next media to places that
   * were asked for already: then it is asked for anew.
   */
  async loadNext(load: (from: RequestedPage) => Promise<readonly GalleryItemModel[]>) {
    for (;;) {
      const moves = this.#moves
      const page = await load({ skipCount: this.#handedOut, ...after(this.items.at(-1)) })
      if (moves === this.#moves) return page
    }
  }

  append(page: readonly GalleryItemModel[]): void {
    const present = page.filter(item => !this.#dropped.has(item.imageGuid))
    this.#handedOut += present.length
    if (present.length > 0) this.#change(lists => appendPage(lists, this.asKnown(present)))
  }

  /** Fresh copies take the places of the items that they belong to. */
  replace(fresh: readonly GalleryItemModel[]): void {
    this.#change(lists => replaceItems(lists, this.asKnown(fresh)))
  }

  /** They are no longer there. With them may go some that were never loaded. */
  drop(guids: ReadonlySet<string>, unseen = 0): void {
    for (const guid of guids) this.#dropped.add(guid)
    const { items } = this
    const left = items.filter(item => !guids.has(item.imageGuid)).length
    const count = items.length - left
    if (count + unseen === 0) return
    this.#moves++
    this.#handedOut -= count
    this.#countOn(-count - unseen)
    if (count > 0) this.#change(lists => removeItems(lists, item => guids.has(item.imageGuid)))
  }

  count(total: number): void {
    this.#total.next(total)
  }

  /** The marks of new media from now on. */
  mark(lastSeen: LastSeen | undefined): void {
    this.#change(() => ({ lastSeen }))
  }

  /** The list has all that was uploaded until then. */
  reachTo(loadedUntil: string): void {
    this.#change(() => ({ loadedUntil }))
  }

  /** What was chosen for the item last, and whether the cloud knows it. */
  favoriteOf(guid: string): { readonly isFavorite: boolean; readonly isSaved: boolean } | undefined {
    return this.#favorites.get(guid)
  }

  setFavorite(guid: string, isFavorite: boolean, { isSaved }: { readonly isSaved: boolean }): void {
    this.#favorites.set(guid, { isFavorite, isSaved })
    this.replace(this.items.filter(item => item.imageGuid === guid))
  }

  /** What the app's own record of the cameras tells of them. */
  tellDevices(devices: Devices): void {
    this.#change(lists => withDevices(lists, devices))
  }

  /** With the user's own choices, and with what is known of the cameras by now. */
  asKnown(items: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
    const devices = this.devices.value
    return items.map(item => {
      const isFavorite = this.#favorites.get(item.imageGuid)?.isFavorite ?? item.isFavorite
      const device = devices?.get(item.deviceId) ?? item.device
      return isFavorite === item.isFavorite && device === item.device ? item : { ...item, isFavorite, device }
    })
  }

  #countOn(by: number): void {
    if (this.#total.value !== undefined) this.#total.next(Math.max(0, this.#total.value + by))
  }

  #change(change: (lists: ImageLists) => Partial<ImageLists>): void {
    const state = this.#lists.value
    if (state.data) this.#lists.next({ ...state, data: { ...state.data, ...change(state.data) } })
  }
}
