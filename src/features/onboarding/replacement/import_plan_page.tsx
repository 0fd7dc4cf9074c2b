/*
 * Offers to move the plan of a replaced device to its new one, or to choose another plan instead,
 * and then goes on to the page that imports the remaining data. The old device's plan is read from
 * the shared plans store, which drives both the content and the buttons. Both ways go through
 * `move`, which sends the transfer and refreshes the phone's data before anything else looks at
 * the new device. A plan that is paused or ending raises a further question after the move. If the
 * move fails or is declined, the user stays on this page.
 */
import { Receipt } from 'lucide-react'
import { useEffect, useState } from 'react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { transferCameraPlan } from '../../../cloud/operations/plan_changes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { liveViewOffer } from '../../../domain/plans/live_view_offer'
import { isUnlimited } from '../../../domain/plans/plan_choice'
import { courseOf, periodPrice } from '../../../domain/plans/plan_summary'
import { planPriceText } from '../../../domain/plans/price_texts'
import { PurchaseReports } from '../../../domain/plans/purchase_reports'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useOpening, useOwn, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useValue } from '../../../kernel/state'
import { type CameraPlanModel, hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import { buildPlanCardModel } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatBillingDay } from '../../../utils/billing_days'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { PaymentCard } from '../../../widgets/payment/payment_card'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { LoadingView } from '../../../widgets/states/state_views'
import { Button } from '../../../widgets/touch/button'
import { changePlan, choosePlan, leaveUnlimitedPlan, offerLiveView, type PlanWish } from '../../plans/plans_doors'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { type ActivationArgs, replaceDeviceImportDataRoute } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import styles from '../setup/setup_page.module.css'
import { useFailureReports } from '../use_failure_reports'
import { DeviceReplacementAnalyticsUseCase } from './replacement_analytics'

const texts = onboardingTexts.importPlan

/** Whether the user wants a plan that is paused, or is about to be, to run on the new device. */
const resumeQuestion = (plan: CameraPlanModel) => {
  // Only a plan that will pause later has a day to mention. `message` in `texts.pausing` is a
  // function, so it is replaced by its result after the spread. In the opposite order the spread
  // would put the function back.
  const { kind, day } = courseOf(plan)
  if (kind !== 'pauses') return texts.paused
  return { ...texts.pausing, message: texts.pausing.message(day && formatBillingDay(day)) }
}

/** How a plan that ends or rests goes on, when its user wants it to. */
const wakingActions: Readonly<Record<string, PlanWish['action']>> = {
  reactivation: 'reactivateSuspended',
  suspendingActive: 'renew',
  expiringActive: 'renew',
}

