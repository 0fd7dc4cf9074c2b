import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getOnDemandColorization } from '../../cloud/operations/gallery'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { mediaAnalyticsProperties } from '../../domain/gallery/media_analytics_properties'
import { MediaDeletion } from '../../domain/gallery/media_deletion'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { Get } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { type ColorizationType, hasVersion, nextColorization } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { normalizePanoramicSegments } from '../../models/gallery/panorama'
import { type HqOutcome, HqUseCase } from './hq_use_case'
import { MediaDetailsBloc } from './media_details_bloc'

/** The version in which the user sees an item. All others are shown as they are. */
interface Recolored {
  readonly guid: string | undefined
  readonly version: ColorizationType
}

const versionEvents: Readonly<Record<ColorizationType, string>> = {
  none: 'Gallery media_Noctera_Standard',
  enhanced: 'Gallery media_Noctera_Enhancement',
  colorized: 'Gallery media_Noctera_Colorization',
}

/** What the user does to the item on the screen. Its answers change the gallery's list, which all views show. */
export class MediaActionsBloc {
  static readonly of = (get: Get) =>
    new MediaActionsBloc(
      get(GalleryBloc),
      get(MediaDetailsBloc),
      get(CloudProvider),
      get(HqUseCase),
      get(MediaDeletion),
      get(Gatekeeper),
      get(LocalCamerasUseCase),
      get(AnalyticsUseCase),
    )

  readonly #recolored = new BehaviorSubject<Recolored>({ guid: undefined, version: 'none' })
  readonly #coloring = new BehaviorSubject<ReadonlySet<string>>(new Set())
  readonly #opened = new Disposables()

  constructor(
    private readonly gallery: Pick<GalleryBloc, 'replace' | 'updateFavorite' | 'itemAt' | 'indexOf'>,
    private readonly details: Pick<MediaDetailsBloc, 'place' | 'letGo' | 'reload'>,
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly hq: Pick<HqUseCase, 'request' | 'cancel'>,
    private readonly deletion: Pick<MediaDeletion, 'deleteItem'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {
    // Who swipes on sees the next picture as it was taken.
    this.#opened.add(
      details.place.subscribe(() => {
        if (this.#shownGuid !== this.#recolored.value.guid) this.#show('none')
      }),
    )
  }

  get recolored(): Value<Recolored> {
    return this.#recolored
  }

  /** The items whose colours the cloud is just guessing. */
  get coloring(): Value<ReadonlySet<string>> {
    return this.#coloring
  }

  toggleFavorite(item: GalleryItemModel): Promise<void> {
    this.track('Gallery Media Detail_Favorite', item)
    return this.gallery.updateFavorite(item, !item.isFavorite)
  }

  /** Shows the next version, or asks the cloud for one. Fails when there is none to be had. */
  async recolor(item: GalleryItemModel): Promise<void> {
    const { imageGuid } = item
    if (this.#coloring.value.has(imageGuid)) return
    if (hasVersion(item, 'enhanced') || hasVersion(item, 'colorized')) {
      const version = nextColorization(item, this.#recolored.value.version)
      this.#show(version)
      this.analytics.track(versionEvents[version], { 'Camera Model': item.device?.deviceType?.deviceTypeName ?? '' })
      return
    }
    this.#coloring.next(new Set([...this.#coloring.value, imageGuid]))
    try {
      const colored = await this.#askForColors(item)
      if (this.#shownGuid !== imageGuid) return
      this.#show(hasVersion(colored, 'enhanced') ? 'enhanced' : hasVersion(colored, 'colorized') ? 'colorized' : 'none')
    } catch (error) {
      AppLogger.e(`Colorization failed for image ${imageGuid}`, error)
      if (await this.#isThere(item)) throw error
    } finally {
      this.#coloring.next(new Set([...this.#coloring.value].filter(guid => guid !== imageGuid)))
    }
  }

  /** Tells the user when it doesn't work. */
  async delete(item: GalleryItemModel): Promise<void> {
    if (await this.deletion.deleteItem(item)) this.details.letGo(item)
  }

  async requestHq(item: GalleryItemModel, force?: boolean): Promise<HqOutcome> {
    const outcome = await this.hq.request(item, force)
    // Nobody is to pay for it twice: it counts as asked for until the cloud says that it wasn't.
    if (outcome === 'done' || outcome === 'unclear') this.showTaken(item, { hqPhotoStatus: 'pending' })
    else if (outcome === 'failed') void this.#isThere(item)
    return outcome
  }

  async cancelHq(item: GalleryItemModel): Promise<HqOutcome> {
    const outcome = await this.hq.cancel(item)
    if (outcome === 'done') this.showTaken(item, { hqPhotoStatus: 'notRequested' })
    return outcome
  }

  /** The cloud has taken a change: it shows at once, also where the cloud's own word of the item doesn't come through. */
  showTaken(item: GalleryItemModel, change: Partial<GalleryItemModel>): void {
    this.gallery.replace([{ ...this.#latest(item), ...change }])
    void this.details.reload(item)
  }

  /** With what reports tell of the item. */
  track(event: string, item: GalleryItemModel, more: { readonly 'Nocterra State'?: string } = {}): void {
    const camera = this.local.cameras.find(item.device?.physicalDeviceIdentifier ?? '')
    this.analytics.track(event, { ...mediaAnalyticsProperties(item, camera), ...more })
  }

  dispose(): void {
    this.#opened.dispose()
  }

  get #shownGuid(): string | undefined {
    const { items, index } = this.details.place.value
    return items[index]?.imageGuid
  }

  #show(version: ColorizationType): void {
    this.#recolored.next({ guid: this.#shownGuid, version })
  }

  async #askForColors(item: GalleryItemModel): Promise<GalleryItemModel> {
    const version = {
      shortUrls: this.gatekeeper.isOn('cloudFrontShortenURL'),
      oldApi: this.gatekeeper.isOn('oldFileManagerApi'),
    }
    const answer = await this.cloud.send(getOnDemandColorization(item, item.type, version))
    if (!answer) throw new AppFailure('unreadable', 'The cloud sent no colours')
    const { colorizedImageUrl, enhancedColorizedImageUrl } = answer
    const colored = normalizePanoramicSegments({
      ...this.#latest(item),
      colorizedImageUrl,
      enhancedColorizedImageUrl,
      colorizedImageUrls: urlsOf(answer.colorizedImageUrls, colorizedImageUrl),
      enhancedColorizedImageUrls: urlsOf(answer.enhancedColorizedImageUrls, enhancedColorizedImageUrl),
    })
    this.gallery.replace([colored])
    return colored
  }

  /** What the cloud refuses it may not have any more. Then the user hears that, and the list loses it. */
  async #isThere(item: GalleryItemModel): Promise<boolean> {
    await this.details.reload(item)
    return this.gallery.indexOf(item.imageGuid) >= 0
  }

  /** It may have been changed while the cloud was busy. */
  #latest(item: GalleryItemModel): GalleryItemModel {
    return this.gallery.itemAt(this.gallery.indexOf(item.imageGuid)) ?? item
  }
}

const urlsOf = (urls: readonly string[] | undefined, single: string | undefined): readonly string[] =>
  urls?.some(url => url !== '') ? urls : single ? [single] : []
