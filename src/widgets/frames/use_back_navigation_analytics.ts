import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'

/** Tracks an analytics event, or calls the given function, when the page closes without a result. */
export function useBackNavigationAnalytics(event: string | (() => void)): void {
  const analytics = useDependency(AnalyticsUseCase)
  usePageLeaveGuard(result => {
    if (result !== undefined) return true
    if (typeof event === 'string') analytics.track(event)
    else event()
    return true
  })
}
