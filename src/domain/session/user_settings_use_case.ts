import { BehaviorSubject } from 'rxjs'
import { setUserNotificationSettings } from '../../cloud/api_calls/notifications'
import { getUserSettings } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import { UserSettingsModel } from '../../models/user_settings_model'
import { UserFolder } from '../../storage/user_folder'

const box = 'UserSettingsDB'
const key = 'UserSettingsDBItemKey'

/** The settings of the user's account. */
export class UserSettingsUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new UserSettingsUseCase(get(CloudProvider), get(UserFolder)))

  readonly #settings = new BehaviorSubject<UserSettingsModel | undefined>(undefined)
  /**
   * Updates the settings, which are in `settings` with the user's changes. If the first request fails, shows those that
   * are stored on the phone.
   */
  readonly request = new ServerData<void>(signal => this.#load(signal), {
    onError: failure => AppLogger.e('Can not load user settings', failure),
  })
  /** The settings according to the server. `#settings` also contains the change that is being sent. */
  #confirmed: UserSettingsModel | undefined
  #pendingChange: Partial<UserSettingsModel> = {}
  /** The latest change. The next one waits for it, so that they reach the server in the right order. */
  #lastChange: Promise<void> = Promise.resolve()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly userFolder: Pick<UserFolder, 'current'>,
  ) {
    userFolder.current.subscribe(() => {
      this.#confirmed = undefined
      this.#pendingChange = {}
      this.request.clear()
      this.#show()
    })
  }

  get settings(): ObservableValue<UserSettingsModel | undefined> {
    return this.#settings
  }

  /**
   * Turns push notifications on or off for all of the user's phones. `settings` contains the change immediately, and no
   * longer if it fails.
   */
  async setPushNotifications(isPushNotificationEnabled: boolean): Promise<void> {
    const change = this.#lastChange
      .catch(() => {})
      .then(() => this.cloud.send(setUserNotificationSettings(isPushNotificationEnabled)))
    this.#lastChange = change
    this.#pendingChange = { isPushNotificationEnabled }
    this.#show()
    try {
      await change
      if (!this.#confirmed) return
      // A running request may return the old settings.
      this.request.set()
      await this.#save({ ...this.#confirmed, isPushNotificationEnabled })
    } finally {
      if (this.#lastChange === change) {
        this.#pendingChange = {}
        this.#show()
      }
    }
  }

  async #load(signal: AbortSignal): Promise<void> {
    try {
      const settings = await this.cloud.send(getUserSettings(), { signal })
      signal.throwIfAborted()
      await this.#save(settings)
    } catch (error) {
      // If the request was canceled, the user has signed out, and the stored settings are being deleted.
      if (!this.#confirmed && AppFailure.from(error).kind !== 'cancelled') await this.#restore()
      throw error
    }
  }

  async #save(settings: UserSettingsModel): Promise<void> {
    this.#publish(settings)
    await this.userFolder.current.value?.database.put(box, key, settings)
  }

  async #restore(): Promise<void> {
    try {
      const folder = this.userFolder.current.value
      const stored = await folder?.database.get(box, key)
      if (folder !== this.userFolder.current.value) return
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
    this.#confirmed = settings
    this.#show()
  }

  #show(): void {
    this.#settings.next(this.#confirmed && { ...this.#confirmed, ...this.#pendingChange })
  }
}
