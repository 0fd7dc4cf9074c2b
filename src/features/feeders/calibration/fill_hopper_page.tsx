import { useEffect, useEffectEvent, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { usePresentDevice } from '../../../domain/devices/use_device'
import { CalibrationUseCase, wasNotAsked } from '../../../domain/feeders/calibration_use_case'
import { hopperProperties } from '../../../domain/feeders/feeder_analytics'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useOpening } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { isMeasuring } from '../../../models/feeders/feeder_calibration'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { HopperFull } from '../../../widgets/icons/assets/feeder'
import { Button } from '../../../widgets/touch/button'
import { useHindrance } from '../card/use_hindrance'
import type { FeederArgs } from '../feeders_routes'
import { calibrationTexts as texts } from './calibration_texts'
import { FeedTypeRow } from './feed_type_row'
import { FeederMeasuringView, StepPage, StepView } from './step_page'
import { useReadyFeeder } from './use_ready_feeder'

/** After a refill the feeder measures how much there is. */
export default function FeederFillHopperPage({ argument: { camera }, close }: PageProps<FeederArgs, boolean>) {
  const feeder = usePresentDevice(camera)
  const { id, name, cloudId } = feeder
  const calibration = useInstance(CalibrationUseCase)
  const feedback = useInstance(Feedback)
  const cameras = useInstance(CamerasBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const [isFilling, setIsFilling] = useState(false)
  useReadyFeeder(feeder, 'refill', close)
  useOpening(() => analytics.track('Homepage_FillHopper', hopperProperties(feeder)))
  useEffect(() => calibration.hold({ id, cloudId, name }), [calibration, id, cloudId, name])

  const end = (isDone: boolean) => {
    close(isDone)
    if (isDone) {
      feedback.showMessage(texts.refill.done(name), { type: 'successful' })
      void cameras.refreshItem(id)
    } else {
      void calibration.cancel({ id, cloudId, name })
      feedback.showMessage(texts.refill.failed(name), { type: 'error' })
    }
  }
  const endNow = useEffectEvent(end)
  const isHindered = useHindrance(feeder)
  const fill = () =>
    feedback.runIfConnected(async () => {
      if (isHindered('measure')) return
      feedback.forgetMessage()
      setIsFilling(true)
      try {
        await calibration.fillHopper(feeder)
      } catch (error) {
        if (!wasNotAsked(error)) return end(false)
        // Whoever stands there can try again.
        setIsFilling(false)
        if (!isHindered('measure')) feedback.showFailure(error, texts.notAsked(name))
      }
    })
  useEffect(() => {
    if (!isFilling) return
    const former = calibration.states.value.get(cloudId)
    const answers = calibration.states.subscribe(states => {
      const answer = states.get(cloudId)
      // What was known before has nothing to do with it.
      if (answer === undefined || answer === former) return
      if (answer === 'unknown') endNow(false)
      else if (!isMeasuring(answer)) endNow(answer.state === 'calibrated')
    })
    return () => answers.unsubscribe()
  }, [isFilling, calibration, cloudId])

  const hide = async () => {
    if (isFilling) {
      if (!(await feedback.dialog(QuestionDialog, { ...texts.refill.stop, message: texts.refill.stop.message(name) })))
        return
      void calibration.cancel({ id, cloudId, name })
    }
    close()
  }
  return (
    <StepPage
      title={texts.refill.title}
      onHide={() => void hide()}
      bottom={
        !isFilling && (
          <Button look="filled" onClick={() => void fill()}>
            {texts.refill.action}
          </Button>
        )
      }
    >
      {isFilling ? (
        <FeederMeasuringView words={texts.refill.waiting} />
      ) : (
        <StepView image={HopperFull} title={name} words={texts.refill.text}>
          <FeedTypeRow feeder={feeder} />
        </StepView>
      )}
    </StepPage>
  )
}
