import { AnalyticsUseCase } from '../diagnostics/analytics_use_case'
import { AppLogger } from '../diagnostics/app_logger'
import { FlagDuzuvUseCase } from '../diagnostics/feature_flags/flag_duzuv_use_case'
import { InstallAttributionClient, startInstallAttribution } from '../diagnostics/install_attribution'
import { AccountDeletionUseCase } from '../domain/session/account_deletion_use_case'
import { ConfigurationUseCase } from '../domain/session/app_configuration_use_case'
import { AppVersionUseCase } from '../domain/session/app_version_use_case'
import { AuthUseCase } from '../domain/session/auth_use_case'
import { firstAppOpenDateKey, TokenStorageUseCase } from '../domain/session/token_storage_use_case'
import { type DependencyGetter, provideWhileAppIsOpen } from '../kernel/scope'
import { DeviceInfoManager } from '../platform/device_info'
import { PushNotificationService } from '../platform/push_service'
import { SecureStore } from '../platform/secure_store'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { UserFolder } from '../storage/user_folder'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'

type SplashEvent = 'hasUpdate' | 'restoreSuccess' | 'restoreFail' | 'isLocked'

const dependenciesOf = (get: DependencyGetter) => ({
  secureStore: get(SecureStore),
  userFolder: get(UserFolder),
  clearCache: get(ClearCacheUseCase),
  accountDeletion: get(AccountDeletionUseCase),
  analytics: get(AnalyticsUseCase),
  pushService: get(PushNotificationService),
  auth: get(AuthUseCase),
  configuration: get(ConfigurationUseCase),
  tokens: get(TokenStorageUseCase),
  appVersion: get(AppVersionUseCase),
  flags: get(FlagDuzuvUseCase),
  deviceInfo: get(DeviceInfoManager),
  attribution: get(InstallAttributionClient),
})

/** How long the app waits for the version check before it opens its first page. */
const versionCheckMs = 1000

/** Restores the stored state and decides which page opens first. */
export class SplashBloc {
  static readonly provided = provideWhileAppIsOpen(get => new SplashBloc(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /**
   * Restores the session. The result determines the first page. `onLateUpdate` is called if the app learns later that
   * it has to be updated.
   */
  async start(onLateUpdate: () => void): Promise<SplashEvent> {
    const { userFolder, auth, configuration, tokens, appVersion, flags, deviceInfo, attribution } = this.services
    await userFolder.restore()
    // Run these steps in parallel, since each may have to wait for other startup work.
    const [isLocked, refreshToken] = await Promise.all([
      tokens.isLocked(),
      tokens.read('refreshToken'),
      guarded('configuration', () => configuration.init()),
    ])
    void guarded('last sign-out', () => this.#finishLastSignOut())
    void guarded('first app open date', () => this.#recordFirstAppOpenDate())
    void guarded('device information', () => deviceInfo.load())
    void startInstallAttribution(attribution)

    // Wait for the version check only if an update was already required at the last start, and if there is a session to
    // restore. Otherwise, the first page opens without a delay.
    const isRemembered = isLocked || refreshToken !== undefined
    // Users can have flags of their own. The home loads these when it opens, and until then the stored ones apply.
    if (!isRemembered) void flags.startWithinLimit()
    const versionCheck = appVersion.isUpdateRequired()
    const waitsForCheck = isRemembered && appVersion.wasUpdateRequired
    if (waitsForCheck && (await waitForResultOrTimeout(versionCheck, versionCheckMs))) return 'hasUpdate'
    void versionCheck.then(isRequired => isRequired && onLateUpdate())

    if (isLocked) return 'isLocked'
    return isRemembered && (await auth.tryRestoreSession()) ? 'restoreSuccess' : 'restoreFail'
  }

  /** If the phone has ended the app during a sign-out, or if the user was a guest, some of their data is still there. */
  async #finishLastSignOut(): Promise<void> {
    const { userFolder, accountDeletion, analytics, pushService, clearCache } = this.services
    // On a new phone, analytics keep the anonymous ID and the unsent events of somebody who hasn't signed up yet.
    if (!userFolder.current.value && userFolder.hadUser) {
      pushService.reset()
      await Promise.all([accountDeletion.deletePendingPayments(), analytics.reset()])
    }
    await clearCache.clearAll()
  }

  async #recordFirstAppOpenDate(): Promise<void> {
    const { secureStore } = this.services
    if (await secureStore.read(firstAppOpenDateKey)) return
    // The date is stored without a time zone, so convert it to the phone's local time first.
    const now = new Date()
    const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
    await secureStore.write(firstAppOpenDateKey, local.toISOString().slice(0, -1))
  }
}

async function guarded(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  } catch (error) {
    AppLogger.e(`Start-up: ${name} failed`, error)
  }
}
