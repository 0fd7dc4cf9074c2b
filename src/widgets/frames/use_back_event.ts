import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useInstance, useLeaveGuard } from '../../kernel/page_context'

/** Reports that the user goes back from a page. A page that closes itself with a result isn't left that way. */
export function useBackEvent(name: string): void {
  const analytics = useInstance(AnalyticsUseCase)
  const note = useCallback(
    (result: unknown) => {
      if (result === undefined) analytics.track(name)
      return true
    },
    [analytics, name],
  )
  useLeaveGuard(note)
}
