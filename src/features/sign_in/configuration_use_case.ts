import { AppLogger } from '../../diagnostics/app_logger'
import type { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import { AppConfig, type UserRegion } from '../../kernel/app_config'
import type { ChannelProvider } from '../../platform/channel_provider'
import type { ViewStorageUseCase } from '../../storage/view_storage_use_case'

/** Points the app at the user's own cloud, and writes money and errors the way their region wants it. */
export class ConfigurationUseCase {
  constructor(
    private readonly viewStorage: ViewStorageUseCase,
    private readonly channel: ChannelProvider,
    private readonly errorTracking: SentryErrorTrackingService,
  ) {}

  /** Takes up what the last sign-in stored. */
  async init(): Promise<void> {
    const [hostUrl, region] = await Promise.all([this.viewStorage.getHostUrl(), this.viewStorage.getUserRegion()])
    await this.apply(region ?? 'us', hostUrl || undefined)
    AppLogger.d(`ConfigurationUseCase:\nhostUrl: ${hostUrl}\nuserRegionStorage: ${region}\n`)
  }

  async store(region: UserRegion, hostUrl: string): Promise<void> {
    await Promise.all([this.viewStorage.setHostUrl(hostUrl), this.viewStorage.setUserRegion(region)])
  }

  async apply(region: UserRegion, hostUrl: string | undefined): Promise<void> {
    AppConfig.userRegion = region
    AppConfig.hostUrl = hostUrl
    AppConfig.currency = region === 'eu' ? 'EUR' : 'USD'
    AppConfig.numberLocale = region === 'eu' ? await this.#phoneLocale() : 'en-US'
    this.errorTracking.applyRegion()
  }

  async #phoneLocale(): Promise<string> {
    const region = await this.channel.getUserRegion().catch(() => undefined)
    return `${new Intl.Locale(navigator.language).language}-${region ?? 'US'}`
  }
}
