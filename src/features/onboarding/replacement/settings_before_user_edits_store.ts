import * as z from 'zod/mini'
import { AppLogger } from '../../../diagnostics/app_logger'
import {
  defaultUploadResolution,
  getDefaultDeviceSettings,
  settingFactoryOf,
} from '../../../domain/devices/settings/setting_factory'
import {
  parseSettingsWithoutDefaults,
  type SettingsModel,
  serializeDeviceSettings,
} from '../../../domain/devices/settings/settings_model'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { findTimeZoneMatchingPhone } from '../../../domain/devices/settings/time_zone'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { DeviceReplacementRecord } from '../../../models/camera/device_replacement'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'

const Snapshot = z.object({
  replacementId: z.number(),
  settings: z.record(z.string(), z.unknown()),
  timezone: z.optional(z.string()),
})
const snapshots = defineUserPreference('replacement_initial_settings', z.array(Snapshot), [])
const maxSnapshots = 20

/**
 * If the settings were last updated within this time after the setup, the app assumes that the user hasn't changed
 * them yet.
 */
const setupGraceMs = 60_000

export interface SettingsBeforeUserEdits {
  readonly settings: SettingsModel
  readonly timezone: string | undefined
}

/**
 * Remembers the settings that a replacement device had before the user changed anything. The app compares them with
 * the current settings to find out what the user has changed. The app loads the original settings from the server
 * after the setup, because it doesn't know the factory settings of most models.
 */
export class SettingsBeforeUserEditsStore {
  static readonly provided = provideWhileSignedIn(
    get => new SettingsBeforeUserEditsStore(get(SettingsUseCase), get(PreferenceStore)),
  )

  readonly #checked = new Set<number>()

  constructor(
    private readonly settings: Pick<SettingsUseCase, 'load'>,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'change'>,
  ) {}

  /**
   * Loads and stores the current settings of the new device. Call this before the old device's plan is moved. Stores
   * nothing if the settings were changed after the setup.
   */
  async capture(replacementId: number, { updatedAt }: DeviceReplacementRecord, device: AppCameraModel): Promise<void> {
    if (this.#checked.has(replacementId) || this.#find(replacementId)) return
    this.#checked.add(replacementId)
    try {
      const { settings, status, timestampMs } = await this.settings.load(device)
      const isUntouched = timestampMs <= Date.parse(updatedAt ?? '') + setupGraceMs
      if (status === 'empty' || !isUntouched) return
      const snapshot = { replacementId, settings: serializeDeviceSettings(settings), timezone: device.timezone }
      this.preferences.change(snapshots, all => [...all, snapshot].slice(-maxSnapshots))
    } catch (error) {
      AppLogger.d(`Failed to load the initial settings of a device: ${error}`)
      if (AppFailure.from(error).isConnectionFailure) this.#checked.delete(replacementId)
    }
  }

  /**
   * Returns the settings that `capture` has stored for this replacement. Missing settings get the default values of
   * the device's model.
   */
  of(replacementId: number | undefined, { model, firmware }: AppCameraModel): SettingsBeforeUserEdits {
    const factory = settingFactoryOf(model)
    const { settings = {}, timezone = findTimeZoneMatchingPhone() } = this.#find(replacementId) ?? {}
    return {
      settings: {
        ...getDefaultDeviceSettings(factory),
        uploadResolution: defaultUploadResolution(factory, firmware),
        ...parseSettingsWithoutDefaults(settings),
      },
      timezone,
    }
  }

  #find(replacementId: number | undefined) {
    return this.preferences.of(snapshots).value.find(each => each.replacementId === replacementId)
  }
}
