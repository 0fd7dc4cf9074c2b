import { AppLogger } from '../../diagnostics/app_logger'
import { inHome } from '../../kernel/scope'
import { type FilterModel, filterDeviceIds, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { type Choice, Choices } from '../../storage/choices'
import { mediaCounts, newMediaCounts } from './gallery_choices'
import { GalleryInitialPageDBProvider, pageKey } from './gallery_initial_page_db_provider'

/** Which page is kept: that of all cameras, or of one. */
type PageOwner = 'general' | { readonly deviceId: string }

/** Only what people open again and again is worth keeping: everything, or everything of one camera. */
export function pageOwner(filter: FilterModel): PageOwner | undefined {
  if (!isSameFilter(filter, initialFilter, { considerCamera: false })) return undefined
  const [deviceId, ...others] = filterDeviceIds(filter)
  if (others.length > 0) return undefined
  return deviceId === undefined ? 'general' : { deviceId }
}

type Numbers = Readonly<Record<string, number>>

/**
 * Remembers a gallery's first page, so that it shows at once the next time, with how many media there were and how many
 * have come since. Filters whose page isn't kept are answered with nothing. A store that fails costs a page, no error.
 */
export class GalleryInitialPageCacheUseCase {
  static readonly provided = inHome(
    get => new GalleryInitialPageCacheUseCase(get(Choices), get(GalleryInitialPageDBProvider)),
  )

  constructor(
    private readonly choices: Choices,
    private readonly pages: GalleryInitialPageDBProvider,
  ) {}

  async getFirstPage(filter: FilterModel): Promise<readonly GalleryItemModel[]> {
    const owner = pageOwner(filter)
    return (owner && (await guarded(this.pages.loadPage(deviceIdOf(owner))))) ?? []
  }

  async saveFirstPage(items: readonly GalleryItemModel[], filter: FilterModel): Promise<void> {
    const owner = pageOwner(filter)
    if (owner) await guarded(this.pages.savePage(items, deviceIdOf(owner)))
  }

  /** Changes an item wherever it is kept. */
  async updateItem({ imageGuid, isFavorite, device }: GalleryItemModel): Promise<void> {
    const update = (items: readonly GalleryItemModel[]) =>
      items.map(each => (each.imageGuid === imageGuid ? { ...each, isFavorite } : each))
    await guarded(this.pages.editPages([undefined, device?.physicalDeviceIdentifier], update))
  }

  /** Removes items wherever they are kept. */
  async removeItems(gone: readonly GalleryItemModel[]): Promise<void> {
    const guids = new Set(gone.map(item => item.imageGuid))
    const deviceIds = new Set(gone.map(({ device }) => device?.physicalDeviceIdentifier))
    const remove = (items: readonly GalleryItemModel[]) => items.filter(item => !guids.has(item.imageGuid))
    await guarded(this.pages.editPages([...deviceIds.add(undefined)], remove))
  }

  /** After so great a change that no page is known to hold any more. */
  async forget(): Promise<void> {
    await guarded(this.pages.clear())
  }

  getPageCount(filter: FilterModel): number | undefined {
    return this.#number(mediaCounts, filter)
  }

  setPageCount(count: number, filter: FilterModel): void {
    const owner = pageOwner(filter)
    if (owner) this.choices.change(mediaCounts, counts => ({ ...counts, [keyOf(owner)]: count }))
  }

  /** How many media have come since the gallery was last loaded. */
  getNewImageCount(filter: FilterModel): number {
    return this.#number(newMediaCounts, filter) ?? 0
  }

  /** Who has seen all cameras' media has seen each camera's. */
  resetNewImageCount(filter: FilterModel): void {
    const owner = pageOwner(filter)
    if (!owner) return
    this.choices.change(newMediaCounts, counts =>
      owner === 'general'
        ? Object.fromEntries(Object.keys(counts).map(key => [key, 0]))
        : { ...counts, [keyOf(owner)]: 0 },
    )
  }

  /** The devices' own word of how many there are, by device; that of all stands under no device. */
  addNewImageCounts(counts: ReadonlyMap<string | undefined, number>): void {
    const told = [...counts].map(([deviceId, count]) => [pageKey(deviceId), count] as const)
    this.choices.change(newMediaCounts, known => ({ ...known, ...Object.fromEntries(told) }))
  }

  #number(numbers: Choice<Numbers>, filter: FilterModel): number | undefined {
    const owner = pageOwner(filter)
    return owner && this.choices.of(numbers).value[keyOf(owner)]
  }
}

async function guarded<T>(work: Promise<T>): Promise<T | undefined> {
  try {
    return await work
  } catch (error) {
    AppLogger.w(`Gallery: the store has failed. ${error}`)
    return undefined
  }
}

const deviceIdOf = (owner: PageOwner): string | undefined => (owner === 'general' ? undefined : owner.deviceId)
const keyOf = (owner: PageOwner): string => pageKey(deviceIdOf(owner))
