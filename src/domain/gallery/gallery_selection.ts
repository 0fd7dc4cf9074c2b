import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { type AppCameraPermissions, hasPermission } from '../../models/camera/device_access_rights'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { GalleryMediaStore } from './gallery_media_store'
import { countPhotosAndVideos, type PhotoAndVideoCount } from './photo_and_video_count'

/** The selected media, including media that aren't loaded yet. */
export interface GallerySelectionState {
  /**
   * Set by "select all": everything that was uploaded until this time is selected. Later uploads aren't, since the user
   * has never seen them.
   */
  readonly allUploadedUntil: string | undefined
  /**
   * GUIDs of the items that the user has tapped. Normally, these are the selected items. After "select all", they are
   * the items that aren't selected. Items that were uploaded later are an exception: they are only selected if the
   * user has tapped them.
   */
  readonly toggledGuids: ReadonlySet<string>
  /**
   * The number of media in the whole list that only their owner can delete. Set when the user deletes everything after
   * "select all". These media are then no longer selected, even if they load later.
   */
  readonly undeletable?: number | undefined
}

const emptySelection: GallerySelectionState = { allUploadedUntil: undefined, toggledGuids: new Set() }

export function isMediaSelected(
  { allUploadedUntil, toggledGuids, undeletable }: GallerySelectionState,
  item: GalleryItemModel,
): boolean {
  const isOfAll =
    allUploadedUntil !== undefined &&
    !isMediaUploadedAfterTime(item, allUploadedUntil) &&
    (undeletable === undefined || isDeletable(item))
  return isOfAll !== toggledGuids.has(item.imageGuid)
}

export const isMediaUploadedAfterTime = ({ uploadedTime }: GalleryItemModel, than: string): boolean =>
  uploadedTime !== undefined && Date.parse(uploadedTime) > Date.parse(than)

/**
 * Whether the user has this permission for the item. Always true if the item's camera is no longer in the user's
 * account.
 */
export const isGalleryItemActionAllowed = ({ device }: GalleryItemModel, permission: AppCameraPermissions): boolean =>
  !device || hasPermission(device, permission)

const isDeletable = (item: GalleryItemModel): boolean => isGalleryItemActionAllowed(item, 'removePhoto')

const countUnloadedUndeletable = (
  { undeletable = 0 }: GallerySelectionState,
  items: readonly GalleryItemModel[],
): number => (undeletable === 0 ? 0 : Math.max(0, undeletable - items.filter(item => !isDeletable(item)).length))

/**
 * The number of selected media. After "Select all", this includes media that aren't loaded yet, if the server's total
 * is known.
 */
export function countSelectedMedia(
  chosen: GallerySelectionState,
  items: readonly GalleryItemModel[],
  total: number | undefined,
): number {
  const picked = items.filter(item => isMediaSelected(chosen, item)).length
  if (chosen.allUploadedUntil === undefined) return picked
  const loaded = new Set(items.map(item => item.imageGuid))
  const leftOut = items.length - picked + [...chosen.toggledGuids].filter(guid => !loaded.has(guid)).length
  return Math.max(picked, (total ?? 0) - leftOut - countUnloadedUndeletable(chosen, items))
}

/** The media of a gallery that the user has selected. */
export class GallerySelection {
  readonly #chosen = new BehaviorSubject<GallerySelectionState | undefined>(undefined)

  constructor(
    private readonly list: GalleryMediaStore,
    private readonly hasOnlyVideos = () => false,
  ) {}

  /** The selection, which can be empty. Undefined outside of selection mode. */
  get chosen(): ObservableValue<GallerySelectionState | undefined> {
    return this.#chosen
  }

  /** The selected items that are loaded, in the list's order. */
  get items(): readonly GalleryItemModel[] {
    const chosen = this.#chosen.value
    return chosen ? this.list.items.filter(item => isMediaSelected(chosen, item)) : []
  }

  get count(): number {
    const chosen = this.#chosen.value
    return chosen ? countSelectedMedia(chosen, this.list.items, this.list.total.value) : 0
  }

  /** Counts the selected media, and the videos among them. Pass `count` if an action affects only some of the media. */
  countMedia(count = this.count): PhotoAndVideoCount {
    if (this.hasOnlyVideos()) return { count, videos: count }
    const { items } = this
    return { count, videos: count === items.length ? countPhotosAndVideos(items).videos : undefined }
  }

  begin(): void {
    this.#chosen.next(this.#chosen.value ?? emptySelection)
  }

  end(): void {
    if (this.#chosen.value) this.#chosen.next(undefined)
  }

  toggle(...items: readonly GalleryItemModel[]): void {
    const chosen = this.#chosen.value ?? emptySelection
    const toggledGuids = new Set(chosen.toggledGuids)
    for (const { imageGuid } of items) if (!toggledGuids.delete(imageGuid)) toggledGuids.add(imageGuid)
    this.#chosen.next({ ...chosen, toggledGuids })
  }

  /**
   * Deselects loaded items of cameras for which the user lacks this `permission`. Returns the names of the cameras.
   */
  deselectProtected(permission: AppCameraPermissions): readonly string[] {
    const notAllowed = this.items.filter(item => !isGalleryItemActionAllowed(item, permission))
    if (notAllowed.length > 0) this.toggle(...notAllowed)
    return [...new Set(notAllowed.map(({ device }) => device?.name ?? ''))]
  }

  /**
   * Deselects all media that only their owner can delete, also those that load later. `count` is the number of selected
   * media that the user can delete.
   */
  limitToDeletable(count: number): void {
    const chosen = this.#chosen.value
    if (chosen?.allUploadedUntil === undefined) return
    const { items } = this.list
    const undeletableItems = items.filter(item => !isDeletable(item))
    const toggledGuids = new Set(chosen.toggledGuids)
    for (const { imageGuid } of undeletableItems) toggledGuids.delete(imageGuid)
    const limited = { ...chosen, toggledGuids, undeletable: undeletableItems.length }
    const unloaded = countSelectedMedia(limited, items, this.list.total.value) - count
    this.#chosen.next({ ...limited, undeletable: undeletableItems.length + Math.max(0, unloaded) })
  }

  /** Corrects the list's total after "select all". `count` is the number of selected media on the server. */
  updateTotal(count: number): void {
    this.list.setTotal(Math.max(this.list.total.value ?? 0, this.list.items.length) + count - this.count)
  }

  /** Whether everything is selected, without exceptions. */
  get isAll(): boolean {
    const { allUploadedUntil, toggledGuids, undeletable } = this.#chosen.value ?? emptySelection
    return allUploadedUntil !== undefined && toggledGuids.size === 0 && !undeletable
  }

  toggleAll(): void {
    this.#chosen.next(
      this.isAll
        ? emptySelection
        : { allUploadedUntil: this.list.lists.value.data?.loadedUntil, toggledGuids: new Set() },
    )
  }

  /**
   * Call this when the time of the list's last upload becomes known. If the user has tapped "select all" before that,
   * everything until this time is then selected.
   */
  extendAll(loadedUntil: string, previousLoadedUntil: string): void {
    const chosen = this.#chosen.value
    if (chosen?.allUploadedUntil === previousLoadedUntil)
      this.#chosen.next({ ...chosen, allUploadedUntil: loadedUntil })
  }
}
