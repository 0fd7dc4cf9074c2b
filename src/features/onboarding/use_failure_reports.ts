import { useEffect, useEffectEvent } from 'react'
import { useBackEvent } from '../../widgets/frames/use_back_event'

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
  useBackEvent(() => hasFailed && left())
}
