import * as z from 'zod/mini'
import { provideWhileSignedIn } from '../../kernel/scope'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { createLenientListSchema } from '../../models/json_schemas'
import { DbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'

const GalleryPage = z.object({ items: createLenientListSchema(GalleryItemModel, 'stored photo') })
type GalleryPage = z.infer<typeof GalleryPage>
type Items = readonly GalleryItemModel[]

/** Stores the first page of the gallery for all devices together and for each device. */
export class GalleryInitialPageDBProvider extends DbProvider<GalleryPage> {
  static readonly provided = provideWhileSignedIn(get => new GalleryInitialPageDBProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'GalleryFirstPageDB', GalleryPage)
  }

  savePage(items: Items, key: string): Promise<boolean> {
    return this.keyValueStore.put(this.box, key, { items })
  }

  async loadPage(key: string): Promise<Items> {
    return (await this.getById(key))?.items ?? []
  }

  /** Edits stored pages in one transaction, so that a page that was saved in the meantime isn't lost. */
  async editPages(keys: readonly string[], edit: (items: Items) => Items): Promise<void> {
    const changes = keys.map(key => [
      key,
      (stored: unknown) => {
        const page = GalleryPage.safeParse(stored).data
        return page && { items: edit(page.items) }
      },
    ])
    await this.keyValueStore.change(this.box, Object.fromEntries(changes))
  }
}

/** The storage key for the first gallery page of a device, or of all devices if `deviceId` is undefined. */
export const pageKey = (deviceId?: string): string => (deviceId ? `device_${deviceId}` : 'general')
