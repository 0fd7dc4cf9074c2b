/*
 * Builds the table from which the app's shared objects are made: each binding pairs a class with a
 * factory, and a factory can ask for other instances through the `get` it receives. The
 * notification permission service depends on whether a native app bridge is found, and the push
 * service on whether the build has a push URL. `Feedback` draws on the most parts: the back button
 * stack, the router, a function that tells the app's current situation, and a stream of clicks.
 */
import { fromEvent } from 'rxjs'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { WebPushNotificationService } from '../cloud/web_push_notification_service'
import { AppLogger } from '../diagnostics/app_logger'
import { CrashReporter, createCrashReporter } from '../diagnostics/crash_reporter'
import { CurrentUserProvider } from '../diagnostics/current_user'
import { InMemoryInstallAttributionClient, InstallAttributionClient } from '../diagnostics/install_attribution'
import { maskPii } from '../diagnostics/log_masker'
import { createProductAnalytics, ProductAnalytics } from '../diagnostics/product_analytics'
import { SpecialModeUseCase } from '../domain/session/demo_mode/special_mode_use_case'
import { SignedInUserProvider } from '../domain/session/signed_in_user_provider'
import { BackButtonHandlerStack } from '../kernel/back_button'
import { appBuildTimeSettings } from '../kernel/build_time_settings'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import { DependencyScope } from '../kernel/scope'
import { AppLifeCycle, BrowserAppLifeCycle } from '../platform/life_cycle'
import { ChannelProvider, findNativeAppBridge } from '../platform/native_app_bridge'
import { NativeNotificationPermissionService } from '../platform/native_notification_permission_service'
import { BrowserNetworkStatus, PhoneNetworkStatus } from '../platform/network'
import {
  BrowserNotificationPermissionService,
  NotificationPermissionService,
} from '../platform/notification_permission_service'
import { InMemoryPushNotificationService, PushNotificationService } from '../platform/push_service'
import { BrowserSecureStore, SecureStore } from '../platform/secure_store'
import { BrowserSynchronousStorage, SynchronousStorage } from '../platform/synchronous_storage'
import { homeLayoutRoute } from './home/home_layout_route'

/**
 * Creates the root scope, which holds the instances that the whole app shares. Registers the classes whose
 * implementation depends on the platform or the build. Other classes declare in `provided` how they are created.
 */
export function createRootDependencyScope(): DependencyScope {
  // Held in a constant because the router's factory needs the scope itself, not only `get`.
  const root = new DependencyScope('root')
  return root
    .bind(SynchronousStorage, () => new BrowserSynchronousStorage())
    .bind(SecureStore, () => new BrowserSecureStore())
    .bind(AppLifeCycle, () => new BrowserAppLifeCycle())
    .bind(NotificationPermissionService, get =>
      findNativeAppBridge()
        ? new NativeNotificationPermissionService(get(ChannelProvider))
        : new BrowserNotificationPermissionService(),
    )
    .bind(PhoneNetworkStatus, () => new BrowserNetworkStatus(appBuildTimeSettings.pingUrl))
    .bind(ChannelProvider, () => new ChannelProvider(findNativeAppBridge(), logNativeAppCall))

    .bind(CrashReporter, createCrashReporter)
    .bind(ProductAnalytics, createProductAnalytics)
    .bind(PushNotificationService, get =>
      appBuildTimeSettings.pushUrl ? WebPushNotificationService.make(get) : new InMemoryPushNotificationService(),
    )
    .bind(InstallAttributionClient, () => new InMemoryInstallAttributionClient())
    .bind(CurrentUserProvider, get => get(SignedInUserProvider))

    .bind(BackButtonHandlerStack, () => new BackButtonHandlerStack())
    .bind(Router, get => new Router(root, get(BackButtonHandlerStack), [homeLayoutRoute]))
    .bind(Feedback, get => {
      // A function rather than a value, so that each call reads the current mode and network
      // status. The two use cases are looked up when it runs, not while `Feedback` is being bound.
      const situation = () => {
        // Demo mode takes precedence over the network: in demo mode without a connection, the
        // result is `demo`, not `offline`.
        if (get(SpecialModeUseCase).mode.value === 'demo') return 'demo'
        return get(ConnectivityUseCase).networkStatus.value ? 'usual' : 'offline'
      }
      // The capture phase reaches `document` before the clicked element, so a click arrives here
      // even if that element's own handler stops its propagation. The listener is only added once
      // something subscribes.
      const clicks = fromEvent(document, 'click', { capture: true })
      return new Feedback(get(BackButtonHandlerStack), get(Router), situation, clicks)
    })
}

function logNativeAppCall(method: string, argument: string | undefined): void {
  // Compares with `undefined` explicitly, so that an empty string isn't logged as `null`.
  // Arguments that are present pass through `maskPii` before they reach the log.
  AppLogger.d(`call ${method} with ${argument === undefined ? 'null' : maskPii(argument)}`)
}
