import { useEffect, useEffectEvent } from 'react'
import { useLeaveGuard } from '../../kernel/page_context'

interface FailureReports {
  readonly failed: () => void
  /** The user goes back instead of trying again. */
  readonly left: () => void
}

/** Reports that what a page is about didn't load, and who leaves it then. */
export function useFailureReports(hasFailed: boolean, { failed, left }: FailureReports): void {
  const report = useEffectEvent(failed)
  useEffect(() => {
    if (hasFailed) report()
  }, [hasFailed])
  useLeaveGuard(() => {
    if (hasFailed) left()
    return true
  })
}
