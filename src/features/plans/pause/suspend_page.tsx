import { useState } from 'react'
import { unsubscribeCameraPlan, updateReactivationPeriod } from '../../../cloud/api_calls/plan_changes'
import { useClosePageWithDevice } from '../../../domain/devices/use_device'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { Feedback } from '../../../kernel/feedback'
import { useCheckIfPageIsOnTop, useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import {
  getSharedBundlePrice,
  hasLiveViewFeature,
  hasMultiDeviceDiscount,
} from '../../../models/camera/camera_plan_model'
import { deviceTypeOf, supportsLiveView } from '../../../models/camera/device_kind'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { RadioRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { useOnPageAbandoned } from '../analytics/use_on_page_abandoned'
import { getCanceledPlanName } from '../device_plan/upcoming_plan'
import { offboardingSurveyRoute, type PlanPausePageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { useSendSurveyAnswer } from '../removal/use_send_survey_answer'
import {
  getPauseStatusAndDates,
  getPlanPauseLengthInMonths,
  getPlanResumeDate,
  type PlanPause,
  pauseLengthsInMonths,
  type SuspensionOption,
} from './pause_rules'
import styles from './suspend_page.module.css'

// Names of the pause options in analytics events.
const periodNames = { 1: '1 Month', 3: '3 Months', 6: '6 Months', 0: 'Indefinitely' } as const
const pauseEvents = {
  new: {
    asked: 'Device_Suspend_Confirmation pop-up',
    agreed: 'Device_Suspend_Confirm_Success',
    declined: 'Device_Suspend_Confirm_Cancel',
  },
  running: {
    asked: 'Device_Change Suspend Schedule_Confirmation pop-up',
    agreed: 'Device_Change Suspend Schedule_Suspend_Success',
    declined: 'Device_Change Suspend Schedule_Confirmation pop-up_cancel',
  },
} as const

/**
 * Pauses a plan between seasons. The plan runs until the end of its paid period; nothing is charged during the pause,
 * except for a bundle that other devices still use.
 */
export default function SuspendPage({ argument: { camera, plan }, close }: PageProps<PlanPausePageArgs, 'paused'>) {
  const router = useRouter()
  const isOnTop = useCheckIfPageIsOnTop()
  const feedback = useDependency(Feedback)
  const plans = useDependency(DevicePlansStore)
  useClosePageWithDevice(camera)
  const pause = getPauseStatusAndDates(plan)
  const currentOption = pause && getPlanPauseLengthInMonths(pause)
  const [chosen, setChosen] = useState<SuspensionOption | undefined>(
    pause?.kind === 'running' ? undefined : (currentOption ?? 6),
  )
  const [isSending, setIsSending] = useState(false)
  const analytics = useDependency(PlanAnalytics)
  const sendReason = useSendSurveyAnswer()
  const eventPrefix = pause?.kind === 'new' ? 'Device_Suspend' : 'Device_Change Suspend Schedule'
  const visit = useOnPageAbandoned(() => analytics.track(`${eventPrefix}_Cancel`, camera))
  const isInBundle = getSharedBundlePrice(plan) !== undefined
  const kind = deviceTypeOf(camera.model)
  const period = chosen === undefined ? '' : periodNames[chosen]

  const confirmPause = async (kind: 'new' | 'running', { from }: PlanPause, until: Temporal.PlainDate | undefined) => {
    const events = pauseEvents[kind]
    analytics.track(events.asked, camera)
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.pauseQuestion(camera.name),
      message:
        kind === 'running'
          ? texts.pauseWithoutEnd[deviceTypeOf(camera.model)]
          : [
              texts.pauseFromDay(formatBillingDate(from)),
              until && texts[isInBundle ? 'pauseInBundleUntilDay' : 'pauseUntilDay'](formatBillingDate(until)),
            ]
              .filter(Boolean)
              .join(' '),
      action: texts.actionPause,
    })
    analytics.track(isSure ? events.agreed : events.declined, camera, isSure ? { 'Selected Time Period': period } : {})
    return isSure === true
  }
  const confirm = async () => {
    if (chosen === undefined || !pause) return
    analytics.track(`${eventPrefix}_Next`, camera, { 'Selected Time Period': period })
    const needsConfirmation = pause.kind === 'new' || (pause.kind === 'running' && chosen === 0)
    const until = getPlanResumeDate(pause, chosen)
    if (needsConfirmation && !(await confirmPause(pause.kind === 'new' ? 'new' : 'running', pause, until))) return
    feedback.clearMessage()
    setIsSending(true)
    const previous = plans.of(camera.id).data
    try {
      const change = pause.kind === 'new' ? unsubscribeCameraPlan : updateReactivationPeriod
      await plans.change(camera.id, change(camera.id, chosen))
    } catch (error) {
      feedback.showFailure(error, texts.planNotChanged)
      setIsSending(false)
      return
    }
    if (pause.kind === 'new')
      analytics.trackOnPlan('data_plan_suspended', camera, {
        imei: camera.id,
        plan_id: String(plan.cameraPlan?.id ?? ''),
      })
    // Ask for the reason of a pause without an end. The user may skip the question.
    if (chosen === 0 && isOnTop()) {
      const reason = await router.push(offboardingSurveyRoute, { camera, action: 'deviceSuspension' })
      const survey = { physicalDeviceIdentifier: camera.id, actionType: 'DeviceSuspension' } as const
      if (reason !== undefined) void sendReason({ ...survey, actionReason: reason })
    }
    visit.isDone = true
    close('paused')
    feedback.showMessage(texts.pauseSaved, { type: 'successful' })
    // The server may cancel a planned change to a cheaper plan. The current one is then charged after the pause.
    await plans.request(camera.id).load()
    const current = plans.of(camera.id)
    const canceledPlan = previous && current.status === 'ready' && getCanceledPlanName(previous, current.data)
    if (canceledPlan) feedback.showMessage(texts.pauseReplacesChange(canceledPlan), { type: 'successful' })
  }
  return (
    <PageFrame
      title={texts.pauseTitle}
      banner={<ModeBanner />}
      bottom={
        pause && (
          <Button
            look="filled"
            disabled={chosen === undefined || chosen === currentOption}
            isWorking={isSending}
            onClick={() => void confirm()}
          >
            {pause.kind === 'new' ? texts.actionPause : texts.actionSavePause}
          </Button>
        )
      }
    >
      {pause ? (
        <>
          <p className={`${styles.about} ${text.bodyMedium}`}>
            {`${texts.pauseAbout[kind]} ${isInBundle ? texts.bundleCharge : texts.pauseCharge}`}
            {pause.kind !== 'running' &&
              supportsLiveView(camera.model) &&
              hasLiveViewFeature(plan) &&
              ` ${texts.pauseEndsLiveView}`}
            {pause.kind === 'new' &&
              hasMultiDeviceDiscount(plan, camera.modelName ?? '') &&
              ` ${texts.othersMayCostMore.pause}`}
          </p>
          <div role="radiogroup" aria-label={texts.pauseTitle} inert={isSending}>
            {pauseLengthsInMonths.map(option => (
              <RadioRow
                key={option}
                name="pause"
                label={texts.pauseOption(option)}
                second={option === 6 ? texts.mostChosen : undefined}
                isOn={option === chosen}
                onChoose={() => setChosen(option)}
                testId={`suspend_${option}`}
              />
            ))}
          </div>
          {chosen !== undefined && (
            <Days pause={pause} months={chosen} isPresent={chosen === currentOption} isInBundle={isInBundle} />
          )}
        </>
      ) : (
        <p className={`${styles.about} ${text.bodyLarge}`}>{texts.cannotPause}</p>
      )}
    </PageFrame>
  )
}

interface DaysProps {
  readonly pause: PlanPause
  readonly months: SuspensionOption
  readonly isPresent: boolean
  readonly isInBundle: boolean
}

/** Start and end date of the selected pause. */
function Days({ pause, months, isPresent, isInBundle }: DaysProps) {
  const until = isPresent ? pause.until : getPlanResumeDate(pause, months)
  const from = formatBillingDate(pause.from)
  const isOpenEndPlanned = pause.kind === 'planned' && months === 0
  const notes = [
    until && !isInBundle && texts.chargedAfterPause,
    pause.kind !== 'running' && (isOpenEndPlanned ? texts.pauseOpenUntil(from) : texts.pauseStaysOpen),
  ].filter(Boolean)
  return (
    <>
      <dl className={styles.days} aria-live="polite">
        {pause.kind !== 'running' && (
          <div>
            <dt className={text.bodyLarge}>{texts.pausesFrom}</dt>
            <dd className={text.bodyLarge}>{from}</dd>
          </div>
        )}
        <div>
          <dt className={text.bodyLarge}>{texts.goesOn}</dt>
          <dd className={text.bodyLarge}>{until ? formatBillingDate(until) : texts.whenYouWant}</dd>
        </div>
      </dl>
      {notes.length > 0 && <p className={`${styles.about} ${text.bodyMedium}`}>{notes.join(' ')}</p>}
    </>
  )
}
