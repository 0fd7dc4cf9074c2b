import { useCallback, useEffect } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getCalibrationAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { CalibrationBloc, type CalibrationEvent } from './calibration_bloc'
import { feederCalibrationTexts as texts } from './calibration_texts'

/** The analytics event for each step. For steps that show an error, also the reason. */
const eventOfStep: Partial<Record<CalibrationEvent, readonly [event: string, reason?: string]>> = {
  settingWeight: ['Calibrate_Hopper Size'],
  emptyLevel: ['Calibration_Set Empty Level'],
  settingEmptyLevel: ['Calibration_Setting Empty Level_Processing'],
  emptyLevelError: ['Set_Emptylevel_Error', texts.emptyLevel.failed],
  failedSetEmptyLevel: ['Set_Emptylevel_second error', texts.emptyLevel.failed],
  fullLevel: ['Calibration_Feed Type_Set Full Level'],
  settingFullLevel: ['Calibration_Setting Full Level__Processing'],
  fullLevelError: ['Set_Full level_Error', texts.fullLevel.failed],
  insufficientDistance: ['Set_Full level_Error', texts.fullLevel.tooClose],
  fullLevelEmptyLevel: ['Set_Full level_Error', texts.sameLevels.text],
  failedSetFullLevel: ['Set_Full level_second error', texts.fullLevel.failed],
}

/**
 * Side effects of the calibration's steps: analytics events, dialogs and messages, and closing the page at the end.
 * Returns the function that tracks analytics events.
 */
export function useCalibrationDialogsAndAnalytics(
  close: () => void,
): (event: string, more?: { size?: number; feedType?: string }) => void {
  const bloc = useDependency(CalibrationBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { feeder, isRecalibration } = bloc
  const track = useCallback(
    (event: string, more = {}) => analytics.track(event, getCalibrationAnalyticsProperties(feeder, more)),
    [analytics, feeder],
  )
  useEffect(() => {
    const subscription = bloc.step.subscribe(step => {
      const [event, reason] = eventOfStep[step] ?? []
      if (event) track(event, reason === undefined ? {} : { reason, isRecalibration })
      const trackRestart = (suffix: string) =>
        track(`Set_Full level_Error_restart popup${suffix}`, { reason: texts.sameLevels.text })
      if (step === 'fullLevelEmptyLevel') {
        void feedback.dialog(NoticeDialog, createNoticeDialogArgs(texts.sameLevels)).then(() => trackRestart('_ok'))
      }
      if (step === 'completed') {
        bloc.reset()
        close()
        feedback.showMessage(texts.successful(feeder.name), { type: 'successful' })
      }
      if (step === 'failedSetFullLevel') {
        bloc.addErrors()
        if (isRecalibration) {
          bloc.reset()
          void bloc.cancelCalibration()
        } else trackRestart('')
        close()
        void feedback.dialog(
          NoticeDialog,
          createNoticeDialogArgs(isRecalibration ? texts.failedRecalibration : texts.failedCalibration),
        )
      }
    })
    return () => subscription.unsubscribe()
  }, [bloc, feedback, track, feeder, isRecalibration, close])
  return track
}

export const createNoticeDialogArgs = ({ title, text }: { readonly title: string; readonly text: string }) => ({
  title,
  message: text,
})
