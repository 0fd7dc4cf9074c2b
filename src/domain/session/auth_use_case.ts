import { changePassword } from '../../cloud/api_calls/account'
import { login } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import type { UserRegion } from '../../kernel/app_config'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, type DependencyKey, provideWhileAppIsOpen } from '../../kernel/scope'
import { MediaTokenUseCase } from '../../media/media_token_use_case'
import { PictureCache } from '../../media/picture_cache'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { measurementUnit } from '../../storage/display_preferences'
import { KeyValueStore } from '../../storage/key_value_store'
import { PreferenceStore } from '../../storage/preference_store'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { LiveViewDebugLogFiles } from '../live_view/live_view_debug_log_files'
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
import { TokenStorageUseCase } from './token_storage_use_case'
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
  tokens: get(TokenStorageUseCase),
  configuration: get(ConfigurationUseCase),
  clearCache: get(ClearCacheUseCase),
  preferences: get(PreferenceStore),
  specialMode: get(SpecialModeUseCase),
  profile: get(ProfileUseCase),
  userSettings: get(UserSettingsUseCase),
  mediaToken: get(MediaTokenUseCase),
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
 * Further classes that store user data. They are also created at start-up, since each registers itself with
 * `ClearCacheUseCase` when it's created. Otherwise a sign-out wouldn't delete what an earlier session has stored.
 * `ClearCacheUseCase` logs an error if one is missing here.
 */
const userDataStores: readonly DependencyKey<unknown>[] = [KeyValueStore, PictureCache, LiveViewDebugLogFiles]

/**
 * How long the first page may wait until the session is restored. After that, the home page opens with cached cameras.
 */
const sessionWaitMs = 1000

/** Signs the user in and out. */
export class AuthUseCase {
  static readonly provided = provideWhileAppIsOpen(get => {
    for (const store of userDataStores) get(store)
    return new AuthUseCase(dependenciesOf(get))
  })

  #isEndingSession = false

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Signs the user in. Resolves when they can continue. Their profile and settings are loaded afterwards. */
  async login(email: string, password: string, rememberMe: boolean, signal?: AbortSignal): Promise<void> {
    const { cloud, session, tokens, configuration, preferences, clearCache, otherWindows } = this.services
    try {
      const response = await cloud.send(login(email, password), { signal })
      const region = readRegion(response.region)
      if (!region || !response.backendServiceURL || !response.accessToken) throw new AuthError('error')

      const [lastEmail, due] = await Promise.all([tokens.read('email'), clearCache.findDue()])
      const isClearingDue = due !== undefined && due !== 'guest'
      const isSomeoneElse = isClearingDue || lastEmail?.toLowerCase() !== email.toLowerCase()
      signal?.throwIfAborted()
      cloud.endUserSession()
      await this.services.accountDeletion.forget()
      await this.services.biometry.reset()
      // Clear before storing anything: if the app is closed in between, the next start must not find data of two users.
      // That includes the email address, since the new one can't replace it if the phone's storage is full.
      if (isSomeoneElse) {
        await this.#clearPreviousUser()
        await tokens.write({ email: undefined })
      }
      if (rememberMe) await clearCache.unmark('guest')
      else {
        await clearCache.markDue('guest')
        otherWindows.holdGuestLock()
      }
      preferences.giveLastingTo(response.userId)
      if (!lastEmail && region === 'eu') preferences.set(measurementUnit, 'metric')
      configuration.apply(region, response.backendServiceURL)
      await configuration.store(region, response.backendServiceURL)

      AppLogger.d(`Remember me is enable: ${rememberMe}`)
      tokens.setGuest(!rememberMe)
      await tokens.write({
        email,
        password,
        userId: response.userId === undefined ? undefined : String(response.userId),
        roles: response.roles && JSON.stringify(response.roles),
      })
      await session.storeTokens(response)
      otherWindows.notifyUserChanged()
    } catch (error) {
      throw toAuthError(error)
    }
    void this.#afterSignIn()
  }

