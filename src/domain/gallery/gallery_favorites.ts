import { AppLogger } from '../../diagnostics/app_logger'
import type { Feedback } from '../../kernel/feedback'
import type { ObservableValue } from '../../kernel/state'
import type { FilterModel } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { CloudGalleryUseCase, SavedFavorites } from './cloud_gallery_use_case'
import { galleryErrorTexts as texts } from './gallery_error_texts'
import type { GalleryInitialPageCacheUseCase } from './gallery_initial_page_cache_use_case'
import type { GalleryMediaStore } from './gallery_media_store'

/** Adds and removes favorites in a gallery's list. Shows a message if the server doesn't save them. */
export class GalleryFavorites {
  constructor(
    private readonly list: GalleryMediaStore,
    private readonly cloud: Pick<CloudGalleryUseCase, 'updateFavorites'>,
    private readonly firstPages: Pick<GalleryInitialPageCacheUseCase, 'updateItem'>,
    private readonly feedback: Pick<Feedback, 'clearMessage' | 'showFailure'>,
    private readonly filter: ObservableValue<FilterModel>,
  ) {}

  /** Adds or removes a favorite. The change shows at once and is reverted if the request fails. */
  async update(item: GalleryItemModel, isFavorite: boolean): Promise<void> {
    const { imageGuid } = item
    const isBeingSent = this.list.favoriteOf(imageGuid)?.isSaved === false
    this.feedback.clearMessage()
    this.list.setFavorite(imageGuid, isFavorite, { isSaved: false })
    // An earlier call is still sending a request, and sends the user's last choice afterwards. Parallel requests could
    // arrive in the wrong order.
    if (isBeingSent) return
    let saved = item.isFavorite ?? false
    try {
      for (let next = isFavorite; next !== saved; next = this.list.favoriteOf(imageGuid)?.isFavorite ?? saved) {
        await this.cloud.updateFavorites([item], next)
        saved = next
      }
    } catch (error) {
      this.#reportFailure(error)
    }
    this.list.setFavorite(imageGuid, saved, { isSaved: true })
    void this.firstPages.updateItem({ ...item, isFavorite: saved })
    if (this.filter.value.onlyFavorites && !saved) this.list.remove(new Set([imageGuid]))
  }

  /**
   * Marks all these items as favorites. Resolves to the number of added favorites, or to undefined if the request fails.
   */
  async addAll(chosen: readonly GalleryItemModel[]): Promise<number | undefined> {
    const items = chosen.filter(item => !item.isFavorite)
    if (items.length === 0) return 0
    this.feedback.clearMessage()
    try {
      const added = await this.cloud.updateFavorites(items, true)
      for (const item of added) void this.firstPages.updateItem({ ...item, isFavorite: true })
      return added.length
    } catch (error) {
      this.#reportFailure(error)
      return undefined
    }
  }

  /** Shows favorites that were saved by this gallery or another one, unless the user has just changed them again. */
  showSaved({ guids, isFavorite }: SavedFavorites): void {
    const saved = guids.filter(guid => this.list.favoriteOf(guid)?.isSaved !== false)
    for (const guid of saved) this.list.setFavorite(guid, isFavorite, { isSaved: true })
    if (this.filter.value.onlyFavorites && !isFavorite) this.list.remove(new Set(saved))
  }

  #reportFailure(error: unknown): void {
    AppLogger.e('Failed to update favorite items', error)
    this.feedback.showFailure(error, texts.galleryUpdateError)
  }
}
