import { CloudProvider } from '../cloud/cloud_provider'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { AppDeviceInfoInterceptor } from '../cloud/device_info_hook'
import { ErrorCaptureHook } from '../cloud/error_capture_hook'
import { CustomLogInterceptor } from '../cloud/log_hook'
import { ProfileUseCase } from '../cloud/profile_use_case'
import { SpecialModeUseCase } from '../cloud/special_mode_use_case'
import { UserSettingsUseCase } from '../cloud/user_settings_use_case'
import { AnalyticsUseCase, type AnalyticsUser } from '../diagnostics/analytics_use_case'
import { AppLogger } from '../diagnostics/app_logger'
import { AttributionClient, RecordingAttributionClient } from '../diagnostics/attribution'
import { CrashReporter, createCrashReporter } from '../diagnostics/crash_reporter'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { EventThrottleService } from '../diagnostics/event_throttle'
import { FlagDuzuvUseCase, type FlagUser } from '../diagnostics/flag_duzuv_use_case'
import { Gatekeeper } from '../diagnostics/gatekeeper'
import { maskPii } from '../diagnostics/log_masker'
import { createProductAnalytics, ProductAnalytics } from '../diagnostics/product_analytics'
import { PushChannel, RecordingPushChannel } from '../diagnostics/push_channel'
import { clearGalleryMarks } from '../features/gallery/gallery_stores'
import { SessionUseCase } from '../features/sign_in/session_use_case'
import { bindSignIn } from '../features/sign_in/sign_in_module'
import { launchRoute } from '../features/sign_in/sign_in_routes'
import { TokenStorageUseCase } from '../features/sign_in/token_storage_use_case'
import { BackButton } from '../kernel/back_button'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import { type Get, Scope } from '../kernel/scope'
import { settings } from '../kernel/settings'
import { MediaTokenUseCase } from '../media/media_token_use_case'
import { NetworkImageLoader } from '../media/network_image_loader'
import { ObjectUrls } from '../media/object_urls'
import { PictureCache } from '../media/picture_cache'
import { ChannelProvider, findHost } from '../platform/channel_provider'
import { DeviceInfoManager } from '../platform/device_info'
import { BrowserLifeCycle, LifeCycle } from '../platform/life_cycle'
import { BrowserNetwork, Network } from '../platform/network'
import { BrowserNotificationPermission, NotificationPermission } from '../platform/notification_permission'
import { PackageInfo } from '../platform/package_info'
import { BrowserPreferences, Preferences } from '../platform/preferences'
import { BrowserSecureStore, SecureStore } from '../platform/secure_store'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { camerasBox, KeyValueStore } from '../storage/key_value_store'
import { ViewStorageUseCase } from '../storage/view_storage_use_case'
import { homeShell } from './home/home_shell'

/** Everything that lives as long as the app. */
export function createRootScope(): Scope {
  const root = new Scope('root')
  return root.start(bindPlatform, bindKernel(root), bindDiagnostics, bindCloud, bindStorage, bindSignIn)
}

function bindPlatform(scope: Scope): void {
  scope
    .bind(PackageInfo, () => PackageInfo.read())
    .bind(DeviceInfoManager, () => new DeviceInfoManager())
    .bind(Preferences, () => new BrowserPreferences())
    .bind(SecureStore, () => new BrowserSecureStore())
    .bind(LifeCycle, () => new BrowserLifeCycle())
    .bind(NotificationPermission, () => new BrowserNotificationPermission())
    .bind(Network, () => new BrowserNetwork(settings.pingUrl))
    .bind(KeyValueStore, () => new KeyValueStore())
    .bindEager(
      ChannelProvider,
      () =>
        new ChannelProvider(findHost(), (method, argument) =>
          AppLogger.d(`call ${method} with ${argument === undefined ? 'null' : maskPii(argument)}`),
        ),
    )
}

function bindKernel(root: Scope): (scope: Scope) => void {
  return scope =>
    scope
      .bind(BackButton, () => new BackButton())
      .bind(Router, get => new Router(root, get(BackButton), [homeShell]))
      .bind(Feedback, get => new Feedback(get(BackButton), get(Router), () => situationOf(get)))
}

function situationOf(get: Get): 'demo' | 'offline' | 'usual' {
  if (get(SpecialModeUseCase).mode.value === 'demo') return 'demo'
  return get(Network).isUp.value ? 'usual' : 'offline'
}

