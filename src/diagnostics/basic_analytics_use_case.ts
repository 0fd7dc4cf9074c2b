/*
 * Sends analytics events after adding the owner's profile data and the device's fields to them.
 * The device is held in two private fields that setDevice fills, while the profile is read again
 * for each event. Values that aren't known go out as empty strings, so an event is sent even if
 * the profile can't be loaded.
 */
import { deviceKindName } from '../models/camera/device_kind'
import type { Model } from '../models/camera/product_model_and_device_type'
import type { AnalyticsUseCase } from './analytics_use_case'
import { AppLogger } from './app_logger'
import type { AnalyticsUser } from './current_user'
import type { AnalyticsProperties } from './product_analytics'

/** Analytics of one device: adds the device and its owner to each event. */
export class BasicAnalyticsUseCase {
  #imei: string | undefined
  #model: Model | undefined

  constructor(
    private readonly analytics: AnalyticsUseCase,
    private readonly readUser: () => Promise<AnalyticsUser | undefined>,
  ) {}

  /**
   * Replaces both values at once, so a call without `imei` or `model` clears that one.
   */
  setDevice({ imei, model }: { readonly imei?: string | undefined; readonly model?: Model | undefined }): void {
    this.#imei = imei
    this.#model = model
  }

  /** Sends an event. Leaves out the IMEI while the user replaces an old device with a new one. */
  async trackEvent(
    name: string,
    properties: AnalyticsProperties = {},
    { isReplacementFlow = false } = {},
  ): Promise<void> {
    const user = await this.readUser().catch(error => {
      AppLogger.d(`Onboarding device analytics can't receive profile. ${error}`)
      return undefined
    })
    // Later spreads win: `properties` can override the user fields above it, but not 'Device Type'
    // below it.
    this.analytics.track(name, {
      'First Name': user?.firstName ?? '',
      'Last Name': user?.lastName ?? '',
      'Email Address': user?.email ?? '',
      'Number of Owned Cameras': user?.ownedCameras ?? '',
      'Number of Shared Cameras': user?.sharedCameras ?? '',
      'SignUp Date': user?.signedUpAtSeconds ?? '',
      ...properties,
      ...(isReplacementFlow ? {} : { 'IMEI Number': this.#imei ?? '' }),
      'Device Type': deviceKindName(this.#model),
    })
  }
}
