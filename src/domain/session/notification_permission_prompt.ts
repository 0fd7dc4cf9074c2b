import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { reportError } from '../../kernel/error_reporting'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { NotificationPermissionService } from '../../platform/notification_permission_service'

/** Asks the user for permission to show notifications. */
export class NotificationPermissionPrompt {
  static readonly provided = provideWhileAppIsOpen(
    get => new NotificationPermissionPrompt(get(NotificationPermissionService), get(AnalyticsUseCase)),
  )

  constructor(
    private readonly permission: NotificationPermissionService,
    private readonly analytics: AnalyticsUseCase,
  ) {}

  /** Whether the user has neither allowed nor blocked notifications yet. */
  get isUnanswered(): boolean {
    return this.permission.isOpen
  }

  /**
   * Asks for the permission. Call this directly in a tap handler, before any `await`: browsers only ask in response to
   * a tap.
   */
  async ask(): Promise<void> {
    if (this.permission.isGranted) return
    try {
      const status = await this.permission.request()
      if (status)
        this.analytics.track('Access Notification', { Status: status === 'granted' ? 'Allow' : "Don't Allow" })
    } catch (error) {
      reportError('notification permission', error)
    }
  }
}
