import * as z from 'zod/mini'
import { addPushEndpoint, removePushEndpoint } from '../../cloud/api_calls/notifications'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { PushNotificationService } from '../../platform/push_service'
import { defineUserPreference } from '../../storage/preference_store'
import { UserFolder } from '../../storage/user_folder'

/** The push service's ID of this phone, as it was last registered with the server. Empty if it wasn't registered. */
const registeredChannel = defineUserPreference('push_channel', z.string(), '')

/** Registers the phone's push channel with the server, so that the user is notified of events of their cameras. */
export class AirshipUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new AirshipUseCase(get(CloudProvider), get(PushNotificationService), get(UserFolder)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send' | 'main' | 'session' | 'userSignal'>,
    private readonly push: Pick<PushNotificationService, 'getChannelId' | 'setNotificationsEnabled' | 'refreshInbox'>,
    private readonly userFolder: Pick<UserFolder, 'current'>,
  ) {}

  /**
   * Registers the phone for push notifications. Call this at each start, since the registration may have failed after
   * the sign-in. Never rejects, and needn't be awaited.
   */
  async registerPushEndpoint(): Promise<void> {
    const { userSignal } = this.cloud
    const failure = await this.#register()
    if (userSignal.aborted) return
    if (failure) AppLogger.i(`Endpoint registration failed AirshipUseCaseError.${failure}`)
    this.push.setNotificationsEnabled(true)
  }

  /**
   * Ends the phone's registration for push notifications. Call this while the user is still signed in, since the
   * request needs their token. It needn't be awaited.
   */
  async unregisterPushEndpoint(): Promise<void> {
    const { accessToken } = this.cloud.main
    const channel = await this.push.getChannelId()
    this.push.setNotificationsEnabled(false)
    if (!channel) return AppLogger.i('Endpoint unregister failed AirshipUseCaseError.unregisterError')
    try {
      // Other requests of the user are aborted at sign-out. This one isn't, since `session` sends it.
      await this.cloud.session.send({ ...removePushEndpoint(channel), accessToken, keepalive: true })
    } catch {
      AppLogger.i('Endpoint unregister failed AirshipUseCaseError.cloudError')
    }
  }

  async #register(): Promise<'registerError' | 'cloudError' | undefined> {
    const preferences = this.userFolder.current.value?.preferences
    const channel = await this.push.getChannelId()
    if (!channel || !preferences) return 'registerError'
    if (preferences.of(registeredChannel).value === channel) return undefined
    try {
      await this.cloud.send(addPushEndpoint(channel))
    } catch {
      return 'cloudError'
    }
    preferences.set(registeredChannel, channel)
    // Load the inbox again: before the registration, the push service can't load the user's messages.
    this.push.refreshInbox().catch(error => AppLogger.d(`Failed to load the inbox: ${error}`))
    return undefined
  }
}
