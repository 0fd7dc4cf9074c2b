import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useInstance, useLeaveGuard } from '../../kernel/page_context'

/**
 * Reports that the user goes back from a page: an event by its name, or what the page makes of it. A page that closes
 * itself with a result isn't left that way.
 */
export function useBackEvent(event: string | (() => void)): void {
  const analytics = useInstance(AnalyticsUseCase)
  useLeaveGuard(result => {
    if (result !== undefined) return true
    if (typeof event === 'string') analytics.track(event)
    else event()
    return true
  })
}
