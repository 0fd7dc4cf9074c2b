import { useEffect, useEffectEvent } from 'react'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'

interface FailureReports {
  readonly failed: () => void
  /** Called if the user goes back instead of trying again. */
  readonly left: () => void
}

/**
 * Calls `failed` when the content of a page can't be loaded, and `left` if the user then goes back instead of trying
 * again.
 */
export function usePageLoadFailureTracking(hasFailed: boolean, { failed, left }: FailureReports): void {
  const report = useEffectEvent(failed)
  useEffect(() => {
    if (hasFailed) report()
  }, [hasFailed])
  useBackNavigationAnalytics(() => hasFailed && left())
}