  /**
   * Restores the stored session. Rejects if there is none or the server refuses it. Refused credentials are deleted.
   */
  async restoreSession(): Promise<void> {
    const { tokens, preferences } = this.services
    const [hostUrl, userId] = await Promise.all([tokens.read('hostUrl'), tokens.getStoredUserId()])
    // Without the stored server address, the credentials could be sent to another region's server.
    if (!hostUrl) throw new AuthError('error')
    if (userId !== undefined) preferences.giveLastingTo(userId)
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

  /**
   * Deletes data that should have been deleted earlier, but wasn't because the app was closed. It belongs to the demo,
   * a signed-out user or a guest (a user without "Remember me").
   */
  async finishClearing(): Promise<void> {
    const { accountDeletion, clearCache, preferences, tokens, otherWindows } = this.services
    // Read everything in parallel, since the first page waits for this.
    const [hadLostDeletions, markedDue, isDeletionPending, isRemembered] = await Promise.all([
      clearCache.repeatLostDeletions(),
      clearCache.findDue(),
      accountDeletion.isPending(),
      tokens.hasRememberedSession(),
    ])
    // Without an email address, the last user was a guest or has deleted their account: see `deleteRemainingData`.
    if (hadLostDeletions && (await tokens.read('email')) === undefined) preferences.giveLastingTo(undefined)
    // Neither the demo nor a guest leaves a session. If there is one, the user has signed in since, and the mark is only
    // left because the phone's database refused to delete it.
    const isMarkOutdated = isRemembered && (markedDue === 'demo' || markedDue === 'guest')
    if (isMarkOutdated) await clearCache.unmark(markedDue)
    const due = isMarkOutdated ? undefined : markedDue
    // If the app was locked when the user tried the demo, keep the tokens of the user's own session. `clearAll`
    // doesn't delete them.
    if (due === 'demo' && (await tokens.isLocked())) return clearCache.clearAll()
    if (due === 'guest') {
      if (await otherWindows.hasGuest()) return otherWindows.reloadAfterGuest()
      await tokens.write({ email: undefined })
      preferences.giveLastingTo(undefined)
    }
    if (due) {
      await this.#clearPreviousUser()
      AppLogger.i(`Deleted the remaining data of the last session: ${due}`)
    }
    // While the session still exists, `restoreSession` first finds out whether the account was deleted.
    if (isDeletionPending && !(await tokens.hasSession())) await accountDeletion.deleteRemainingData()
  }

  /**
   * Signs out at the user's request, or leaves the demo. Deletes the user's data except what they need at the next
   * sign-in, such as the email address.
   */
  async signOut(): Promise<void> {
    const { specialMode, clearCache, configuration, channel, otherWindows } = this.services
    if (specialMode.mode.value === 'demo') return specialMode.exitDemoMode()
    await this.#markDataForDeletion()
    void this.services.airship.unregisterPushEndpoint()
    await this.#endSession('asked')
    await configuration.reset()
    await clearCache.clearAll()
    // Log this only now: the log is deleted with the user's data.
    AppLogger.i('The user has signed out')
    otherWindows.notifyUserChanged()
    // Don't wait for this: the launch page is already open, and can't be used until the sign-out is done.
    void channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
  }

  /**
   * Call this when the server has ended the session. If it was `revoked`, for example because the phone was stolen, the
   * user's data is deleted. If it only `ranOut`, the data stays, and the user continues after signing in again. `error`
   * is the server's response.
   */
  async forceSignOut(why: 'ranOut' | 'revoked', error: unknown): Promise<void> {
    if (this.#isEndingSession || !this.services.session.accessToken) return
    const { accountDeletion, clearCache, configuration, pushService } = this.services
    this.#isEndingSession = true
    pushService.setNotificationsEnabled(false)
    const isDeleted = await accountDeletion.isPending()
    if (why === 'revoked') await this.#markDataForDeletion()
    await this.#endSession(isDeleted ? 'deleted' : 'refused', { ranOut: why === 'ranOut' })
    if (why === 'revoked' || isDeleted) {
      await configuration.reset()
      await clearCache.clearAll()
      if (isDeleted) await accountDeletion.deleteRemainingData()
    }
    // Log this only now: the log is deleted with the user's data.
    const { message, code } = AppFailure.from((error instanceof AuthError && error.cause) || error)
    const reason = isDeleted ? 'account deleted' : why
    AppLogger.w(`The server has ended the session (${reason}): ${message}${code ? `, ${code}` : ''}`)
  }

  /** Changes the password, then signs in again with it so that the session continues. */
  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    const { cloud, session, tokens } = this.services
    const [email, stored] = await Promise.all([tokens.read('email'), tokens.read('password')])
    if (!email) throw new AuthError('error')
    const knownPassword = stored ?? tokens.readGuestCredential('password')
    const isCorrect = knownPassword === undefined || knownPassword === currentPassword
    await cloud.send(changePassword(email, { currentPassword, newPassword }, isCorrect))
    await tokens.write({ password: newPassword })
    await session.signInAgain(email, newPassword).catch(error => AppLogger.d(`Failed to relogin ${error}`))
  }

  /** Deletes the account on the server, then its user's data on the phone. */
  async deleteAccount(password: string): Promise<void> {
    const { accountDeletion, cloud, session } = this.services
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
    if (!session.accessToken) await accountDeletion.deleteRemainingData()
  }

  /**
   * Marks the user's data for deletion. If the app is closed before the data is deleted, the next start deletes it. A
   * guest's data was already marked as `guest` at sign-in. That mark stays, because the next start then deletes the
   * guest's email address, too.
   */
  async #markDataForDeletion(): Promise<void> {
    if (!this.services.tokens.isGuest) await this.services.clearCache.markDue()
  }

  /**
   * Ends the session. Deletes the tokens first, so that the user is signed out even if the app is closed now. Then
   * closes the user's pages.
   */
  async #endSession(why: SessionEndReason, { ranOut = false } = {}): Promise<void> {
    this.#isEndingSession = true
    try {
      await this.#clearSession(ranOut)
    } finally {
      this.#isEndingSession = false
      this.services.events.ended.next(why)
      await this.services.analytics.reset()
    }
  }

  async #clearSession(ranOut: boolean): Promise<void> {
    this.services.errorTracking.userId = undefined
    const { preferences, mediaToken, profile, session, tokens } = this.services
    // Delete the choices that other users keep until their next sign-in: a guest's data doesn't stay on the phone.
    if (tokens.isGuest && !ranOut) preferences.giveLastingTo(undefined)
    await Promise.all([session.clear({ ranOut }), profile.clear(), mediaToken.clearToken()])
  }

  async #clearPreviousUser(): Promise<void> {
    const { clearCache, session, biometry, configuration } = this.services
    await clearCache.markDue()
    await session.clear()
    await biometry.clearLastOffer()
    await configuration.reset()
    await clearCache.clearAll()
  }

  /**
   * Loads the user's settings and profile after signing in. Runs in the background: the sign-in neither waits for this
   * nor fails with it.
   */
  async #afterSignIn(): Promise<void> {
    const { cloud, tokens, userSettings, profile, analytics, errorTracking } = this.services
    const { userSignal } = cloud
    void userSettings.load({ restoreFromLocal: true })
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
  // If the server has refused the request or has failed, show a general error message. Other failures, such as a
  // missing connection, have error messages of their own.
  return failure.kind === 'refused' || failure.kind === 'outage' ? new AuthError('error', error) : failure
}
