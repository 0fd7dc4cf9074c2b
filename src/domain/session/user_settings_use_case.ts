import { BehaviorSubject } from 'rxjs'
import { setUserNotificationSettings } from '../../cloud/api_calls/notifications'
import { getUserSettings } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { UserSettingsModel } from '../../models/user_settings_model'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { KeyValueStore } from '../../storage/key_value_store'

const box = 'UserSettingsDB'
const key = 'UserSettingsDBItemKey'

/** The settings of the user's account. */
export class UserSettingsUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new UserSettingsUseCase(get(CloudProvider), get(KeyValueStore), get(ClearCacheUseCase)),
  )

  readonly #settings = new BehaviorSubject<UserSettingsModel | undefined>(undefined)
  /** Counts the user's changes. A response is ignored if the user has changed something since the request. */
  #changes = 0

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: KeyValueStore,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('user settings', () => this.#settings.next(undefined))
  }

  get settings(): ObservableValue<UserSettingsModel | undefined> {
    return this.#settings
  }

  /**
   * Loads the settings from the server. Never rejects. If the request fails, keeps the current settings or, with
   * `restoreFromLocal`, shows those that are stored on the phone.
   */
  async load({ restoreFromLocal = false } = {}): Promise<void> {
    const changes = this.#changes
    const settings = await this.cloud.send(getUserSettings()).catch(error => {
      // The user has signed out, and the stored settings are being deleted.
      if (AppFailure.from(error).kind === 'cancelled') return 'left'
      AppLogger.e('Can not load user settings', error)
      return undefined
    })
    if (settings === 'left') return
    if (!settings) return restoreFromLocal ? this.#restore() : undefined
    if (changes === this.#changes) await this.#save(settings)
  }

  /** Turns push notifications on or off for all of the user's phones. */
  async setPushNotifications(isPushNotificationEnabled: boolean): Promise<void> {
    await this.cloud.send(setUserNotificationSettings(isPushNotificationEnabled))
    this.#changes++
    if (this.#settings.value) await this.#save({ ...this.#settings.value, isPushNotificationEnabled })
  }

  async #save(settings: UserSettingsModel): Promise<void> {
    this.#publish(settings)
    await this.store.put(box, key, settings)
  }

  async #restore(): Promise<void> {
    try {
      const stored = await this.store.get(box, key)
      if (stored) this.#publish(UserSettingsModel.parse(stored))
      else AppLogger.d("UserSettingsUseCase: doesn't have local settings for restore")
    } catch (error) {
      AppLogger.e('Failed to read the stored user settings', error)
    }
  }

  #publish(settings: UserSettingsModel): void {
    const { isLiveViewEnabled, isLogsUploadingEnabled, isHeatMapAvailable } = settings
    AppLogger.i(
      `Update user setting. New is LV - ${isLiveViewEnabled}, logs - ${isLogsUploadingEnabled}, heatmap - ${isHeatMapAvailable}}`,
    )
    this.#settings.next(settings)
  }
}