/** The old device's plan moves to the new one, and then the rest follows. */
export default function ImportPlanPage({ argument: { activation } }: PageProps<ActivationArgs>) {
  const { physicalDeviceIdentifier: newDevice, deviceName, model, replaced } = activation
  const oldDevice = replaced?.physicalDeviceIdentifier ?? ''
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const cloud = useInstance(CloudProvider)
  const cameras = useInstance(CamerasBloc)
  const local = useInstance(LocalCamerasUseCase)
  const plans = useInstance(DevicePlans)
  // Before the store has an entry for the old device, the page treats the plan as loading, so no
  // buttons are shown yet.
  const known = useValue(plans.known, all => all.get(oldDevice) ?? { status: 'loading' as const })
  const analytics = useInstance(DeviceReplacementAnalyticsUseCase)
  useOwn(get => get(PurchaseReports).leaveTo(analytics))
  // `void` makes the effect return undefined. Without it React would be handed the result of
  // `load` as if it were a cleanup function.
  useEffect(() => void plans.load(oldDevice), [plans, oldDevice])
  useOpening(() => {
    analytics.begin(activation)
    analytics.track('Import Plan')
  })
  const [hasMoveFailed, setHasMoveFailed] = useState(false)
  // A failed load hides a failed move, as only one name can go into the events. A failed move
  // gives `Import Plan_Transfer Error`, and leaving then gives `Import Plan_Transfer
  // Error_Cancel`.
  const failure = known.status === 'failed' ? 'Error' : hasMoveFailed ? 'Transfer Error' : undefined
  useFailureReports(failure !== undefined, {
    failed: () => failure && analytics.track(`Import Plan_${failure}`),
    left: () => failure && analytics.track(`Import Plan_${failure}_Cancel`),
  })
  // The name stored on the phone comes first, then the one that came with the activation.
  const oldName = local.cameras.find(oldDevice)?.name ?? replaced?.name ?? ''

  /** Says whether it has moved: also when that was done before. */
  const move = async () => {
    // Cleared before each attempt, so that a second failure is a new change from false to true and
    // not just the same state going on.
    setHasMoveFailed(false)
    const transfer = async () => {
      // Must be finished before the refresh below starts, or the refresh could fetch the state
      // from before the transfer.
      await cloud.send(transferCameraPlan(newDevice, oldDevice))
      // What is done with the plan next begins with what the phone knows of it.
      await Promise.all([cameras.refresh('after'), plans.load(newDevice, 'after')])
    }
    // Failures are logged and shown here and become `false`. Callers need only test the result and
    // must not go on without a true one.
    try {
      await feedback.whileLoading(transfer(), texts.moving, { done: texts.moved, failed: texts.notMoved })
      analytics.track('Import Plan_Success')
      return true
    } catch (error) {
      setHasMoveFailed(true)
      AppLogger.e('Failed to import plan', error)
      feedback.showFailure(error, texts.notMoved)
      return false
    }
  }
  const goOn = () => router.replace(replaceDeviceImportDataRoute, { cameraId: newDevice })
  /** The new device may show live what the old one couldn't. */
  const tellOfLiveView = async () => {
    // Camera and plan are looked up under the new device's id, so this gives a sensible answer
    // only after `move` has refreshed both. If something is missing, the model has no live view or
    // the plan is unpaid, it ends silently.
    const camera = local.cameras.find(newDevice)
    const { plan } = plans.of(newDevice).data ?? {}
    if (!camera || !plan || !supportsLiveView(model) || plan.cameraPlan?.status === 'activeNotPaid') return
    if (!liveViewOffer(plan, true)?.actions.includes('add')) return
    await offerLiveView(router, camera)
  }
  const open = async (action: PlanWish['action']) => {
    // If the camera isn't found, no page opens and the caller simply continues.
    const camera = local.cameras.find(newDevice)
    if (camera) await changePlan(router, { camera, action })
  }
  const importPlan = async () => {
    // Taken before the move, because the later question concerns the plan as it was on the old
    // device.
    const old = known.data?.plan
    // Undefined for a status that isn't in the table, which means that nothing has to be resumed.
    // `expiringActive` gives `renew`, for example.
    const wake = wakingActions[old?.cameraPlan?.status ?? '']
    // This is the value from the render whose button was pressed, so true means that the attempt
    // before this one failed.
    if (hasMoveFailed) analytics.track('Import Plan_Transfer Error_Try Again')
    analytics.track('Import Plan_Confirm')
    if (!(await move())) return
    // The question comes after the move, as its answer is carried out on the new device. It is
    // skipped entirely if there is no waking action.
    const wakes = old && wake && (await feedback.dialog(QuestionDialog, resumeQuestion(old)))
    if (wake && wakes) {
      analytics.track(wake === 'renew' ? 'Import Plan_Reactivate' : 'Import Plan_Activate')
      await open(wake)
      // Who begins anew chooses among all plans, and is asked there.
      if (wake === 'renew') await tellOfLiveView()
    } else {
      // Reached when there was nothing to wake and also when the user declined. A declined
      // `suspendingActive` plan tracks `Import Plan_Keep Suspended` and then `Import Plan with
      // Suspended Completed`. A plan with nothing to wake tracks `Import Plan_Completed` and gets
      // the live view offer.
      analytics.track(wake ? 'Import Plan_Keep Suspended' : 'Import Plan_Completed')
      if (wake) analytics.track(`Import Plan with ${wake === 'renew' ? 'Suspended' : 'Suspension'} Completed`)
      if (!wake) await tellOfLiveView()
      feedback.showMessage(texts.moved, { type: 'successful' })
    }
    // Runs after every successful move, whatever was answered or done on the pages opened in
    // between.
    goOn()
  }
  /** Nothing moves for who only looks. What is bought belongs to the new device, so it comes after the move. */
  const chooseAnother = async (plan: CameraPlanModel | undefined) => {
    if (!plan) analytics.track('Purchase Plan')
    const camera = local.cameras.find(newDevice)
    if (!camera) return feedback.showMessage(onboardingTexts.deviceFailed, { type: 'error' })
    // Shared by `prepare` and the last line of this method. It lives for one call, so each new
    // press of the button starts with false.
    let hasMoved = false
    // Passed on to the plan pages, which decide when to call it. After a successful move it
    // returns true without asking again, while after a refusal or failure the next call asks once
    // more.
    const prepare = async () => {
      if (hasMoved) return true
      const { title, message } = texts.moveFirst[plan ? 'plan' : 'photos']
      const question = { title, message: message(oldName, deviceName), action: texts.moveAction }
      // Closing the dialog without an answer doesn't count as a yes, because only `true` itself
      // starts the move.
      hasMoved = (await feedback.dialog(QuestionDialog, question)) === true && (await move())
      return hasMoved
    }
    // A paused plan isn't changed but begun again, with any there is.
    const present = plan?.cameraPlan?.status === 'reactivation' ? undefined : plan
    // `action` follows `plan`, not `present`. A paused plan therefore gives `update` with no
    // active plan, while a device without a plan gives `subscribe`.
    const choice = { camera, action: plan ? 'update' : 'subscribe', activeCameraPlan: present, prepare } as const
    const card =
      present?.basicPlan && buildPlanCardModel(present.basicPlan, camera.modelName ?? '', present.cameraPlan?.duration)
    // Who leaves an unlimited plan is reminded of what it gives.
    if (card && isUnlimited(card)) await leaveUnlimitedPlan(router, { card, plans: choice })
    else await choosePlan(router, choice)
    // If `prepare` never moved the plan, the user comes back to this page and can still decide
    // otherwise.
    if (hasMoved) goOn()
  }
  const plan = known.data?.plan
  // The bottom buttons need loaded data. With a plan, moving it is the filled button and choosing
  // another is a text button. Without one, choosing is the only button and becomes the filled one.
  return (
    <PageFrame
      title={texts.title}
      bottom={
        known.data && (
          <>
            {plan && (
              <Button look="filled" onClick={() => void importPlan()}>
                {texts.action}
              </Button>
            )}
            {/* One that isn't paid can't be changed. */}
            {plan?.cameraPlan?.status !== 'activeNotPaid' && (
              <Button look={plan ? 'text' : 'filled'} onClick={() => void chooseAnother(plan)}>
                {plan ? texts.other : texts.choose}
              </Button>
            )}
          </>
        )
      }
    >
      <LoadableView
        value={known}
        failed={texts.failed}
        failedIcon={Receipt}
        onRetry={() => {
          analytics.track('Import Plan_Error_Try Again')
          void plans.load(oldDevice)
        }}
        skeleton={<LoadingView />}
      >
        {({ plan }) => (
          <div className={styles.page}>
            <CameraSeriesIconWidget model={model} />
            <p className={text.headlineSmall}>{deviceName}</p>
            <section className={styles.plan}>
              <h2 className={text.headlineSmall}>{plan?.basicPlan?.displayName ?? texts.none}</h2>
              <p className={text.bodyMedium}>{texts.from(oldName)}</p>
              {plan && (
                <OldPlan plan={plan} category={local.cameras.find(oldDevice)?.modelName ?? activation.category} />
              )}
            </section>
          </div>
        )}
      </LoadableView>
    </PageFrame>
  )
}

interface OldPlanProps {
  readonly plan: CameraPlanModel
  /**
   * Passed to `periodPrice` along with the plan. It is the old camera's model name, or the
   * activation's category if that camera isn't on the phone.
   */
  readonly category: string
}

/** What it costs, how it goes on, and who pays: all of that moves along. */
function OldPlan({ plan, category }: OldPlanProps) {
  const price = periodPrice(plan, category)
  // False when there is no price. The list below drops such values before joining, so no stray
  // comma appears when the price or the live view text is missing.
  const cost = price !== undefined && planPriceText(plan, price)
  const { kind, day } = courseOf(plan)
  const words = texts.course[kind]
  // Some texts are plain and others are functions that need a date. If such a date is missing, the
  // paragraph is left out.
  const course = typeof words === 'string' ? words : day && words(formatBillingDay(day))
  const card = plan.cameraPlan?.cardInfo
  return (
    <>
      <p className={text.titleMedium}>
        {[cost, hasLiveViewFeature(plan) && texts.withLiveView].filter(Boolean).join(', ')}
      </p>
      {course && <p className={text.bodyMedium}>{course}</p>}
      {card && <PaymentCard card={card} />}
    </>
  )
}
