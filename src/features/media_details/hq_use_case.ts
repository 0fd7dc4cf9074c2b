import { getMediaById } from '../../cloud/api_calls/gallery'
import { cancelHq, requestHq } from '../../cloud/api_calls/high_quality_versions'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { mediaAnalyticsProperties } from '../../domain/gallery/media_analytics_properties'
import { AutomaticMediaPurchases } from '../../domain/plans/automatic_media_purchases'
import { buySingleVideo } from '../../domain/plans/buy_single_video'
import { PurchaseProcessor, type UnsentReason } from '../../domain/plans/purchases'
import { AppFailure, type DeviceRefusal } from '../../kernel/failure'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { hasPermission } from '../../models/camera/device_access_rights'
import { supportsHqRequest } from '../../models/camera/device_kind'
import { modelFromCode } from '../../models/camera/product_model_and_device_type'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { mediaActionsTexts } from './media_actions_texts'

/**
 * The result of a request. `pendingLimit`: the camera has too many pending requests. `photoLimit`, `videoLimit`: the
 * camera's plan has no high-quality photos or videos left.
 */
export type HighQualityMediaRequestOutcome =
  | 'done'
  | 'pendingLimit'
  | 'photoLimit'
  | 'videoLimit'
  | 'cardRefused'
  | 'unclear'
  | 'failed'
  | DeviceRefusal
  | UnsentReason

const limits: readonly (readonly [code: string, outcome: HighQualityMediaRequestOutcome])[] = [
  ['MaxPendingHqImagesPerDeviceReached', 'pendingLimit'],
  ['MaxPendingHqVideosPerDeviceReached', 'pendingLimit'],
  ['HqPhotoSubscriptionLimit', 'photoLimit'],
  ['HqVideoSubscriptionLimit', 'videoLimit'],
  ['PaymentError', 'cardRefused'],
  ['PaymentCardNearlyExpired', 'cardRefused'],
]

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  gatekeeper: get(Gatekeeper),
  devices: get(LocalCamerasUseCase),
  analytics: get(AnalyticsUseCase),
  automaticPurchases: get(AutomaticMediaPurchases),
  purchases: get(PurchaseProcessor),
})

/**
 * Requests the high-quality version of a photo or video from its camera, or cancels the request. Cameras first send
 * only a small version.
 */
export class HqUseCase {
  static readonly provided = provideWhileSignedIn(get => new HqUseCase(dependenciesOf(get)))

  /** The result of the newest request for each photo or video, by GUID. */
  readonly #newest = new Map<string, Promise<HighQualityMediaRequestOutcome>>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Whether the item's camera can send a high-quality version, and the user may request it. */
  canRequest({ imageSource, isOnDemand, type, device }: GalleryItemModel): boolean {
    if (imageSource !== 'device' || isOnDemand !== false || type === 'cameraVideo' || !device) return false
    return supportsHqRequest(modelFromCode(device.deviceType?.model)) && hasPermission(device, 'hqRequest')
  }

  /**
   * Requests the high-quality version. Never rejects: the result tells what went wrong. `force`: the plan has refused
   * the video, and the user has agreed to buy it. If `force` is undefined, the user's setting decides.
   */
  request(item: GalleryItemModel, force?: boolean): Promise<HighQualityMediaRequestOutcome> {
    this.#track(item, 'Request')
    const isFirst = !this.#newest.has(item.imageGuid)
    const sent = force ? Promise.resolve('videoLimit' as const) : this.#request(item, false)
    const result: Promise<HighQualityMediaRequestOutcome> = sent.then(async outcome => {
      if (outcome !== 'videoLimit' || force === false) return outcome
      const isAllowed = force ?? (await this.#mayBuyWithoutAsking(item))
      // If this is the only request, ask the user at once. On a weak connection, the status could take long.
      if (!isAllowed && isFirst && this.#newest.get(item.imageGuid) === result) {
        this.#newest.delete(item.imageGuid)
        return outcome
      }
      const status = await this.#loadStatus(item)
      // Another phone has just bought it. Or the same request was sent before and got the plan's last video, but its
      // response was lost.
      if (status === 'pending' || status === 'completed') return 'done'
      if (status !== 'notRequested' || !isAllowed) return force ? 'failed' : outcome
      // If the user has stopped waiting and tapped again, only the newest request buys. Otherwise, each of them would.
      const newest = this.#newest.get(item.imageGuid)
      return newest && newest !== result ? newest : this.#request(item, true)
    })
    this.#newest.set(item.imageGuid, result)
    return result
  }

  async #request(item: GalleryItemModel, mayCharge: boolean): Promise<HighQualityMediaRequestOutcome> {
    try {
      if (mayCharge && item.type === 'animatedThumbnails') return await this.#buy(item)
      await this.services.cloud.send(requestHq(item, false, this.#version))
      return 'done'
    } catch (error) {
      if (!item.is4KSupported) this.#track(item, 'Download Error')
      const { kind, code = '', message, deviceRefusal } = AppFailure.from(error)
      const outcome = limits.find(([limit]) => `${code} ${message}`.includes(limit))?.[1]
      if (!outcome) AppLogger.e(`HQ request of ${item.imageGuid} failed`, error)
      return outcome ?? deviceRefusal ?? (kind === 'unclear' ? 'unclear' : 'failed')
    }
  }

  async cancel(item: GalleryItemModel): Promise<HighQualityMediaRequestOutcome> {
    this.#track(item, 'Request Cancel')
    try {
      await this.services.cloud.send(cancelHq(item, this.#version))
      return 'done'
    } catch (error) {
      AppLogger.e(`HQ request of ${item.imageGuid} was not cancelled`, error)
      return AppFailure.from(error).kind === 'unclear' ? 'unclear' : 'failed'
    }
  }

  async #mayBuyWithoutAsking({ device }: GalleryItemModel): Promise<boolean> {
    if (!device) return false
    return this.services.automaticPurchases.isAllowedFor(device.physicalDeviceIdentifier, device)
  }

  /** Loads the server's current status of the request. Undefined if that fails. */
  async #loadStatus(item: GalleryItemModel): Promise<GalleryItemModel['hqPhotoStatus'] | undefined> {
    const current = await this.services.cloud.send(getMediaById(item, this.#version)).catch(() => undefined)
    return current?.hqPhotoStatus
  }

  async #buy(item: GalleryItemModel): Promise<HighQualityMediaRequestOutcome> {
    const { imageGuid, deviceId, device } = item
    const camera = {
      id: device?.physicalDeviceIdentifier ?? '',
      name: device?.name ?? mediaActionsTexts.limits.thisCamera,
    }
    const video = { item: { imageGuid, deviceId, ...this.#version } }
    const result = await buySingleVideo(this.services.purchases, camera, video, requestHq(item, true, this.#version))
    if (result === 'ordered') return 'done'
    return result === 'notOrdered' ? 'failed' : result
  }

  get #version() {
    return { oldApi: this.services.gatekeeper.isOn('oldFileManagerApi') }
  }

  #track(item: GalleryItemModel, about: string): void {
    const kind = item.is4KSupported ? '4K Photo' : item.type === 'animatedThumbnails' ? 'HD Video' : 'HD Photo'
    const camera = this.services.devices.cameras.find(item.device?.physicalDeviceIdentifier ?? '')
    const properties = mediaAnalyticsProperties(item, camera, item.is4KSupported ? 'short' : 'extended')
    this.services.analytics.track(`Gallery Media Detail - ${kind} ${about}`, properties)
  }
}
