import { AppLogger } from '../../diagnostics/app_logger'
import { type FilterModel, filterDeviceIds, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { SecureStore } from '../../platform/secure_store'
import type { GalleryInitialPageDBProvider } from '../../storage/gallery_initial_page_db_provider'
import { galleryKeys, parseRecord } from './gallery_stores'

/** Which page is kept: that of all cameras, or of one. */
type PageOwner = 'general' | { readonly deviceId: string }

/** Only what people open again and again is worth keeping: everything, or everything of one camera. */
export function pageOwner(filter: FilterModel): PageOwner | undefined {
  if (!isSameFilter(filter, initialFilter, { considerCamera: false })) return undefined
  const [deviceId, ...others] = filterDeviceIds(filter)
  if (others.length > 0) return undefined
  return deviceId === undefined ? 'general' : { deviceId }
}

type NumbersKey = typeof galleryKeys.counts | typeof galleryKeys.newCounts

/**
 * Remembers a gallery's first page, so that it shows at once the next time, with how many media there were and how many
 * have come since. Filters whose page isn't kept are answered with nothing.
 */
export class GalleryInitialPageCacheUseCase {
  /** Texts hold the numbers of all pages, and a page is changed as a whole: so one change waits for the other. */
  #lastChange: Promise<void> = Promise.resolve()

  constructor(
    private readonly texts: SecureStore,
    private readonly pages: GalleryInitialPageDBProvider,
  ) {}

  async getFirstPage(filter: FilterModel): Promise<readonly GalleryItemModel[]> {
    const owner = pageOwner(filter)
    if (!owner) return []
    try {
      return await this.pages.loadPage(deviceIdOf(owner))
    } catch (error) {
      AppLogger.w(`Gallery: the stored first page can not be read. ${error}`)
      return []
    }
  }

  async saveFirstPage(items: readonly GalleryItemModel[], filter: FilterModel): Promise<void> {
    const owner = pageOwner(filter)
    if (!owner) return
    await this.#inTurn(async () => {
      await this.pages.savePage(items, deviceIdOf(owner))
    })
  }

  /** Changes an item wherever it is kept. */
  async updateItem(item: GalleryItemModel, deviceIds: readonly string[]): Promise<void> {
    await this.#editPages(deviceIds, items =>
      items.map(each => (each.imageGuid === item.imageGuid ? { ...each, isFavorite: item.isFavorite } : each)),
    )
  }

  async removeItem(guid: string, deviceIds: readonly string[]): Promise<void> {
    await this.#editPages(deviceIds, items => items.filter(item => item.imageGuid !== guid))
  }

  async getPageCount(filter: FilterModel): Promise<number | undefined> {
    return this.#number(galleryKeys.counts, filter)
  }

  setPageCount(count: number, filter: FilterModel): Promise<void> {
    const owner = pageOwner(filter)
    return owner
      ? this.#change(galleryKeys.counts, counts => ({ ...counts, [keyOf(owner)]: count }))
      : Promise.resolve()
  }

  /** How many media have come since the gallery was last loaded. */
  async getNewImageCount(filter: FilterModel): Promise<number> {
    return (await this.#number(galleryKeys.newCounts, filter)) ?? 0
  }

  /** Who has seen all cameras' media has seen each camera's. */
  resetNewImageCount(filter: FilterModel): Promise<void> {
    const owner = pageOwner(filter)
    if (!owner) return Promise.resolve()
    return this.#change(galleryKeys.newCounts, counts =>
      owner === 'general' ? mapValues(counts, () => 0) : { ...counts, [keyOf(owner)]: 0 },
    )
  }

  /** The devices' own word of how many there are, by device; that of all stands under no device. */
  addNewImageCounts(counts: ReadonlyMap<string | undefined, number>): Promise<void> {
    const told = [...counts].map(([deviceId, count]) => [keyOf(deviceId ? { deviceId } : 'general'), count] as const)
    return this.#change(galleryKeys.newCounts, known => ({ ...known, ...Object.fromEntries(told) }))
  }

  async #number(key: NumbersKey, filter: FilterModel): Promise<number | undefined> {
    const owner = pageOwner(filter)
    const number = owner && parseRecord(await this.texts.read(key))[keyOf(owner)]
    return typeof number === 'number' ? number : undefined
  }

  #change(key: NumbersKey, change: (numbers: Readonly<Record<string, unknown>>) => Readonly<Record<string, unknown>>) {
    return this.#inTurn(async () => {
      const former = parseRecord(await this.texts.read(key))
      await this.texts.write(key, JSON.stringify(change(former)))
    })
  }

  #editPages(
    deviceIds: readonly string[],
    edit: (items: readonly GalleryItemModel[]) => readonly GalleryItemModel[],
  ): Promise<void> {
    return this.#inTurn(async () => {
      for (const deviceId of [undefined, ...deviceIds]) {
        const items = await this.pages.loadPage(deviceId)
        if (items.length > 0) await this.pages.savePage(edit(items), deviceId)
      }
    })
  }

  #inTurn(step: () => Promise<void>): Promise<void> {
    this.#lastChange = this.#lastChange
      .then(step)
      .catch(error => AppLogger.w(`Gallery: the store has failed. ${error}`))
    return this.#lastChange
  }
}

const deviceIdOf = (owner: PageOwner): string | undefined => (owner === 'general' ? undefined : owner.deviceId)
const keyOf = (owner: PageOwner): string => (owner === 'general' ? owner : `device_${owner.deviceId}`)

const mapValues = (record: Readonly<Record<string, unknown>>, map: () => number) =>
  Object.fromEntries(Object.keys(record).map(key => [key, map()]))
