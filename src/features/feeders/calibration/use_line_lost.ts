import { useEffect } from 'react'
import { CalibrationUseCase } from '../../../domain/feeders/calibration_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { calibrationTexts as texts } from './calibration_texts'

/** Says that the line is gone while a feeder measures. It goes on all the same, and so does the page. */
export function useLineLost(isMeasuring: boolean): void {
  const calibration = useInstance(CalibrationUseCase)
  const feedback = useInstance(Feedback)
  useEffect(() => {
    if (!isMeasuring) return
    const losses = calibration.lineLost.subscribe(() => feedback.showMessage(texts.lineLost, { force: true }))
    return () => losses.unsubscribe()
  }, [isMeasuring, calibration, feedback])
}
