import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { ProfileUseCase } from '../../cloud/profile_use_case'
import { SpecialModeUseCase } from '../../cloud/special_mode_use_case'
import { UserSettingsUseCase } from '../../cloud/user_settings_use_case'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AttributionClient } from '../../diagnostics/attribution'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import { FlagDuzuvUseCase } from '../../diagnostics/flag_duzuv_use_case'
import { PushChannel } from '../../diagnostics/push_channel'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { Scope } from '../../kernel/scope'
import { MediaTokenUseCase } from '../../media/media_token_use_case'
import { ChannelProvider } from '../../platform/channel_provider'
import { DeviceInfoManager } from '../../platform/device_info'
import { NotificationPermission } from '../../platform/notification_permission'
import { PackageInfo } from '../../platform/package_info'
import { SecureStore } from '../../platform/secure_store'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { ViewStorageUseCase } from '../../storage/view_storage_use_case'
import { AppVersionUseCase } from './app_version_use_case'
import { AuthUseCase } from './auth_use_case'
import { ConfigurationUseCase } from './configuration_use_case'
import { SessionUseCase } from './session_use_case'
import { SignInErrorHandler } from './sign_in_error_handler'
import { launchRoute } from './sign_in_routes'
import { signInTexts } from './sign_in_texts'
import { SplashBloc } from './splash_bloc'
import { TokenStorageUseCase } from './token_storage_use_case'

/** The session lives as long as the app: every request of the signed-in user relies on it. */
export function bindSignIn(scope: Scope): void {
  const otherWindows = new BroadcastChannel('user')
  // What this window shows, and would go on storing, is the last user's.
  otherWindows.addEventListener('message', () => location.reload())
  scope
    .bind(TokenStorageUseCase, get => new TokenStorageUseCase(get(SecureStore)))
    .bind(SessionUseCase, get => new SessionUseCase(get(CloudProvider), get(TokenStorageUseCase)))
    .bind(AppVersionUseCase, get => new AppVersionUseCase(get(CloudProvider), get(PackageInfo)))
    .bind(
      ConfigurationUseCase,
      get => new ConfigurationUseCase(get(ViewStorageUseCase), get(ChannelProvider), get(SentryErrorTrackingService)),
    )
    .bind(
      AuthUseCase,
      get =>
        new AuthUseCase({
          cloud: get(CloudProvider),
          session: get(SessionUseCase),
          tokens: get(TokenStorageUseCase),
          configuration: get(ConfigurationUseCase),
          viewStorage: get(ViewStorageUseCase),
          clearCache: get(ClearCacheUseCase),
          specialMode: get(SpecialModeUseCase),
          profile: get(ProfileUseCase),
          userSettings: get(UserSettingsUseCase),
          mediaToken: get(MediaTokenUseCase),
          analytics: get(AnalyticsUseCase),
          errorTracking: get(SentryErrorTrackingService),
          pushChannel: get(PushChannel),
          channel: get(ChannelProvider),
          onSignedOut: why => {
            get(Router).navigate(launchRoute)
            if (why === 'refused') get(Feedback).showMessage(signInTexts.sessionEnded)
          },
          onUserChanged: () => otherWindows.postMessage('user changed'),
        }),
    )
    .bindEager(SignInErrorHandler, get => {
      const handler = new SignInErrorHandler(
        get(CloudProvider),
        get(SessionUseCase),
        get(TokenStorageUseCase),
        () => get(AuthUseCase),
        get(ConnectivityUseCase),
      )
      get(CloudProvider).main.hooks.push(handler)
      return handler
    })
    .bind(
      SplashBloc,
      get =>
        new SplashBloc({
          auth: get(AuthUseCase),
          configuration: get(ConfigurationUseCase),
          viewStorage: get(ViewStorageUseCase),
          tokens: get(TokenStorageUseCase),
          mediaToken: get(MediaTokenUseCase),
          appVersion: get(AppVersionUseCase),
          flags: get(FlagDuzuvUseCase),
          deviceInfo: get(DeviceInfoManager),
          attribution: get(AttributionClient),
          notifications: get(NotificationPermission),
          analytics: get(AnalyticsUseCase),
        }),
    )
}
