import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { type AppCameraPermissions, hasPermission } from '../../models/camera/access_rights'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo } from '../../models/gallery/media_url'
import type { GalleryList } from './gallery_list'

/** The selected media, including media that aren't loaded yet. */
export interface Chosen {
  /**
   * Set by "select all": everything that was uploaded until this time is selected. Later uploads aren't, since the user has
   * never seen them.
   */
  readonly allUntil: string | undefined
  /** GUIDs of the items that the user has tapped: selected if `allUntil` doesn't cover them, otherwise excluded. */
  readonly others: ReadonlySet<string>
  /**
   * Set when the user deletes a selection of everything: the number of media in the whole list that only their owner can
   * delete. These aren't selected then, not even if they load later.
   */
  readonly undeletable?: number | undefined
}

const emptySelection: Chosen = { allUntil: undefined, others: new Set() }

export function isChosen({ allUntil, others, undeletable }: Chosen, item: GalleryItemModel): boolean {
  const isOfAll = allUntil !== undefined && !isLater(item, allUntil) && (undeletable === undefined || isDeletable(item))
  return isOfAll !== others.has(item.imageGuid)
}

export const isLater = ({ uploadedTime }: GalleryItemModel, than: string): boolean =>
  uploadedTime !== undefined && Date.parse(uploadedTime) > Date.parse(than)

/** Whether the user may do this to the item. Items of a camera that is no longer in the account belong to the user. */
export const isAllowed = ({ device }: GalleryItemModel, permission: AppCameraPermissions): boolean =>
  !device || hasPermission(device, permission)

const isDeletable = (item: GalleryItemModel): boolean => isAllowed(item, 'removePhoto')

/** The number of undeletable media that aren't loaded. */
const countUnloadedUndeletable = ({ undeletable = 0 }: Chosen, items: readonly GalleryItemModel[]): number =>
  undeletable === 0 ? 0 : Math.max(0, undeletable - items.filter(item => !isDeletable(item)).length)

/** The number of selected media, including those that aren't loaded if the server's total is known. */
export function countChosen(chosen: Chosen, items: readonly GalleryItemModel[], total: number | undefined): number {
  const picked = items.filter(item => isChosen(chosen, item)).length
  if (chosen.allUntil === undefined) return picked
  const loaded = new Set(items.map(item => item.imageGuid))
  const leftOut = items.length - picked + [...chosen.others].filter(guid => !loaded.has(guid)).length
  return Math.max(picked, (total ?? 0) - leftOut - countUnloadedUndeletable(chosen, items))
}

export interface MediaCount {
  readonly count: number
  /** Undefined if some of the media aren't loaded. */
  readonly videos: number | undefined
}

/** The media of a gallery that the user has selected. */
export class GallerySelection {
  readonly #chosen = new BehaviorSubject<Chosen | undefined>(undefined)

  constructor(private readonly list: GalleryList) {}

  /** Undefined outside of selection mode. In this mode, the selection can be empty. */
  get chosen(): Value<Chosen | undefined> {
    return this.#chosen
  }

  /** The selected items that are loaded, in the list's order. */
  get items(): readonly GalleryItemModel[] {
    const chosen = this.#chosen.value
    return chosen ? this.list.items.filter(item => isChosen(chosen, item)) : []
  }

  get count(): number {
    const chosen = this.#chosen.value
    return chosen ? countChosen(chosen, this.list.items, this.list.total.value) : 0
  }

  /** Describes the whole selection, or the `count` media of it that an action affects. */
  countMedia(count = this.count): MediaCount {
    const { items } = this
    return { count, videos: count === items.length ? items.filter(isVideo).length : undefined }
  }

  begin(): void {
    this.#chosen.next(this.#chosen.value ?? emptySelection)
  }

  end(): void {
    if (this.#chosen.value) this.#chosen.next(undefined)
  }

  toggle(...items: readonly GalleryItemModel[]): void {
    const chosen = this.#chosen.value ?? emptySelection
    const others = new Set(chosen.others)
    for (const { imageGuid } of items) if (!others.delete(imageGuid)) others.add(imageGuid)
    this.#chosen.next({ ...chosen, others })
  }

  /** Deselects loaded items of shared cameras if the user lacks the permission. Returns the names of these cameras. */
  leaveOutProtected(permission: AppCameraPermissions): readonly string[] {
    const notAllowed = this.items.filter(item => !isAllowed(item, permission))
    if (notAllowed.length > 0) this.toggle(...notAllowed)
    return [...new Set(notAllowed.map(({ device }) => device?.name ?? ''))]
  }

  /**
   * Deselects all media that only their owner can delete, also those that load later. `count` is the number of selected
   * media that the user can delete.
   */
  limitToDeletable(count: number): void {
    const chosen = this.#chosen.value
    if (chosen?.allUntil === undefined) return
    const { items } = this.list
    const undeletableItems = items.filter(item => !isDeletable(item))
    const others = new Set(chosen.others)
    for (const { imageGuid } of undeletableItems) others.delete(imageGuid)
    const limited = { ...chosen, others, undeletable: undeletableItems.length }
    const unloaded = countChosen(limited, items, this.list.total.value) - count
    this.#chosen.next({ ...limited, undeletable: undeletableItems.length + Math.max(0, unloaded) })
  }

  /** Whether everything is selected, without exceptions. */
  get isAll(): boolean {
    const { allUntil, others, undeletable } = this.#chosen.value ?? emptySelection
    return allUntil !== undefined && others.size === 0 && !undeletable
  }

  /** Selects everything, or nothing if everything is selected already. */
  toggleAll(): void {
    this.#chosen.next(
      this.isAll ? emptySelection : { allUntil: this.list.lists.value.data?.loadedUntil, others: new Set() },
    )
  }

  /** Call this when the list's `loadedUntil` was extended: a selection of everything includes the added media. */
  reachTo(until: string, former: string): void {
    const chosen = this.#chosen.value
    if (chosen?.allUntil === former) this.#chosen.next({ ...chosen, allUntil: until })
  }
}
