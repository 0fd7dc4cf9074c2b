/*
 * Keeps one record per device and one for all devices together. Saving overwrites the record of
 * that key, and loading gives an empty list if there is none.
 */
import * as z from 'zod/mini'
import { GalleryItemModel } from '../models/gallery/gallery_item_model'
import { listOf } from '../models/json'
import { DbProvider } from './db_provider'
import type { KeyValueStore } from './key_value_store'

const GalleryPage = z.object({ items: listOf(GalleryItemModel, 'stored picture') })
type GalleryPage = z.infer<typeof GalleryPage>

/** The first page of the gallery, of all devices and of each, so that something shows at once. */
export class GalleryInitialPageDBProvider extends DbProvider<GalleryPage> {
  constructor(store: KeyValueStore) {
    super(store, 'GalleryFirstPageDB', GalleryPage)
  }

  savePage(items: readonly GalleryItemModel[], deviceId?: string): Promise<boolean> {
    return this.store.put(this.box, keyOf(deviceId), { items })
  }

  async loadPage(deviceId?: string): Promise<readonly GalleryItemModel[]> {
    return (await this.getById(keyOf(deviceId)))?.items ?? []
  }
}

/**
 * An undefined or empty id gives 'general'. The prefix keeps a device with the id 'general' from
 * overwriting the shared record.
 */
const keyOf = (deviceId: string | undefined): string => (deviceId ? `device_${deviceId}` : 'general')
