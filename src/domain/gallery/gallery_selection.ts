import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { type AppCameraPermissions, hasPermission } from '../../models/camera/access_rights'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo } from '../../models/gallery/media_url'
import type { GalleryList } from './gallery_list'

/** What the user has chosen. It goes on for media that aren't loaded yet. */
export interface Chosen {
  /** All were chosen that the list had then: what was uploaded later is not meant, the user has never seen it. */
  readonly allUntil: string | undefined
  /** For these it is the other way round: chosen one by one, or taken out of all. */
  readonly others: ReadonlySet<string>
  /**
   * Set after the user wanted to delete all: how many media of the whole list only their owner can delete. Choosing all
   * leaves these out, also those that load later.
   */
  readonly undeletable?: number | undefined
}

const nothing: Chosen = { allUntil: undefined, others: new Set() }

export function isChosen({ allUntil, others, undeletable }: Chosen, item: GalleryItemModel): boolean {
  const isOfAll = allUntil !== undefined && !isLater(item, allUntil) && (undeletable === undefined || isDeletable(item))
  return isOfAll !== others.has(item.imageGuid)
}

export const isLater = ({ uploadedTime }: GalleryItemModel, than: string): boolean =>
  uploadedTime !== undefined && Date.parse(uploadedTime) > Date.parse(than)

/** Whose camera the account no longer has is the user's alone. */
export const isAllowed = ({ device }: GalleryItemModel, permission: AppCameraPermissions): boolean =>
  !device || hasPermission(device, permission)

const isDeletable = (item: GalleryItemModel): boolean => isAllowed(item, 'removePhoto')

/** The undeletable media that aren't loaded. */
const countUnloadedUndeletable = ({ undeletable = 0 }: Chosen, items: readonly GalleryItemModel[]): number =>
  undeletable === 0 ? 0 : Math.max(0, undeletable - items.filter(item => !isDeletable(item)).length)

/** How many that are, as far as the cloud's count is known. */
export function countChosen(chosen: Chosen, items: readonly GalleryItemModel[], total: number | undefined): number {
  const picked = items.filter(item => isChosen(chosen, item)).length
  if (chosen.allUntil === undefined) return picked
  const loaded = new Set(items.map(item => item.imageGuid))
  const leftOut = items.length - picked + [...chosen.others].filter(guid => !loaded.has(guid)).length
  return Math.max(picked, (total ?? 0) - leftOut - countUnloadedUndeletable(chosen, items))
}

export interface MediaCount {
  readonly count: number
  /** Undefined when some of them aren't loaded: nobody knows what those are. */
  readonly videos: number | undefined
}

/** The media of a list that the user has chosen to do something with. */
export class GallerySelection {
  readonly #chosen = new BehaviorSubject<Chosen | undefined>(undefined)

  constructor(private readonly list: GalleryList) {}

  /** Undefined while the user isn't choosing. Nothing chosen yet is choosing, too. */
  get chosen(): Value<Chosen | undefined> {
    return this.#chosen
  }

  /** As far as they are loaded, in the list's order. */
  get items(): readonly GalleryItemModel[] {
    const chosen = this.#chosen.value
    return chosen ? this.list.items.filter(item => isChosen(chosen, item)) : []
  }

  get count(): number {
    const chosen = this.#chosen.value
    return chosen ? countChosen(chosen, this.list.items, this.list.total.value) : 0
  }

  /** Of all that are chosen, or of those that something can be done to. */
  countMedia(count = this.count): MediaCount {
    const { items } = this
    return { count, videos: count === items.length ? items.filter(isVideo).length : undefined }
  }

  begin(): void {
    this.#chosen.next(this.#chosen.value ?? nothing)
  }

  end(): void {
    if (this.#chosen.value) this.#chosen.next(undefined)
  }

  toggle(...items: readonly GalleryItemModel[]): void {
    const chosen = this.#chosen.value ?? nothing
    const others = new Set(chosen.others)
    for (const { imageGuid } of items) if (!others.delete(imageGuid)) others.add(imageGuid)
    this.#chosen.next({ ...chosen, others })
  }

  /** Of a shared camera's photos, some things are up to its owner: they are taken out. Gives the cameras' names. */
  leaveOutProtected(permission: AppCameraPermissions): readonly string[] {
    const others = this.items.filter(item => !isAllowed(item, permission))
    if (others.length > 0) this.toggle(...others)
    return [...new Set(others.map(({ device }) => device?.name ?? ''))]
  }

  /** Of all media, only so many can be deleted. From then on the others aren't chosen, also those that load later. */
  limitToDeletable(count: number): void {
    const chosen = this.#chosen.value
    if (chosen?.allUntil === undefined) return
    const { items } = this.list
    const left = items.filter(item => !isDeletable(item))
    const others = new Set(chosen.others)
    for (const { imageGuid } of left) others.delete(imageGuid)
    const limited = { ...chosen, others, undeletable: left.length }
    const unloaded = countChosen(limited, items, this.list.total.value) - count
    this.#chosen.next({ ...limited, undeletable: left.length + Math.max(0, unloaded) })
  }

  /** Whether the user has chosen everything, without exceptions. */
  get isAll(): boolean {
    const { allUntil, others, undeletable } = this.#chosen.value ?? nothing
    return allUntil !== undefined && others.size === 0 && !undeletable
  }

  /** Everything, or nothing when that is everything already. */
  toggleAll(): void {
    this.#chosen.next(this.isAll ? nothing : { allUntil: this.list.lists.value.data?.loadedUntil, others: new Set() })
  }

  /** Who has chosen all already meant these, too. */
  reachTo(until: string, former: string): void {
    const chosen = this.#chosen.value
    if (chosen?.allUntil === former) this.#chosen.next({ ...chosen, allUntil: until })
  }
}
