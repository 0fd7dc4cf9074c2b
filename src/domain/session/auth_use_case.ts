import { changePassword } from '../../cloud/api_calls/account'
import { login } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import type { UserRegion } from '../../kernel/app_config'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { SecureStore } from '../../platform/secure_store'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { measurementUnit } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import { UserFolder } from '../../storage/user_folder'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { AirshipUseCase } from '../messages/airship_use_case'
import { AccountDeletionUseCase } from './account_deletion_use_case'
import { ConfigurationUseCase } from './app_configuration_use_case'
import { AuthError, type AuthErrorReason } from './auth_error'
import { BiometryUseCase } from './biometry_use_case'
import { CrossWindowSessionSync } from './cross_window_session_sync'
import { SpecialModeUseCase } from './demo_mode/special_mode_use_case'
import { ProfileUseCase } from './profile_use_case'
import { SessionEndNotifier, type SessionEndReason } from './session_end_notifier'
import { isInvalidCredentialsError, SessionTokenUseCase } from './session_token_use_case'
import { firstAppOpenDateKey, TokenStorageUseCase } from './token_storage_use_case'
import { UserSettingsUseCase } from './user_settings_use_case'

const reasons: Readonly<Record<string, AuthErrorReason>> = {
  InvalidUsernameOrPassword: 'invalidData',
  InvalidValue: 'invalidData',
  UserLockedByFailedLogin: 'accountLocked',
  UserLockedByAdmin: 'accountLockedByAdmin',
}

/** The dependencies of `AuthUseCase`. All of them exist as long as the app runs, even without a signed-in user. */
const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  session: get(SessionTokenUseCase),
  events: get(SessionEndNotifier),
  userFolder: get(UserFolder),
  secureStore: get(SecureStore),
  tokens: get(TokenStorageUseCase),
  configuration: get(ConfigurationUseCase),
  clearCache: get(ClearCacheUseCase),
  preferences: get(PreferenceStore),
  specialMode: get(SpecialModeUseCase),
  profile: get(ProfileUseCase),
  userSettings: get(UserSettingsUseCase),
  analytics: get(AnalyticsUseCase),
  errorTracking: get(SentryErrorTrackingService),
  pushService: get(PushNotificationService),
  airship: get(AirshipUseCase),
  channel: get(ChannelProvider),
  otherWindows: get(CrossWindowSessionSync),
  biometry: get(BiometryUseCase),
  accountDeletion: get(AccountDeletionUseCase),
})

/**
 * How long the first page may wait until the session is restored. After that, the home page opens with cached cameras.
 */
const sessionWaitMs = 1000

/**
 * How long a sign-in may wait until the previous user's data is deleted. If the phone is full, there would be no space for
 * the new session before.
 */
const deletionWaitMs = 3000

/** Key of a text about why the server has ended the last session. */
const endReasonKey = 'end_reason'

interface SessionEnd {
  readonly why?: SessionEndReason
  readonly keepsData?: boolean
  readonly reason?: string
}

