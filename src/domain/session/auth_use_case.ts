import { CloudProvider } from '../../cloud/cloud_provider'
import { changePassword } from '../../cloud/operations/account'
import { deleteAccount, getProfile, login, refreshToken } from '../../cloud/operations/session'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import type { UserRegion } from '../../kernel/app_config'
import { AppFailure } from '../../kernel/failure'
import { type Get, inApp, type Key } from '../../kernel/scope'
import { MediaTokenUseCase } from '../../media/media_token_use_case'
import { PictureCache } from '../../media/picture_cache'
import { ChannelProvider } from '../../platform/channel_provider'
import { Preferences } from '../../platform/preferences'
import { PushService } from '../../platform/push_service'
import { Choices } from '../../storage/choices'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { KeyValueStore } from '../../storage/key_value_store'
import { measurementUnit } from '../../storage/view_choices'
import { withPatience } from '../../utils/with_patience'
import { LiveViewLogFiles } from '../live_view/live_view_log_files'
import { AirshipUseCase } from '../messages/airship_use_case'
import { AuthError, type AuthErrorReason } from './auth_error'
import { BiometryUseCase } from './biometry_use_case'
import { ConfigurationUseCase } from './configuration_use_case'
import { OtherWindows } from './other_windows'
import { ProfileUseCase } from './profile_use_case'
import { type SessionEnd, SessionEvents } from './session_events'
import { isRefusal, SessionUseCase } from './session_use_case'
import { SpecialModeUseCase } from './special_mode_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'
import { UserSettingsUseCase } from './user_settings_use_case'

const reasons: Readonly<Record<string, AuthErrorReason>> = {
  InvalidUsernameOrPassword: 'invalidData',
  InvalidValue: 'invalidData',
  UserLockedByFailedLogin: 'accountLocked',
  UserLockedByAdmin: 'accountLockedByAdmin',
}

/** What it works with; all of it lives as long as the app. */
const collaboratorsOf = (get: Get) => ({
  cloud: get(CloudProvider),
  session: get(SessionUseCase),
  events: get(SessionEvents),
  tokens: get(TokenStorageUseCase),
  configuration: get(ConfigurationUseCase),
  clearCache: get(ClearCacheUseCase),
  choices: get(Choices),
  specialMode: get(SpecialModeUseCase),
  profile: get(ProfileUseCase),
  userSettings: get(UserSettingsUseCase),
  mediaToken: get(MediaTokenUseCase),
  analytics: get(AnalyticsUseCase),
  errorTracking: get(SentryErrorTrackingService),
  pushService: get(PushService),
  airship: get(AirshipUseCase),
  channel: get(ChannelProvider),
  otherWindows: get(OtherWindows),
  biometry: get(BiometryUseCase),
  marks: get(Preferences),
})

/**
 * They keep things of a user from one start to the next, and know how to forget them. Who signs out may not have needed them
 * since the start.
 */
const keepers: readonly Key<unknown>[] = [KeyValueStore, PictureCache, LiveViewLogFiles]

/** How long the first page may wait for the cloud. Cached cameras are worth more than a late answer. */
const patienceMs = 1000

/** Stands there from the moment that the cloud is asked to delete the account until it is known how that has ended. */
const deletionKey = 'account_deletion'

/** Signs the user in and out. */
export class AuthUseCase {
  static readonly provided = inApp(get => {
    for (const keeper of keepers) get(keeper)
    return new AuthUseCase(collaboratorsOf(get))
  })

  #isEnding = false

  constructor(private readonly services: ReturnType<typeof collaboratorsOf>) {}

