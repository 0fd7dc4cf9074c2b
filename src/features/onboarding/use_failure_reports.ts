import { useCallback, useEffect, useRef } from 'react'
import { useLeaveGuard } from '../../kernel/page_context'

interface FailureReports {
  readonly failed: () => void
  /** The user goes back instead of trying again. */
  readonly left: () => void
}

/** Reports that what a page is about didn't load, and who leaves it then. */
export function useFailureReports(hasFailed: boolean, reports: FailureReports): void {
  const latest = useRef(reports)
  latest.current = reports
  useEffect(() => {
    if (hasFailed) latest.current.failed()
  }, [hasFailed])
  useLeaveGuard(
    useCallback(() => {
      if (hasFailed) latest.current.left()
      return true
    }, [hasFailed]),
  )
}
