import { type ComponentType, useEffect, useState } from 'react'
import { AppLogger } from '../../diagnostics/app_logger'
import type { CoachMarksProps } from './coach_marks'

/**
 * Coach marks whose code is only loaded when they are needed. If loading fails, for example because of a bad
 * connection, they aren't shown this time.
 */
export function LazyCoachMarks(props: CoachMarksProps) {
  const [Marks, setMarks] = useState<ComponentType<CoachMarksProps>>()
  useEffect(() => {
    import('./coach_marks').then(
      ({ CoachMarks }) => setMarks(() => CoachMarks),
      error => AppLogger.d(`The coach marks did not load: ${error}`),
    )
  }, [])
  return Marks && <Marks {...props} />
}
