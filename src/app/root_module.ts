import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { WebPushService } from '../cloud/web_push_service'
import { AppLogger } from '../diagnostics/app_logger'
import { AttributionClient, InMemoryAttributionClient } from '../diagnostics/attribution'
import { CrashReporter, createCrashReporter } from '../diagnostics/crash_reporter'
import { CurrentUser } from '../diagnostics/current_user'
import { maskPii } from '../diagnostics/log_masker'
import { createProductAnalytics, ProductAnalytics } from '../diagnostics/product_analytics'
import { SessionUser } from '../domain/session/session_user'
import { SpecialModeUseCase } from '../domain/session/special_mode_use_case'
import { BackButton } from '../kernel/back_button'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import { Scope } from '../kernel/scope'
import { buildSettings } from '../kernel/settings'
import { ChannelProvider, findNativeHost } from '../platform/channel_provider'
import { BrowserLifeCycle, LifeCycle } from '../platform/life_cycle'
import { BrowserNetwork, Network } from '../platform/network'
import { BrowserNotificationPermission, NotificationPermission } from '../platform/notification_permission'
import { BrowserPreferences, Preferences } from '../platform/preferences'
import { InMemoryPushService, PushService } from '../platform/push_service'
import { BrowserSecureStore, SecureStore } from '../platform/secure_store'
import { homeShell } from './home/home_shell'

/**
 * Creates the root scope, which holds the instances that the whole app shares. Registers the classes whose
 * implementation depends on the platform or the build. All other classes declare in `provided` how they are created.
 */
export function createRootScope(): Scope {
  const root = new Scope('root')
  return root
    .bind(Preferences, () => new BrowserPreferences())
    .bind(SecureStore, () => new BrowserSecureStore())
    .bind(LifeCycle, () => new BrowserLifeCycle())
    .bind(NotificationPermission, () => new BrowserNotificationPermission())
    .bind(Network, () => new BrowserNetwork(buildSettings.pingUrl))
    .bind(ChannelProvider, () => new ChannelProvider(findNativeHost(), logHostCall))

    .bind(CrashReporter, createCrashReporter)
    .bind(ProductAnalytics, createProductAnalytics)
    .bind(PushService, get => (buildSettings.pushUrl ? WebPushService.make(get) : new InMemoryPushService()))
    .bind(AttributionClient, () => new InMemoryAttributionClient())
    .bind(CurrentUser, get => get(SessionUser))

    .bind(BackButton, () => new BackButton())
    .bind(Router, get => new Router(root, get(BackButton), [homeShell]))
    .bind(Feedback, get => {
      const situation = () => {
        if (get(SpecialModeUseCase).mode.value === 'demo') return 'demo'
        return get(ConnectivityUseCase).networkStatus.value ? 'usual' : 'offline'
      }
      return new Feedback(get(BackButton), get(Router), situation)
    })
}

function logHostCall(method: string, argument: string | undefined): void {
  AppLogger.d(`call ${method} with ${argument === undefined ? 'null' : maskPii(argument)}`)
}
