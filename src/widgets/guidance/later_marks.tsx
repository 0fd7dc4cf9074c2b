import { type ComponentType, useEffect, useState } from 'react'
import { AppLogger } from '../../diagnostics/app_logger'
import type { CoachMarksProps } from './coach_marks'

/** Marks whose code comes when they are due. Outdoors it may not arrive: then nothing is explained this time. */
export function LaterMarks(props: CoachMarksProps) {
  const [Marks, setMarks] = useState<ComponentType<CoachMarksProps>>()
  useEffect(() => {
    import('./coach_marks').then(
      ({ CoachMarks }) => setMarks(() => CoachMarks),
      error => AppLogger.d(`Nothing is explained: ${error}`),
    )
  }, [])
  return Marks && <Marks {...props} />
}