  /** Ends as soon as the user may go on; what else the app wants to know of them comes after that. */
  async login(email: string, password: string, rememberMe: boolean, signal?: AbortSignal): Promise<void> {
    const { cloud, session, tokens, configuration, choices, clearCache, otherWindows } = this.services
    try {
      const answer = await cloud.send(login(email, password), { signal })
      const region = readRegion(answer.region)
      if (!region || !answer.backendServiceURL || !answer.accessToken) throw new AuthError('error')

      const lastEmail = await tokens.read('email')
      const isLeftOver = clearCache.due !== undefined && clearCache.due !== 'guest'
      const isSomeoneElse = isLeftOver || lastEmail?.toLowerCase() !== email.toLowerCase()
      cloud.forgetUser()
      this.services.marks.set(deletionKey, undefined)
      await this.services.biometry.reset()
      // Whatever the app is interrupted at, the next start finds one user's things, or none.
      if (isSomeoneElse) await this.#forgetLastUser()
      choices.giveLastingTo(answer.userId)
      if (!lastEmail && region === 'eu') choices.set(measurementUnit, 'metric')
      await configuration.apply(region, answer.backendServiceURL)
      await configuration.store(region, answer.backendServiceURL)

      AppLogger.d(`Remember me is enable: ${rememberMe}`)
      tokens.setGuest(!rememberMe)
      if (rememberMe) clearCache.keepGuest()
      else {
        clearCache.markDue('guest')
        otherWindows.noteGuest()
      }
      await tokens.write({
        email,
        password,
        userId: answer.userId === undefined ? undefined : String(answer.userId),
        roles: answer.roles && JSON.stringify(answer.roles),
      })
      await session.apply(answer)
      otherWindows.tellUserChanged()
    } catch (error) {
      throw toAuthError(error)
    }
    void this.#afterSignIn()
  }

