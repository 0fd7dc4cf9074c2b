import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { inApp } from '../../kernel/scope'
import { NotificationPermission } from '../../platform/notification_permission'
import { PushService } from '../../platform/push_service'

/** Asks whether the phone may show notifications. Browsers let an app ask only after a tap. */
export class NotificationConsent {
  static readonly provided = inApp(
    get => new NotificationConsent(get(NotificationPermission), get(PushService), get(AnalyticsUseCase)),
  )

  constructor(
    private readonly permission: NotificationPermission,
    private readonly push: Pick<PushService, 'setNotificationsEnabled'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {}

  /** Whether the user hasn't decided yet. */
  get isOpen(): boolean {
    return this.permission.isOpen
  }

  async ask(isSignedIn: boolean): Promise<void> {
    if (!this.isOpen) return
    const status = await this.permission.request()
    this.analytics.track('Access Notification', { Status: status === 'granted' ? 'Allow' : "Don't Allow" })
    // The sign-in does that by itself.
    if (isSignedIn && status === 'granted') this.push.setNotificationsEnabled(true)
  }
}
