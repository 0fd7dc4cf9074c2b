import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import {
  type FilterModel,
  getGalleryFilterDeviceIds,
  isSameGalleryFilter,
  unrestrictedGalleryFilter,
} from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { type PreferenceDefinition, PreferenceStore } from '../../storage/preference_store'
import { GalleryInitialPageDBProvider, pageKey } from './gallery_initial_page_db_provider'
import { storedNewMediaCounts, storedTotalMediaCounts } from './gallery_view_history'

/**
 * Returns the cache key for a gallery's first page. Undefined if this page isn't cached: the app only caches the
 * unfiltered galleries of all cameras and of single cameras.
 */
export function getGalleryCacheKey(filter: FilterModel): string | undefined {
  if (!isSameGalleryFilter(filter, unrestrictedGalleryFilter, { considerCamera: false })) return undefined
  const [deviceId, ...others] = getGalleryFilterDeviceIds(filter)
  return others.length > 0 ? undefined : pageKey(deviceId)
}

type Numbers = Readonly<Record<string, number>>

/**
 * Stores the beginning of a gallery's list, so that it shows at once on the next visit. Also stores the total number
 * of media and the number of new ones. Only works for the gallery of all cameras and for that of a single camera,
 * without other filters. Storage errors are only logged.
 */
export class GalleryInitialPageCacheUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new GalleryInitialPageCacheUseCase(get(PreferenceStore), get(GalleryInitialPageDBProvider)),
  )

  constructor(
    private readonly preferences: PreferenceStore,
    private readonly pages: GalleryInitialPageDBProvider,
  ) {}

  async getFirstPage(filter: FilterModel): Promise<readonly GalleryItemModel[]> {
    const key = getGalleryCacheKey(filter)
    if (!key) return []
    return (await undefinedOnError(this.pages.loadPage(key))) ?? []
  }

  async saveFirstPage(items: readonly GalleryItemModel[], filter: FilterModel): Promise<void> {
    const key = getGalleryCacheKey(filter)
    if (key) await undefinedOnError(this.pages.savePage(items, key))
  }

  /** Updates an item's favorite mark in all stored pages. */
  async updateItem({ imageGuid, isFavorite, device }: GalleryItemModel): Promise<void> {
    const update = (items: readonly GalleryItemModel[]) =>
      items.map(each => (each.imageGuid === imageGuid ? { ...each, isFavorite } : each))
    await undefinedOnError(this.pages.editPages([pageKey(), pageKey(device?.physicalDeviceIdentifier)], update))
  }

  async removeItems(removed: readonly GalleryItemModel[]): Promise<void> {
    const guids = new Set(removed.map(item => item.imageGuid))
    const keys = removed.map(({ device }) => pageKey(device?.physicalDeviceIdentifier))
    const remove = (items: readonly GalleryItemModel[]) => items.filter(item => !guids.has(item.imageGuid))
    await undefinedOnError(this.pages.editPages([pageKey(), ...keys], remove))
  }

  /** Deletes all stored pages. Call this after a change that may affect any of them. */
  async forget(): Promise<void> {
    await undefinedOnError(this.pages.clear())
  }

  getPageCount(filter: FilterModel): number | undefined {
    return this.#readNumber(storedTotalMediaCounts, filter)
  }

  setPageCount(count: number, filter: FilterModel): void {
    const key = getGalleryCacheKey(filter)
    if (key) this.preferences.change(storedTotalMediaCounts, counts => ({ ...counts, [key]: count }))
  }

  /** The number of media that have arrived since the gallery was last loaded. */
  getNewImageCount(filter: FilterModel): number {
    return this.#readNumber(storedNewMediaCounts, filter) ?? 0
  }

  /**
   * Resets the number of new media. For the gallery of all cameras, this also resets the number of each single camera.
   */
  resetNewImageCount(filter: FilterModel): void {
    const key = getGalleryCacheKey(filter)
    if (!key) return
    this.preferences.change(storedNewMediaCounts, counts =>
      key === pageKey() ? Object.fromEntries(Object.keys(counts).map(each => [each, 0])) : { ...counts, [key]: 0 },
    )
  }

  /** Saves the numbers of new media that the devices report, by device ID. The total has the key `undefined`. */
  addNewImageCounts(counts: ReadonlyMap<string | undefined, number>): void {
    const entries = [...counts].map(([deviceId, count]) => [pageKey(deviceId), count] as const)
    this.preferences.change(storedNewMediaCounts, current => ({ ...current, ...Object.fromEntries(entries) }))
  }

  #readNumber(numbers: PreferenceDefinition<Numbers>, filter: FilterModel): number | undefined {
    const key = getGalleryCacheKey(filter)
    return key === undefined ? undefined : this.preferences.of(numbers).value[key]
  }
}

async function undefinedOnError<T>(work: Promise<T>): Promise<T | undefined> {
  try {
    return await work
  } catch (error) {
    AppLogger.w(`Gallery: Failed to access the stored first page. ${error}`)
    return undefined
  }
}
