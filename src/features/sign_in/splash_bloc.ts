import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { type AttributionClient, initAttribution } from '../../diagnostics/attribution'
import type { FlagDuzuvUseCase } from '../../diagnostics/flag_duzuv_use_case'
import type { MediaTokenUseCase } from '../../media/media_token_use_case'
import type { DeviceInfoManager } from '../../platform/device_info'
import type { NotificationPermission } from '../../platform/notification_permission'
import type { ViewStorageUseCase } from '../../storage/view_storage_use_case'
import type { AppVersionUseCase } from './app_version_use_case'
import type { AuthUseCase } from './auth_use_case'
import type { ConfigurationUseCase } from './configuration_use_case'
import type { TokenStorageUseCase } from './token_storage_use_case'

export type SplashEvent = 'hasUpdate' | 'restoreSuccess' | 'restoreFail'

interface SplashCollaborators {
  readonly auth: AuthUseCase
  readonly configuration: ConfigurationUseCase
  readonly viewStorage: ViewStorageUseCase
  readonly tokens: TokenStorageUseCase
  readonly mediaToken: MediaTokenUseCase
  readonly appVersion: AppVersionUseCase
  readonly flags: FlagDuzuvUseCase
  readonly deviceInfo: DeviceInfoManager
  readonly attribution: AttributionClient
  readonly notifications: NotificationPermission
  readonly analytics: AnalyticsUseCase
}

/** How long the first page may wait for the cloud. Cached cameras are worth more than a late answer. */
const patienceMs = 1000

/** Brings the stored state back and decides which page comes first. */
export class SplashBloc {
  constructor(private readonly services: SplashCollaborators) {}

  /** `onLateUpdate` is called when the cloud asks for an update after the app has moved on. */
  async start(onLateUpdate: () => void): Promise<SplashEvent> {
    const { auth, configuration, viewStorage, tokens, mediaToken, appVersion, flags, deviceInfo, attribution } =
      this.services
    await guarded('configuration', () => configuration.init())
    await viewStorage.load()
    await guarded('first app open date', () => this.#recordFirstAppOpenDate())
    await guarded('media token', () => mediaToken.restore())
    void guarded('device information', () => deviceInfo.load())
    void flags.startWithinLimit()
    void initAttribution(attribution)
    void guarded('notification permission', () => this.#requestNotificationPermission())

    // Who has no session to protect from an outdated app need not wait for the answer.
    const isRemembered = (await tokens.read('refreshToken')) !== undefined
    const versionCheck = appVersion.isUpdateRequired()
    const hasUpdate = isRemembered ? await withPatience(versionCheck) : undefined
    if (hasUpdate === true) return 'hasUpdate'
    if (hasUpdate === undefined) void versionCheck.then(isRequired => isRequired && onLateUpdate())

    if (!isRemembered) return 'restoreFail'
    let hasMovedOn = false
    const restored = auth
      .restoreSession(() => hasMovedOn)
      .then(
        () => 'restoreSuccess' as const,
        error => {
          AppLogger.i(`No session restored: ${error}`)
          return 'restoreFail' as const
        },
      )
    // A renewal that takes longer goes on beside the home page, whose requests wait for it.
    const event = await withPatience(restored)
    hasMovedOn = event === undefined
    return event ?? 'restoreSuccess'
  }

  async #recordFirstAppOpenDate(): Promise<void> {
    const { tokens } = this.services
    if (await tokens.read('firstAppOpenDate')) return
    await tokens.write({ firstAppOpenDate: Temporal.Now.plainDateTimeISO().toString({ smallestUnit: 'millisecond' }) })
  }

  async #requestNotificationPermission(): Promise<void> {
    const { notifications, analytics } = this.services
    if (notifications.isGranted) return
    const status = await notifications.request()
    analytics.track('Access Notification', { Status: status === 'granted' ? 'Allow' : "Don't Allow" })
  }
}

/** The answer, or undefined when it isn't there soon. */
function withPatience<T>(answer: Promise<T>): Promise<T | undefined> {
  return Promise.race([answer, new Promise<undefined>(resolve => setTimeout(resolve, patienceMs))])
}

async function guarded(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  } catch (error) {
    AppLogger.e(`Start-up: ${name} failed`, error)
  }
}