/** Signs the user in and out. */
export class AuthUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new AuthUseCase(dependenciesOf(get)))

  /** While this is true, refused requests don't sign the user out: the app itself is ending or replacing the session. */
  #isEndingSession = false

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Signs the user in. Resolves when they can continue. Their profile and settings are loaded afterwards. */
  async login(email: string, password: string, rememberMe: boolean, signal?: AbortSignal): Promise<void> {
    const { cloud, userFolder, session, tokens, configuration, clearCache } = this.services
    try {
      const response = await cloud.send(login(email, password), { signal })
      const region = readRegion(response.region)
      if (!region || !response.backendServiceURL || !response.accessToken) throw new AuthError('error')

      const isFirstUser = (await tokens.read('email')) === undefined
      signal?.throwIfAborted()
      cloud.endUserSession()
      await userFolder.enter(email, async () => {
        await this.#endSession()
        await waitForResultOrTimeout(clearCache.clearAll(), deletionWaitMs)
      })
      await this.#logEndOfLastSession()
      await this.services.accountDeletion.forget()
      await this.services.biometry.reset()
      if (isFirstUser && region === 'eu') this.services.preferences.set(measurementUnit, 'metric')
      configuration.apply(region, response.backendServiceURL)
      await configuration.store(region, response.backendServiceURL)

      AppLogger.d(`Remember me is enable: ${rememberMe}`)
      tokens.setGuest(!rememberMe)
      await tokens.write({
        password,
        userId: response.userId === undefined ? undefined : String(response.userId),
        roles: response.roles && JSON.stringify(response.roles),
      })
      await session.storeTokens(response)
      await userFolder.remember(rememberMe)
      this.services.otherWindows.notifyUserChanged()
    } catch (error) {
      throw toAuthError(error)
    }
    void this.#afterSignIn()
  }

  /**
   * Restores the stored session. Rejects if there is none or the server refuses it. Refused credentials are deleted.
   */
  async restoreSession(): Promise<void> {
    // Without the stored server address, the credentials could be sent to another region's server.
    if (!(await this.services.tokens.read('hostUrl'))) throw new AuthError('error')
    try {
      await this.services.session.restore()
      await this.services.accountDeletion.settle()
    } catch (error) {
      if (isInvalidCredentialsError(error)) await this.forceSignOut('revoked', error)
      throw error
    }
    void this.#afterSignIn()
  }

  /**
   * Restores the stored session. After at most a second, resolves to whether the home page can be opened. If renewing
   * the token takes longer, it continues in the background, and the home page's requests wait for it.
   */
  async tryRestoreSession(): Promise<boolean> {
    const restored = this.restoreSession().then(
      () => true,
      error => {
        AppLogger.i(`Failed to restore the session: ${error}`)
        return false
      },
    )
    let hasEnded = false
    const subscription = this.services.events.ended.subscribe(() => {
      hasEnded = true
    })
    const isRestored = await waitForResultOrTimeout(restored, sessionWaitMs)
    subscription.unsubscribe()
    // `isRestored` is undefined if restoring the session takes too long. The home page opens anyway, unless the
    // server has refused the session in the meantime: then the launch page is already open.
    return isRestored ?? !hasEnded
  }

  /** Signs out at the user's request, or leaves the demo. */
  async signOut(): Promise<void> {
    const { specialMode, airship, otherWindows } = this.services
    if (specialMode.mode.value === 'demo') return specialMode.exitDemoMode()
    void airship.unregisterPushEndpoint()
    await this.#endSession({ why: 'asked' })
    AppLogger.i('The user has signed out')
    otherWindows.notifyUserChanged()
  }

  /**
   * Call this when the server has ended the session. If it was `revoked`, for example because the phone was stolen, the
   * user's data is deleted. If it only `ranOut`, the data stays, and the user continues after signing in again. `error`
   * is the server's response.
   */
  async forceSignOut(why: 'ranOut' | 'revoked', error: unknown): Promise<void> {
    if (this.#isEndingSession || !this.services.session.accessToken) return
    const { accountDeletion, pushService } = this.services
    pushService.setNotificationsEnabled(false)
    const { message, code } = AppFailure.from((error instanceof AuthError && error.cause) || error)
    const isDeleted = accountDeletion.isPending
    const reason = `The server has ended the session (${isDeleted ? 'account deleted' : why}): ${message}${code ? `, ${code}` : ''}`
    if (isDeleted) {
      await this.#endSession({ why: 'deleted', reason })
      await accountDeletion.deletePendingPayments()
    } else await this.#endSession({ why: 'refused', keepsData: why === 'ranOut', reason })
  }

  /** Changes the password, then signs in again with it so that the session continues. */
  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    const { cloud, session, tokens } = this.services
    const [email, stored] = await Promise.all([tokens.read('email'), tokens.read('password')])
    if (!email) throw new AuthError('error')
    const knownPassword = stored ?? tokens.readGuestCredential('password')
    const isCorrect = knownPassword === undefined || knownPassword === currentPassword
    // The server may end the session before its response arrives, and refuse requests of open pages. That must not cause a
    // forced sign-out.
    this.#isEndingSession = true
    try {
      await cloud.send(changePassword(email, { currentPassword, newPassword }, isCorrect))
      await tokens.write({ password: newPassword, hasNewPassword: 'true' })
      await session.signInAgain(email, newPassword).catch(error => AppLogger.d(`Failed to relogin ${error}`))
      // Wait for a renewal that is still in flight: with the old token, it may be refused.
      await session.renewal?.catch(() => {})
    } finally {
      this.#isEndingSession = false
    }
  }

  /** Deletes the account on the server, then its user's data on the phone. */
  async deleteAccount(password: string): Promise<void> {
    const { accountDeletion, cloud } = this.services
    const { userSignal } = cloud
    // Once the account is deleted, requests of open pages are refused. That must not cause a forced sign-out.
    this.#isEndingSession = true
    try {
      await accountDeletion.deleteOnServer(password)
    } finally {
      this.#isEndingSession = false
    }
    // If the response took long, the user may have signed out already, and somebody else may be signed in.
    if (!userSignal.aborted) await this.signOut()
    await accountDeletion.deletePendingPayments()
  }

  /**
   * Ends the session of the current user, and everything that works for them. First makes sure that they are signed out
   * even if the app is closed now, then closes their pages. Without `why`, no page closes: somebody else is signing in
   * there. `reason` is logged now, and again at the user's next sign-in.
   */
  async #endSession({ why, keepsData = false, reason }: SessionEnd = {}): Promise<void> {
    const { cloud, userFolder, session, configuration, clearCache, errorTracking, pushService, channel } = this.services
    this.#isEndingSession = true
    errorTracking.userId = undefined
    try {
      cloud.endUserSession()
      // The user's folder contains the name of their channel.
      pushService.reset()
      if (keepsData) await session.clear()
      else await userFolder.leave()
      // Do this before the pages close: somebody else may sign in afterwards.
      if (reason !== undefined) {
        AppLogger.w(reason)
        void userFolder.writeKept(endReasonKey, reason)
      }
    } finally {
      this.#isEndingSession = false
      if (why) this.services.events.ended.next(why)
      void channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
      if (!keepsData) {
        configuration.apply('us', undefined)
        void clearCache.clearAll()
      }
      await this.services.analytics.reset()
    }
  }

  /** The user's next problem report has to contain why the server has ended their session. */
  async #logEndOfLastSession(): Promise<void> {
    const { userFolder } = this.services
    const reason = await userFolder.readKept(endReasonKey)
    if (reason === undefined) return
    AppLogger.w(`Before this sign-in: ${reason}`)
    await userFolder.writeKept(endReasonKey, undefined)
  }

  /**
   * Loads the user's settings and profile after signing in. Runs in the background: the sign-in neither waits for this
   * nor fails with it.
   */
  async #afterSignIn(): Promise<void> {
    const { cloud, tokens, userSettings, profile, analytics, errorTracking } = this.services
    const { userSignal } = cloud
    void userSettings.request.load()
    void this.services.airship.registerPushEndpoint()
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
    const firstOpened = await this.services.secureStore.read(firstAppOpenDateKey)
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
  // If the server has refused the request or has failed, show a general error message. Other failures, such as a
  // missing connection, have error messages of their own.
  return failure.kind === 'refused' || failure.kind === 'outage' ? new AuthError('error', error) : failure
}
