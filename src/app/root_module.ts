import { CloudProvider } from '../cloud/cloud_provider'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { AppDeviceInfoInterceptor } from '../cloud/device_info_hook'
import { ErrorCaptureHook } from '../cloud/error_capture_hook'
import { CustomLogInterceptor } from '../cloud/log_hook'
import { AppLogger } from '../diagnostics/app_logger'
import { CrashReporter, createCrashReporter } from '../diagnostics/crash_reporter'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { EventThrottleService } from '../diagnostics/event_throttle'
import { FlagDuzuvUseCase } from '../diagnostics/flag_duzuv_use_case'
import { Gatekeeper } from '../diagnostics/gatekeeper'
import { maskPii } from '../diagnostics/log_masker'
import { BackButton } from '../kernel/back_button'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import { Scope } from '../kernel/scope'
import { settings } from '../kernel/settings'
import { ChannelProvider, findHost } from '../platform/channel_provider'
import { DeviceInfoManager } from '../platform/device_info'
import { BrowserLifeCycle, LifeCycle } from '../platform/life_cycle'
import { BrowserNetwork, Network } from '../platform/network'
import { PackageInfo } from '../platform/package_info'
import { BrowserPreferences, Preferences } from '../platform/preferences'
import { BrowserSecureStore, SecureStore } from '../platform/secure_store'
import { KeyValueStore } from '../storage/key_value_store'

/** Everything that lives as long as the app. */
export function createRootScope(): Scope {
  const root = new Scope('root')
  return root.start(bindPlatform, bindKernel(root), bindDiagnostics, bindCloud)
}

function bindPlatform(scope: Scope): void {
  scope
    .bind(PackageInfo, () => PackageInfo.read())
    .bind(DeviceInfoManager, () => new DeviceInfoManager())
    .bind(Preferences, () => new BrowserPreferences())
    .bind(SecureStore, () => new BrowserSecureStore())
    .bind(LifeCycle, () => new BrowserLifeCycle())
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
      .bind(Router, get => new Router(root, get(BackButton)))
      .bind(Feedback, get => new Feedback(get(BackButton), () => (get(Network).isUp.value ? 'usual' : 'offline')))
}

function bindDiagnostics(scope: Scope): void {
  scope
    .bind(Gatekeeper, () => new Gatekeeper())
    .bind(
      FlagDuzuvUseCase,
      get => new FlagDuzuvUseCase(get(Gatekeeper), get(PackageInfo), get(DeviceInfoManager), async () => undefined),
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
}
