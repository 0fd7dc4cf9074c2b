import { AppLogger } from '../../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import { AppConfig, type UserRegion } from '../../kernel/app_config'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { TokenStorageUseCase } from './token_storage_use_case'

/** Configures the app for the user's region: server, currency, number format and error tracking. */
export class ConfigurationUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new ConfigurationUseCase(get(TokenStorageUseCase), get(ChannelProvider), get(SentryErrorTrackingService)),
  )

  constructor(
    private readonly tokens: TokenStorageUseCase,
    private readonly channel: ChannelProvider,
    private readonly errorTracking: SentryErrorTrackingService,
  ) {}

  /** Applies the configuration that was stored at the last sign-in. */
  async init(): Promise<void> {
    const [hostUrl, region] = await Promise.all([this.tokens.read('hostUrl'), this.tokens.read('userRegion')])
    await this.apply(region === 'eu' ? 'eu' : 'us', hostUrl || undefined)
    AppLogger.d(`ConfigurationUseCase:\nhostUrl: ${hostUrl}\nuserRegionStorage: ${region}\n`)
  }

  async store(region: UserRegion, hostUrl: string): Promise<void> {
    await this.tokens.write({ hostUrl, userRegion: region })
  }

  /** Resets the configuration to that of a first start. */
  async reset(): Promise<void> {
    await this.tokens.write({ hostUrl: undefined, userRegion: undefined })
    await this.apply('us', undefined)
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