  /** Takes up the stored session. Credentials that the cloud has refused are forgotten, others are kept. */
  async restoreSession(): Promise<void> {
    const { tokens, choices } = this.services
    const [hostUrl, userId] = await Promise.all([tokens.read('hostUrl'), tokens.getStoredUserId()])
    // Another region's cloud must not get to see it.
    if (!hostUrl) throw new AuthError('error')
    if (userId !== undefined) choices.giveLastingTo(userId)
    try {
      await this.services.session.restore()
      if (this.#isDeletionOpen) await this.#settleDeletion()
    } catch (error) {
      if (isRefusal(error)) await this.forceSignOut('revoked')
      throw error
    }
    void this.#afterSignIn()
  }

  /** Whether the user may go home. A renewal that takes longer goes on beside the home page, whose requests wait for it. */
  async takeUpSession(): Promise<boolean> {
    const restored = this.restoreSession().then(
      () => true,
      error => {
        AppLogger.i(`No session restored: ${error}`)
        return false
      },
    )
    return (await withPatience(restored, patienceMs)) ?? true
  }

  /** Clears what a sign-out, the demo or a guest left on the phone because the app was closed. */
  async finishClearing(): Promise<void> {
    const { clearCache, tokens, otherWindows } = this.services
    const due = clearCache.due ?? ((await tokens.isLeftByGuest()) ? 'guest' : undefined)
    if (!due) return
    // Who has only looked around while their app was locked still finds their session.
    if (due === 'demo' && (await tokens.isLocked())) return clearCache.clearAll()
    if (due === 'guest') {
      if (await otherWindows.hasGuest()) return
      await tokens.write({ email: undefined })
    }
    await this.#forgetLastUser()
    if (this.#isDeletionOpen) await this.#forgetForGood()
  }

  /** The user's own sign-out: nothing of theirs stays on the phone but what they will want to find again. */
  async signOut(): Promise<void> {
    const { specialMode, clearCache, configuration, channel, otherWindows } = this.services
    if (specialMode.mode.value === 'demo') return specialMode.exitDemoMode()
    this.#markLeaving()
    void this.services.airship.unregisterPushEndpoint()
    await this.#end('asked')
    await configuration.forget()
    await clearCache.clearAll()
    otherWindows.tellUserChanged()
    await channel.clearBadgeNumber().catch(error => AppLogger.e('Unable to clear badge', error))
  }

  /**
   * When the cloud has ended the session. Who had it revoked, because the phone was stolen or the password has leaked, wants
   * nothing of theirs to be found here. One that merely ran out is taken up where it ended.
   */
  async forceSignOut(why: 'ranOut' | 'revoked'): Promise<void> {
    if (this.#isEnding || !this.services.session.accessToken) return
    const { clearCache, configuration, pushService } = this.services
    pushService.setNotificationsEnabled(false)
    const isDeleted = this.#isDeletionOpen
    if (why === 'revoked') this.#markLeaving()
    await this.#end(isDeleted ? 'deleted' : 'refused', { ranOut: why === 'ranOut' })
    if (why === 'ranOut' && !isDeleted) return
    await configuration.forget()
    await clearCache.clearAll()
    if (isDeleted) await this.#forgetForGood()
  }

  /** Ends when the new password counts. The session goes on with it, and the phone remembers it if it did the old one. */
  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    const { cloud, session, tokens } = this.services
    const [email, stored] = await Promise.all([tokens.read('email'), tokens.read('password')])
    if (!email) throw new AuthError('error')
    const known = stored ?? tokens.readOfGuest('password')
    const wasRight = known === undefined || known === currentPassword
    await cloud.send(changePassword(email, { currentPassword, newPassword }, wasRight))
    await tokens.write({ password: newPassword })
    await session.signInAgain(email, newPassword).catch(error => AppLogger.d(`Failed to relogin ${error}`))
  }

  /** Deletes the account in the cloud, and then whatever the phone knows of its user. */
  async deleteAccount(password: string): Promise<void> {
    const { cloud, session, tokens, marks } = this.services
    const email = await tokens.read('email')
    if (!email) throw new AuthError('error')
    marks.set(deletionKey, 'asked')
    // What the home asks meanwhile is refused as soon as the account has gone. That isn't the end that was asked for.
    this.#isEnding = true
    try {
      await cloud.send(deleteAccount(email, password, session.accessToken, () => this.#isAccountGone()))
    } catch (error) {
      const { kind, code } = AppFailure.from(error)
      AppLogger.d(`Failed to remove account ${code ?? kind}`)
      if (kind !== 'unclear') marks.set(deletionKey, undefined)
      throw code === 'InvalidUsernameOrPassword' ? new AuthError('invalidPassword', error) : error
    } finally {
      this.#isEnding = false
    }
    await this.signOut()
    await this.#forgetForGood()
  }

  /** The app was closed, or nobody knew, while an account was being deleted. */
  get #isDeletionOpen(): boolean {
    return this.services.marks.get(deletionKey) !== undefined
  }

  async #settleDeletion(): Promise<void> {
    const isGone = await this.#isAccountGone().catch(() => undefined)
    if (isGone) throw new AuthError('noToken')
    if (isGone === false) this.services.marks.set(deletionKey, undefined)
  }

  /** Then the cloud refuses both tokens. To ask with the password would be a failed try if it's wrong. */
  async #isAccountGone(): Promise<boolean> {
    const { cloud, session, tokens } = this.services
    const { accessToken } = session
    try {
      await cloud.session.send({ ...getProfile(), accessToken })
      return false
    } catch (error) {
      if (AppFailure.from(error).status !== 401) throw error
    }
    const refresh = (await tokens.read('refreshToken')) ?? tokens.readOfGuest('refreshToken')
    if (!accessToken || !refresh) throw new AppFailure('unclear', 'Nobody knows whether the account has gone')
    try {
      await session.apply(await cloud.session.send(refreshToken(accessToken, refresh)))
      return false
    } catch (error) {
      if (isRefusal(error)) return true
      throw error
    }
  }

  /** What others find again when they come back goes as well. */
  async #forgetForGood(): Promise<void> {
    const { tokens, choices, configuration, marks, biometry } = this.services
    await tokens.write({ email: undefined })
    await biometry.forgetAsking()
    await configuration.forget()
    choices.giveLastingTo(undefined)
    marks.set(deletionKey, undefined)
  }

  /** What a guest has here is due already, and their email with it. */
  #markLeaving(): void {
    if (!this.services.tokens.isGuest) this.services.clearCache.markDue()
  }

  /** The tokens go first: whoever opens the app after that is signed out. Then the home closes. */
  async #end(why: SessionEnd, { ranOut = false } = {}): Promise<void> {
    this.#isEnding = true
    try {
      await this.#clearSession(ranOut)
    } finally {
      this.#isEnding = false
      this.services.events.ended.next(why)
      await this.services.analytics.reset()
    }
  }

  async #clearSession(ranOut: boolean): Promise<void> {
    this.services.errorTracking.userId = undefined
    const { session, profile, mediaToken } = this.services
    await Promise.all([session.clear({ ranOut }), profile.clear(), mediaToken.clearToken()])
  }

  async #forgetLastUser(): Promise<void> {
    const { clearCache, session, biometry, configuration } = this.services
    clearCache.markDue()
    await session.clear()
    await biometry.forgetAsking()
    await configuration.forget()
    await clearCache.clearAll()
  }

  /** None of this is worth keeping the user waiting, or failing for. */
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
  // No connection and no answer have words of their own.
  return failure.kind === 'refused' || failure.kind === 'outage' ? new AuthError('error', error) : failure
}
