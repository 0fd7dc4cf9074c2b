import type { CloudProvider } from '../../cloud/cloud_provider'
import { deleteAccount, login } from '../../cloud/operations/account'
import type { ProfileUseCase } from '../../cloud/profile_use_case'
import type { SpecialModeUseCase } from '../../cloud/special_mode_use_case'
import type { UserSettingsUseCase } from '../../cloud/user_settings_use_case'
import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import type { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import type { PushChannel } from '../../diagnostics/push_channel'
import type { UserRegion } from '../../kernel/app_config'
import { AppFailure } from '../../kernel/failure'
import type { MediaTokenUseCase } from '../../media/media_token_use_case'
import type { ChannelProvider } from '../../platform/channel_provider'
import type { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import type { ViewStorageUseCase } from '../../storage/view_storage_use_case'
import { AuthError, type AuthErrorReason } from './auth_error'
import type { ConfigurationUseCase } from './configuration_use_case'
import { isRefusal, type SessionUseCase } from './session_use_case'
import type { TokenStorageUseCase } from './token_storage_use_case'

const reasons: Readonly<Record<string, AuthErrorReason>> = {
  InvalidUsernameOrPassword: 'invalidData',
  InvalidValue: 'invalidData',
  UserLockedByFailedLogin: 'accountLocked',
  UserLockedByAdmin: 'accountLockedByAdmin',
}

/** What the use case works with; all of it lives as long as the app. */
export interface AuthCollaborators {
  readonly cloud: CloudProvider
  readonly session: SessionUseCase
  readonly tokens: TokenStorageUseCase
  readonly configuration: ConfigurationUseCase
  readonly viewStorage: ViewStorageUseCase
  readonly clearCache: ClearCacheUseCase
  readonly specialMode: SpecialModeUseCase
  readonly profile: ProfileUseCase
  readonly userSettings: UserSettingsUseCase
  readonly mediaToken: MediaTokenUseCase
  readonly analytics: AnalyticsUseCase
  readonly errorTracking: SentryErrorTrackingService
  readonly pushChannel: PushChannel
  readonly channel: ChannelProvider
  /** Leads to the launch page. */
  readonly onSignedOut: (why: 'asked' | 'refused') => void
  /** Tells the app's other windows, which share its stores, that these belong to someone else or no one now. */
  readonly onUserChanged: () => void
}

/** Signs the user in and out. */
export class AuthUseCase {
  #isEnding = false

  constructor(private readonly services: AuthCollaborators) {}

  /** Ends as soon as the user may go on; what else the app wants to know of them comes after that. */
  async login(email: string, password: string, rememberMe: boolean): Promise<void> {
    const { cloud, session, tokens, configuration, viewStorage, clearCache } = this.services
    try {
      const answer = await cloud.send(login(email, password))
      const region = readRegion(answer.region)
      if (!region || !answer.backendServiceURL || !answer.accessToken) throw new AuthError('error')

      const lastEmail = await tokens.read('email')
      const isSomeoneElse = lastEmail?.toLowerCase() !== email.toLowerCase()
      cloud.forgetUser()
      if (isSomeoneElse) await clearCache.clearAll()
      if (!lastEmail && region === 'eu') await viewStorage.setMeasurementUnit('metric')
      await configuration.apply(region, answer.backendServiceURL)
      await configuration.store(region, answer.backendServiceURL)

      AppLogger.d(`Remember me is enable: ${rememberMe}`)
      await tokens.write({
        email,
        password: rememberMe ? password : undefined,
        ...(rememberMe ? {} : { refreshToken: undefined }),
        userId: answer.userId === undefined ? undefined : String(answer.userId),
        roles: answer.roles && JSON.stringify(answer.roles),
      })
      await session.apply(rememberMe ? answer : { ...answer, refreshToken: undefined })
      if (isSomeoneElse) this.services.onUserChanged()
    } catch (error) {
      throw toAuthError(error)
    }
    void this.#afterSignIn()
  }

  /**
   * Takes up the stored session. Credentials that the cloud has refused are forgotten, others are kept. Once the home
   * is open, a refusal has to close it, too.
   */
  async restoreSession(isHomeOpen = () => false): Promise<void> {
    // Another region's cloud must not get to see it.
    if (!(await this.services.viewStorage.getHostUrl())) throw new AuthError('error')
    try {
      await this.services.session.restore()
    } catch (error) {
      if (isRefusal(error)) await (isHomeOpen() ? this.forceSignOut() : this.#clearSession())
      throw error
    }
    void this.#afterSignIn()
  }

  /** The user's own sign-out: nothing of theirs stays on the phone. */
  async signOut(): Promise<void> {
    const { specialMode, clearCache, viewStorage, channel, onUserChanged } = this.services
    if (specialMode.mode.value === 'demo') return specialMode.exitDemoMode()
    await this.#end('asked')
    await Promise.all([clearCache.clearAll(), viewStorage.clearUserSpecificData()])
    onUserChanged()
    await channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
  }

  /** When the cloud has ended the session. */
  async forceSignOut(): Promise<void> {
    if (this.#isEnding || !this.services.session.accessToken) return
    this.services.pushChannel.setNotificationsEnabled(false)
    await this.#end('refused')
  }

  async deleteAccount(password: string): Promise<void> {
    const { cloud, session, tokens } = this.services
    const email = await tokens.read('email')
    if (!email) throw new AuthError('error')
    try {
      await cloud.send(deleteAccount(email, password, session.accessToken))
    } catch (error) {
      const isWrong = error instanceof AppFailure && error.code === 'InvalidUsernameOrPassword'
      throw new AuthError(isWrong ? 'invalidPassword' : 'error', error)
    }
  }

  /** The home page closes first: what it still has under way must not write anything back behind the clearing. */
  async #end(why: 'asked' | 'refused'): Promise<void> {
    this.#isEnding = true
    this.services.onSignedOut(why)
    try {
      this.services.analytics.reset()
      await this.#clearSession()
    } finally {
      this.#isEnding = false
    }
  }

  async #clearSession(): Promise<void> {
    const { session, profile, mediaToken, errorTracking } = this.services
    errorTracking.userId = undefined
    await Promise.all([session.clear(), profile.clear(), mediaToken.clearToken()])
  }

  /** None of this is worth keeping the user waiting, or failing for. */
  async #afterSignIn(): Promise<void> {
    const { cloud, tokens, userSettings, profile, analytics, errorTracking } = this.services
    const { userSignal } = cloud
    void userSettings.load({ restoreFromLocal: true })
    try {
      await profile.getProfile()
    } catch (error) {
      AppLogger.d(`Failed to get profile ${error}`)
    }
    const userId = await tokens.read('userId')
    if (userId === undefined || userSignal.aborted) return
    errorTracking.userId = userId
    analytics.identify(userId)
    await analytics.updateUserProperties()
    const firstOpened = await tokens.read('firstAppOpenDate')
    if (firstOpened) analytics.setUserPropertiesOnce({ $first_app_open_date_time: firstOpened })
  }
}

function readRegion(text: string | undefined): UserRegion | undefined {
  const region = text?.toLowerCase()
  return region === 'us' || region === 'eu' ? region : undefined
}

function toAuthError(error: unknown): AuthError | AppFailure {
  if (error instanceof AuthError) return error
  const failure = AppFailure.from(error)
  AppLogger.d(`Failed to login ${failure.code ?? failure.kind}`)
  const reason = failure.code === undefined ? undefined : reasons[failure.code]
  if (reason) return new AuthError(reason, error)
  // No connection and no answer have words of their own.
  return failure.kind === 'refused' ? new AuthError('error', error) : failure
}
