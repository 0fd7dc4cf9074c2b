import * as z from 'zod/mini'
import {
  acknowledgeLowPhotosNotification,
  checkLowRemainingPhotos,
  type LowRemainingPhotoModel,
} from '../../cloud/api_calls/low_photos'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { provideWhileSignedIn } from '../../kernel/scope'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'

/**
 * For each device ID: when the user saw the warning that the plan has few photos left. Only contains warnings that
 * the app failed to report to the server.
 */
const unconfirmedWarnings = defineUserPreference('low_photos_acknowledged_ids', z.record(z.string(), z.number()), {})
const repeatAfterMs = 48 * 3_600_000

/** Finds cameras whose plan is running out of photos, so that the user is warned about each of them once. */
export class LowRemainingPhotosUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new LowRemainingPhotosUseCase(get(CloudProvider), get(PreferenceStore)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly preferences: PreferenceStore,
  ) {}

  /** Finds the next camera that needs a warning. Never rejects: if the request fails, there is no warning. */
  async next(): Promise<LowRemainingPhotoModel | undefined> {
    try {
      const low = await this.cloud.send(checkLowRemainingPhotos())
      const warnedAt = low && this.preferences.of(unconfirmedWarnings).value[low.physicalDeviceIdentifier]
      return warnedAt !== undefined && getMillisecondsSince(warnedAt) < repeatAfterMs ? undefined : low
    } catch (error) {
      AppLogger.d(`Failed to check low remaining photos ${error}`)
      return undefined
    }
  }

  /** Tells the server that the user has been warned about this camera. Call this when the user sees the warning. */
  async acknowledge({ physicalDeviceIdentifier: id }: LowRemainingPhotoModel): Promise<void> {
    try {
      await this.cloud.send(acknowledgeLowPhotosNotification(id))
      this.preferences.change(unconfirmedWarnings, ({ [id]: _, ...others }) => others)
    } catch (error) {
      AppLogger.e('Failed to notify server that low number of photos message has been received', error)
      this.preferences.change(unconfirmedWarnings, warnings => ({ ...warnings, [id]: Date.now() }))
    }
  }
}
