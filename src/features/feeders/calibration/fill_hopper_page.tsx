import { useEffect, useEffectEvent, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { useClosePageWithDevice, useUpToDateDevice } from '../../../domain/devices/use_device'
import { CalibrationUseCase, isFeederRequestNotDelivered } from '../../../domain/feeders/calibration_use_case'
import { getHopperRefillAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useOnPageOpen } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { isMeasuring } from '../../../models/feeders/feeder_calibration'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { Button } from '../../../widgets/touch/button'
import { useWarnIfFeederCommandBlocked } from '../card/use_warn_if_feeder_command_blocked'
import type { FeederPageArgs } from '../feeders_routes'
import { feederCalibrationTexts as texts } from './calibration_texts'
import { FeedTypeChoiceRow } from './feed_type_choice_row'
import {
  FeederInstructionPageFrame,
  FeederInstructionView,
  HopperMeasurementInProgressView,
} from './feeder_instruction_page_frame'
import { useEnsureFeederConnection } from './use_ensure_feeder_connection'

/** Lets the feeder measure its feed after a refill. */
export default function FeederFillHopperPage({ argument: { camera }, close }: PageProps<FeederPageArgs, boolean>) {
  const feeder = useUpToDateDevice(camera)
  useClosePageWithDevice(feeder)
  const { id, name, cloudId } = feeder
  const calibration = useDependency(CalibrationUseCase)
  const feedback = useDependency(Feedback)
  const cameras = useDependency(CamerasBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const [isStarted, setIsStarted] = useState(false)
  useEnsureFeederConnection(feeder, 'refill', close)
  useOnPageOpen(() => analytics.track('Homepage_FillHopper', getHopperRefillAnalyticsProperties(feeder)))
  useEffect(() => calibration.preventCancel({ id, cloudId, name }), [calibration, id, cloudId, name])

  const finish = (isDone: boolean) => {
    close(isDone)
    if (isDone) {
      feedback.showMessage(texts.refill.done(name), { type: 'successful' })
      void cameras.refreshItem(id)
    } else {
      void calibration.cancel({ id, cloudId, name })
      feedback.showMessage(texts.refill.failed(name), { type: 'error' })
    }
  }
  const onFinished = useEffectEvent(finish)
  const warnIfBlocked = useWarnIfFeederCommandBlocked(feeder)
  const measure = () =>
    feedback.runIfConnected(async () => {
      if (await warnIfBlocked('measure')) return
      feedback.clearMessage()
      setIsStarted(true)
      const isStillHere = feedback.rememberPlace()
      try {
        await calibration.fillHopper(feeder)
      } catch (error) {
        if (!isFeederRequestNotDelivered(error)) return finish(false)
        // The request never reached the feeder: the user can retry.
        setIsStarted(false)
        if (!(await warnIfBlocked('measure', isStillHere))) feedback.showFailure(error, texts.notStarted(name))
      }
    })
  useEffect(() => {
    if (!isStarted) return
    const previous = calibration.states.value.get(cloudId)
    const subscription = calibration.states.subscribe(states => {
      const state = states.get(cloudId)
      // Ignore the feeder's state from before the measurement.
      if (state === undefined || state === previous) return
      if (state === 'unknown') onFinished(false)
      else if (!isMeasuring(state)) onFinished(state.state === 'calibrated')
    })
    return () => subscription.unsubscribe()
  }, [isStarted, calibration, cloudId])

  const hide = async () => {
    if (isStarted) {
      if (
        !(await feedback.dialog(ConfirmationDialog, { ...texts.refill.stop, message: texts.refill.stop.message(name) }))
      )
        return
      void calibration.cancel({ id, cloudId, name })
    }
    close()
  }
  return (
    <FeederInstructionPageFrame
      title={texts.refill.title}
      onHide={() => void hide()}
      bottom={
        !isStarted && (
          <Button look="filled" onClick={() => void measure()}>
            {texts.refill.action}
          </Button>
        )
      }
    >
      {isStarted ? (
        <HopperMeasurementInProgressView words={texts.refill.waiting} />
      ) : (
        <FeederInstructionView image={HopperFull} title={name} words={texts.refill.text}>
          <FeedTypeChoiceRow feeder={feeder} />
        </FeederInstructionView>
      )}
    </FeederInstructionPageFrame>
  )
}
