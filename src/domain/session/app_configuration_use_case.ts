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

  /** Applies the configuration of the signed-in user. Without a user, applies that of a first start. */
  async init(): Promise<void> {
    const [hostUrl, region] = await Promise.all([this.tokens.read('hostUrl'), this.tokens.read('userRegion')])
    this.apply(region === 'eu' ? 'eu' : 'us', hostUrl || undefined)
    AppLogger.d(`ConfigurationUseCase:\nhostUrl: ${hostUrl}\nuserRegionStorage: ${region}\n`)
  }

  async store(region: UserRegion, hostUrl: string): Promise<void> {
    await this.tokens.write({ hostUrl, userRegion: region })
  }

  apply(region: UserRegion, hostUrl: string | undefined): void {
    AppConfig.userRegion = region
    AppConfig.hostUrl = hostUrl
    AppConfig.currency = region === 'eu' ? 'EUR' : 'USD'
    const { language, region: languageRegion } = new Intl.Locale(navigator.language)
    AppConfig.numberLocale = region === 'eu' ? `${language}-${languageRegion ?? 'US'}` : 'en-US'
    this.errorTracking.applyRegion()
    // Only prices depend on the phone's region, so neither the first page nor the sign-in waits for the native app.
    if (region === 'eu') void this.#applyPhoneRegion(language)
  }

  async #applyPhoneRegion(language: string): Promise<void> {
    const phoneRegion = await this.channel.getUserRegion()
    if (phoneRegion && AppConfig.userRegion === 'eu') AppConfig.numberLocale = `${language}-${phoneRegion}`
  }
}
