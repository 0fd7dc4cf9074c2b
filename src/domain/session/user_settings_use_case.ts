import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { setUserNotificationSettings } from '../../cloud/operations/notifications'
import { getUserSettings } from '../../cloud/operations/session'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { UserSettingsModel } from '../../models/user_settings_model'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { KeyValueStore } from '../../storage/key_value_store'

const box = 'UserSettingsDB'
const key = 'UserSettingsDBItemKey'

/** The switches of the user's account, as the cloud knows them. */
export class UserSettingsUseCase {
  static readonly provided = inApp(
    get => new UserSettingsUseCase(get(CloudProvider), get(KeyValueStore), get(ClearCacheUseCase)),
  )

  readonly #settings = new BehaviorSubject<UserSettingsModel | undefined>(undefined)
  /** Counts the user's changes: what was asked for before the last one is old. */
  #changes = 0

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: KeyValueStore,
    clearCache: ClearCacheUseCase,
  ) {
    clearCache.register('user settings', () => this.#settings.next(undefined))
  }

  get settings(): Value<UserSettingsModel | undefined> {
    return this.#settings
  }

  /** Never fails: without the cloud the former settings stay, at a start those of the last time. */
  async load({ restoreFromLocal = false } = {}): Promise<void> {
    const changes = this.#changes
    const settings = await this.cloud.send(getUserSettings()).catch(error => {
      // The user has left; what is stored of them is being cleared.
      if (AppFailure.from(error).kind === 'cancelled') return 'left'
      AppLogger.e('Can not load user settings', error)
      return undefined
    })
    if (settings === 'left') return
    if (!settings) return restoreFromLocal ? this.#restore() : undefined
    if (changes === this.#changes) await this.#keep(settings)
  }

  /** Whether anything at all reaches the user's phones. */
  async setPushNotifications(isPushNotificationEnabled: boolean): Promise<void> {
    await this.cloud.send(setUserNotificationSettings(isPushNotificationEnabled))
    this.#changes++
    if (this.#settings.value) await this.#keep({ ...this.#settings.value, isPushNotificationEnabled })
  }

  async #keep(settings: UserSettingsModel): Promise<void> {
    this.#publish(settings)
    // A phone without room for them shows them all the same.
    await this.store.put(box, key, settings).catch(error => AppLogger.e('Can not keep user settings', error))
  }

  async #restore(): Promise<void> {
    try {
      const stored = await this.store.get(box, key)
      if (stored) this.#publish(UserSettingsModel.parse(stored))
      else AppLogger.d("UserSettingsUseCase: doesn't have local settings for restore")
    } catch (error) {
      AppLogger.e('Can not restore user settings', error)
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
