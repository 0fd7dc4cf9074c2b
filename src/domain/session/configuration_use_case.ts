import { AppLogger } from '../../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import { AppConfig, type UserRegion } from '../../kernel/app_config'
import { inApp } from '../../kernel/scope'
import { ChannelProvider } from '../../platform/channel_provider'
import { TokenStorageUseCase } from './token_storage_use_case'

/** Points the app at the user's own cloud, and writes money and errors the way their region wants it. */
export class ConfigurationUseCase {
  static readonly provided = inApp(
    get => new ConfigurationUseCase(get(TokenStorageUseCase), get(ChannelProvider), get(SentryErrorTrackingService)),
  )

  constructor(
    private readonly tokens: TokenStorageUseCase,
    private readonly channel: ChannelProvider,
    private readonly errorTracking: SentryErrorTrackingService,
  ) {}

  /** Takes up what the last sign-in stored. */
  async init(): Promise<void> {
    const [hostUrl, region] = await Promise.all([this.tokens.read('hostUrl'), this.tokens.read('userRegion')])
    await this.apply(region === 'eu' ? 'eu' : 'us', hostUrl || undefined)
    AppLogger.d(`ConfigurationUseCase:\nhostUrl: ${hostUrl}\nuserRegionStorage: ${region}\n`)
  }

  async store(region: UserRegion, hostUrl: string): Promise<void> {
    await this.tokens.write({ hostUrl, userRegion: region })
  }

  /** From then on money, dates and what is told of the user are as after a first start. */
  async forget(): Promise<void> {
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