function bindDiagnostics(scope: Scope): void {
  scope
    .bind(Gatekeeper, () => new Gatekeeper())
    .bind(
      FlagDuzuvUseCase,
      get =>
        new FlagDuzuvUseCase(
          get(Gatekeeper),
          get(PackageInfo),
          get(DeviceInfoManager),
          () => findFlagUser(get),
          get(LifeCycle),
        ),
    )
    .bind(ProductAnalytics, createProductAnalytics)
    .bind(PushChannel, () => new RecordingPushChannel())
    .bind(AttributionClient, () => new RecordingAttributionClient())
    .bind(
      AnalyticsUseCase,
      get =>
        new AnalyticsUseCase(get(ProductAnalytics), get(PushChannel), get(Gatekeeper), () => findAnalyticsUser(get)),
    )
    .bind(CrashReporter, createCrashReporter)
    .bind(
      SentryErrorTrackingService,
      get =>
        new SentryErrorTrackingService(
          get(CrashReporter),
          new EventThrottleService(),
          get(Gatekeeper),
          () => get(Router).currentRoutePath,
        ),
    )
}

async function findFlagUser(get: Get): Promise<FlagUser | undefined> {
  const tokens = get(TokenStorageUseCase)
  const id = await tokens.getStoredUserId()
  if (id === undefined && !get(CloudProvider).isDemoMode) return undefined
  const { email, registrationUnixDate } = await get(ProfileUseCase).getProfile()
  return { id, email, registeredAtSeconds: registrationUnixDate, roles: await tokens.read('roles') }
}

async function findAnalyticsUser(get: Get): Promise<AnalyticsUser | undefined> {
  if (!get(SessionUseCase).accessToken) return undefined
  const profile = await get(ProfileUseCase).getProfile()
  const cameras = await get(KeyValueStore).getAll(camerasBox)
  const owned = cameras.filter(camera => !camera.isForeign).length
  return {
    firstName: profile.name,
    lastName: profile.lastName,
    email: profile.email,
    signedUpAtSeconds: profile.registrationUnixDate,
    ownedCameras: owned,
    sharedCameras: cameras.length - owned,
  }
}

function bindCloud(scope: Scope): void {
  scope
    .bind(
      CloudProvider,
      get =>
        new CloudProvider([
          new ErrorCaptureHook(get(SentryErrorTrackingService)),
          new CustomLogInterceptor(),
          new AppDeviceInfoInterceptor(get(PackageInfo), get(DeviceInfoManager)),
        ]),
    )
    .bind(ConnectivityUseCase, get => new ConnectivityUseCase(get(Network)))
    .bind(ProfileUseCase, get => new ProfileUseCase(get(CloudProvider), get(SecureStore)))
    .bind(UserSettingsUseCase, get => new UserSettingsUseCase(get(CloudProvider), get(KeyValueStore)))
    .bind(MediaTokenUseCase, get => new MediaTokenUseCase(get(CloudProvider), get(SecureStore)))
    .bind(PictureCache, () => new PictureCache())
    .bind(ObjectUrls, () => new ObjectUrls())
    .bind(NetworkImageLoader, get => new NetworkImageLoader(get(MediaTokenUseCase), get(Gatekeeper), get(PictureCache)))
    .bind(
      SpecialModeUseCase,
      get =>
        new SpecialModeUseCase(get(CloudProvider), get(ConnectivityUseCase), get(ClearCacheUseCase), () =>
          get(Router).navigate(launchRoute),
        ),
    )
}

function bindStorage(scope: Scope): void {
  scope
    .bind(ViewStorageUseCase, get => new ViewStorageUseCase(get(SecureStore)))
    .bind(ClearCacheUseCase, get => {
      const clearCache = new ClearCacheUseCase()
      clearCache.register('log', () => AppLogger.logsStorage.clear())
      clearCache.register('user settings', () => get(UserSettingsUseCase).clear())
      clearCache.register('profile', () => get(ProfileUseCase).clear())
      clearCache.register('local database', () => get(KeyValueStore).clear())
      clearCache.register('media token', () => get(MediaTokenUseCase).clearToken())
      clearCache.register('pictures', () => get(PictureCache).clear())
      clearCache.register('shown pictures', () => get(ObjectUrls).clear())
      clearCache.register('gallery marks', () => clearGalleryMarks(get(SecureStore)))
      return clearCache
    })
}
