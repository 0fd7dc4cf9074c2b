import { BehaviorSubject } from 'rxjs'
import { getOnDemandColorization } from '../../cloud/api_calls/gallery'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { mediaAnalyticsProperties } from '../../domain/gallery/media_analytics_properties'
import { MediaDeletionUseCase } from '../../domain/gallery/media_deletion'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { type ColorizationType, getNextPhotoVersion, hasColorizedPhoto } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { listOrSingleUrl } from '../../models/gallery/media_url'
import { normalizePanoramicSegments } from '../../models/gallery/panorama_parts_and_directions'
import { type HighQualityMediaRequestOutcome, HqUseCase } from './hq_use_case'
import { MediaDetailsBloc } from './media_details_bloc'

/** The colorization of the current item. All other items are shown in their original colors. */
interface Recolored {
  readonly guid: string | undefined
  readonly version: ColorizationType
}

const versionEvents: Readonly<Record<ColorizationType, string>> = {
  none: 'Gallery media_Noctera_Standard',
  enhanced: 'Gallery media_Noctera_Enhancement',
  colorized: 'Gallery media_Noctera_Colorization',
}

const dependenciesOf = (get: DependencyGetter) => ({
  gallery: get(GalleryBloc),
  favorites: get(GalleryBloc).favorites,
  details: get(MediaDetailsBloc),
  cloud: get(CloudProvider),
  hq: get(HqUseCase),
  deletion: get(MediaDeletionUseCase),
  gatekeeper: get(Gatekeeper),
  devices: get(LocalCamerasUseCase),
  analytics: get(AnalyticsUseCase),
})

/**
 * The user's actions on the current item. Their results go into the gallery's list, so that the grid shows them, too.
 */
export class MediaActionsBloc {
  static readonly of = (get: DependencyGetter) => new MediaActionsBloc(dependenciesOf(get))

  readonly #recolored = new BehaviorSubject<Recolored>({ guid: undefined, version: 'none' })
  readonly #coloring = new BehaviorSubject<ReadonlySet<string>>(new Set())
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    // When the user swipes to another item, show the new item in its original colors.
    this.#disposables.add(
      services.details.place.subscribe(() => {
        if (this.#shownGuid !== this.#recolored.value.guid) this.#show('none')
      }),
    )
  }

  get colorization(): ObservableValue<Recolored> {
    return this.#recolored
  }

  /** GUIDs of the items that the server is colorizing. */
  get coloring(): ObservableValue<ReadonlySet<string>> {
    return this.#coloring
  }

  toggleFavorite(item: GalleryItemModel): Promise<void> {
    this.track('Gallery Media Detail_Favorite', item)
    return this.services.favorites.update(item, !item.isFavorite)
  }

  /**
   * Switches to the item's next version, for example from the original to the colorized one. If there is only the
   * original, asks the server to colorize the item. Rejects if the colorization fails, unless the item no longer
   * exists.
   */
  async recolor(item: GalleryItemModel): Promise<void> {
    const { imageGuid } = item
    if (this.#coloring.value.has(imageGuid)) return
    if (hasColorizedPhoto(item, 'enhanced') || hasColorizedPhoto(item, 'colorized')) {
      const version = getNextPhotoVersion(item, this.#recolored.value.version)
      this.#show(version)
      this.services.analytics.track(versionEvents[version], {
        'Camera Model': item.device?.deviceType?.deviceTypeName ?? '',
      })
      return
    }
    this.#coloring.next(new Set([...this.#coloring.value, imageGuid]))
    try {
      const colored = await this.#requestColors(item)
      if (this.#shownGuid !== imageGuid) return
      this.#show(getNextPhotoVersion(colored, 'none'))
    } catch (error) {
      AppLogger.e(`Colorization failed for image ${imageGuid}`, error)
      if (await this.#stillExists(item)) throw error
    } finally {
      this.#coloring.next(new Set([...this.#coloring.value].filter(guid => guid !== imageGuid)))
    }
  }

  /** Resolves to whether the item was deleted. If not, the user sees a message. */
  async delete(item: GalleryItemModel): Promise<boolean> {
    const isDeleted = await this.services.deletion.deleteItem(item)
    if (isDeleted) this.services.details.ignoreRemoval(item)
    return isDeleted
  }

  async requestHq(item: GalleryItemModel, force?: boolean): Promise<HighQualityMediaRequestOutcome> {
    const outcome = await this.services.hq.request(item, force)
    // If the outcome is unknown, the request counts as pending. Otherwise the user could request the item again and pay
    // twice.
    if (outcome === 'done' || outcome === 'unclear') this.showAcceptedChange(item, () => ({ hqPhotoStatus: 'pending' }))
    else if (outcome === 'failed') void this.#stillExists(item)
    return outcome
  }

  async cancelHq(item: GalleryItemModel): Promise<HighQualityMediaRequestOutcome> {
    const outcome = await this.services.hq.cancel(item)
    if (outcome === 'done') this.showAcceptedChange(item, () => ({ hqPhotoStatus: 'notRequested' }))
    return outcome
  }

  /**
   * Immediately shows a change that the server has accepted, even if reloading the item fails. `change` gets the current
   * version of the item, which may contain a later change.
   */
  showAcceptedChange(item: GalleryItemModel, change: (current: GalleryItemModel) => Partial<GalleryItemModel>): void {
    const current = this.#latest(item)
    this.services.gallery.replace([{ ...current, ...change(current) }])
    void this.services.details.reload(item)
  }

  track(event: string, item: GalleryItemModel, more: { readonly 'Nocterra State'?: string } = {}): void {
    const camera = this.services.devices.cameras.find(item.device?.physicalDeviceIdentifier ?? '')
    this.services.analytics.track(event, { ...mediaAnalyticsProperties(item, camera), ...more })
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #shownGuid(): string | undefined {
    const { items, index } = this.services.details.place.value
    return items[index]?.imageGuid
  }

  #show(version: ColorizationType): void {
    this.#recolored.next({ guid: this.#shownGuid, version })
  }

  async #requestColors(item: GalleryItemModel): Promise<GalleryItemModel> {
    const version = {
      shortUrls: this.services.gatekeeper.isOn('cloudFrontShortenURL'),
      oldApi: this.services.gatekeeper.isOn('oldFileManagerApi'),
    }
    const response = await this.services.cloud.send(getOnDemandColorization(item, item.type, version))
    if (!response) throw new AppFailure('unreadable', 'The server returned no colorized image')
    const { colorizedImageUrl, enhancedColorizedImageUrl } = response
    const colored = normalizePanoramicSegments({
      ...this.#latest(item),
      colorizedImageUrl,
      enhancedColorizedImageUrl,
      colorizedImageUrls: listOrSingleUrl(response.colorizedImageUrls, colorizedImageUrl),
      enhancedColorizedImageUrls: listOrSingleUrl(response.enhancedColorizedImageUrls, enhancedColorizedImageUrl),
    })
    this.services.gallery.replace([colored])
    return colored
  }

  /**
   * Checks whether the item still exists after a request about it has failed. If it doesn't, the item is removed from
   * the list, and the user sees a message.
   */
  async #stillExists(item: GalleryItemModel): Promise<boolean> {
    await this.services.details.reload(item)
    return this.services.gallery.indexOf(item.imageGuid) >= 0
  }

  /** Returns the current version of the item, which may have changed during a request. */
  #latest(item: GalleryItemModel): GalleryItemModel {
    return this.services.gallery.itemAt(this.services.gallery.indexOf(item.imageGuid)) ?? item
  }
}
