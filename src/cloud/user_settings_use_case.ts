import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { AppFailure } from '../kernel/failure'
import type { Value } from '../kernel/state'
import { UserSettingsModel } from '../models/user_settings_model'
import type { KeyValueStore } from '../storage/key_value_store'
import type { CloudProvider } from './cloud_provider'
import { getUserSettings } from './operations/account'

const box = 'UserSettingsDB'
const key = 'UserSettingsDBItemKey'

/** The switches of the user's account, as the cloud knows them. */
export class UserSettingsUseCase {
  readonly #settings = new BehaviorSubject<UserSettingsModel | undefined>(undefined)

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: KeyValueStore,
  ) {}

  get settings(): Value<UserSettingsModel | undefined> {
    return this.#settings
  }

  /** Never fails: without the cloud the former settings stay, at a start those of the last time. */
  async load({ restoreFromLocal = false } = {}): Promise<void> {
    try {
      const settings = await this.cloud.send(getUserSettings())
      this.#publish(settings)
      await this.store.put(box, key, settings)
    } catch (error) {
      // The user has left; what is stored of them is being cleared.
      if (AppFailure.from(error).kind === 'cancelled') return
      AppLogger.e('Can not load user settings', error)
      if (restoreFromLocal) await this.#restore()
    }
  }

  async clear(): Promise<void> {
    this.#settings.next(undefined)
    await this.store.clearBox(box)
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
