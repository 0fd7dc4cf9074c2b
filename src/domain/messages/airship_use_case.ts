import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { addPushEndpoint, removePushEndpoint } from '../../cloud/operations/notifications'
import { AppLogger } from '../../diagnostics/app_logger'
import { inApp } from '../../kernel/scope'
import { PushService } from '../../platform/push_service'
import { Choices, userChoice } from '../../storage/choices'

/** The channel that the cloud knows to be the user's. */
const registeredChannel = userChoice('push_channel', z.string(), '')

/** Tells the maker's cloud on which phone the user wants to hear of their cameras. */
export class AirshipUseCase {
  static readonly provided = inApp(get => new AirshipUseCase(get(CloudProvider), get(PushService), get(Choices)))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send' | 'main' | 'session' | 'userSignal'>,
    private readonly push: Pick<PushService, 'getChannelId' | 'setNotificationsEnabled' | 'refreshInbox'>,
    private readonly choices: Pick<Choices, 'of' | 'set'>,
  ) {}

  /** At each start, since a sign-in outdoors may not have got through. Never fails, and nobody has to wait for it. */
  async registerPushEndpoint(): Promise<void> {
    const { userSignal } = this.cloud
    const failure = await this.#register()
    if (userSignal.aborted) return
    if (failure) AppLogger.i(`Endpoint registration failed AirshipUseCaseError.${failure}`)
    this.push.setNotificationsEnabled(true)
  }

  /** To be called while the user is still signed in: the request takes their token along. Nobody has to wait for it. */
  async unregisterPushEndpoint(): Promise<void> {
    const { accessToken } = this.cloud.main
    const channel = await this.push.getChannelId()
    this.push.setNotificationsEnabled(false)
    if (!channel) return AppLogger.i('Endpoint unregister failed AirshipUseCaseError.unregisterError')
    try {
      // What else is asked for the user is given up when they leave.
      await this.cloud.session.send({ ...removePushEndpoint(channel), accessToken, outlivesPage: true })
    } catch {
      AppLogger.i('Endpoint unregister failed AirshipUseCaseError.cloudError')
    }
  }

  async #register(): Promise<'registerError' | 'cloudError' | undefined> {
    const channel = await this.push.getChannelId()
    if (!channel) return 'registerError'
    if (this.choices.of(registeredChannel).value === channel) return undefined
    try {
      await this.cloud.send(addPushEndpoint(channel))
    } catch {
      return 'cloudError'
    }
    this.choices.set(registeredChannel, channel)
    // Only now the service knows whose messages it has for this phone.
    this.push.refreshInbox().catch(error => AppLogger.d(`No inbox yet: ${error}`))
    return undefined
  }
}
