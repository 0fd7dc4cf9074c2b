import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useInstance, useLeaveGuard } from '../../kernel/page_context'

/** Reports that the user goes back from a page. A page that closes itself with a result isn't left that way. */
export function useBackEvent(name: string): void {
  const analytics = useInstance(AnalyticsUseCase)
  useLeaveGuard(result => {
    if (result === undefined) analytics.track(name)
    return true
  })
}
