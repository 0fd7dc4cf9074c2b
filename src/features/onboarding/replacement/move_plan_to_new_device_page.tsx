/*
 * Lets the user bring the old device's plan along when a camera is replaced, or pick a different
 * plan, before the transfer of the other data starts. `useDevicePlan` supplies the old plan, and
 * the page shows it with its price, status and remaining live view time. `importPlan` and
 * `chooseOtherPlan` both rely on `movePlan`, which reports success as a boolean and has already
 * reloaded the cached camera and plan data when it returns true. Later steps read the new device
 * from those caches, so they must come after it. Both ways end in `continueTransfer`, but only
 * once the plan has really been moved.
 */
import { Receipt } from 'lucide-react'
import { useState } from 'react'
import { transferCameraPlan } from '../../../cloud/api_calls/plan_changes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../../cloud/connectivity_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { getLiveViewStatusAndActions, getLiveViewTimeToMove } from '../../../domain/plans/live_view_status'
import { isUnlimitedPlan } from '../../../domain/plans/offered_plans'
import { getBillingPeriodPrice, getPlanRenewalStatus } from '../../../domain/plans/plan_price_and_status'
import { getPlanAndLiveViewPriceText } from '../../../domain/plans/price_texts'
import { PurchaseAnalyticsReporterRegistry } from '../../../domain/plans/purchase_reporters'
import { useDevicePlan } from '../../../domain/plans/use_device_plan'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useDisposable, useOnPageOpen, useRouter } from '../../../kernel/page_context'
import { type PageProps, preloadPage } from '../../../kernel/route'
import { type CameraPlanModel, hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import { buildPlanCardModel } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PaymentCardLabel } from '../../../widgets/payment/payment_card_label'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { CenteredLoadingSpinner } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import {
  openLiveViewOffer,
  openPlanChangePage,
  openPlanChoice,
  openUnlimitedPlanPromo,
  type PlanChangePageArgs,
} from '../../plans/plans_api'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { type DeviceActivationArgs, deviceReplacementProgressRoute } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import styles from '../setup/setup_page.module.css'
import { usePageLoadFailureTracking } from '../use_page_load_failure_tracking'
import { DeviceReplacementAnalyticsUseCase } from './replacement_analytics'
import { useReplacedDevice } from './use_replaced_device'

const texts = onboardingTexts.importPlan

/** Texts that ask whether a plan that is paused, or will be soon, should resume on the new device. */
const resumeQuestion = (plan: CameraPlanModel) => {
  // `pausing` and `paused` are two sets of dialog texts. The first is for a plan that still runs
  // but will pause, and its message may name the day. Its `message` function must be overwritten
  // after the spread, so that the dialog gets a finished text.
  const { kind, day } = getPlanRenewalStatus(plan)
  if (kind !== 'pauses') return texts.paused
  return { ...texts.pausing, message: texts.pausing.message(day && formatBillingDate(day)) }
}

/** How to resume a plan that is paused or ending, by its status. */
const resumeActions: Readonly<Record<string, PlanChangePageArgs['action']>> = {
  reactivation: 'reactivateSuspended',
  suspendingActive: 'renew',
  expiringActive: 'renew',
}

/** Lets the user move the plan of the old device to the new one. Then opens the page that moves the other data. */
export default function MovePlanToNewDevicePage({ argument: { activation } }: PageProps<DeviceActivationArgs>) {
  const { physicalDeviceIdentifier: newDeviceId, deviceName, model, replaced } = activation
  const oldDeviceId = replaced?.physicalDeviceIdentifier ?? ''
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const cloud = useDependency(CloudProvider)
  const connectivity = useDependency(ConnectivityUseCase)
  const cameras = useDependency(CamerasBloc)
  const devices = useDependency(LocalCamerasUseCase)
  const plans = useDependency(DevicePlansStore)
  const oldPlan = useDevicePlan(oldDeviceId)
  const analytics = useDependency(DeviceReplacementAnalyticsUseCase)
  useDisposable(get => get(PurchaseAnalyticsReporterRegistry).register(analytics))
  useOnPageOpen(() => {
    // Both successful ways lead to this route, so its page is requested while the user is still
    // deciding.
    preloadPage(deviceReplacementProgressRoute)
    analytics.begin(activation)
    analytics.track('Import Plan')
  })
  const [hasMoveFailed, setHasMoveFailed] = useState(false)
  // At most one failure is reported at a time, and a plan that can't be loaded comes before a
  // failed move. The value becomes part of the event names below, so changing these strings
  // changes the events.
  const failure = oldPlan.status === 'failed' ? 'Error' : hasMoveFailed ? 'Transfer Error' : undefined
  usePageLoadFailureTracking(failure !== undefined, {
    failed: () => failure && analytics.track(`Import Plan_${failure}`),
    left: () => failure && analytics.track(`Import Plan_${failure}_Cancel`),
  })
  // The id is passed as it is, possibly undefined, and `old` can be undefined too. Name, model and
  // category therefore each have a fallback from the activation.
  const old = useReplacedDevice(replaced?.physicalDeviceIdentifier)
  const oldName = old?.name ?? replaced?.name ?? ''

  /** Moves the plan to the new device. Resolves to whether that was successful. */
  const movePlan = async () => {
    // Without this reset, a second failed attempt would leave the state at true, and `failure`
    // wouldn't change between the two.
    setHasMoveFailed(false)
    const transfer = async () => {
      // Awaited on its own, because a reload that ran alongside the transfer could still return
      // the old state. The two reloads don't depend on each other, so they run together.
      await cloud.send(transferCameraPlan(newDeviceId, oldDeviceId))
      // The next steps use the cached plan, so update it first.
      await Promise.all([cameras.request.reload(), plans.request(newDeviceId).reload()])
    }
    // This method doesn't reject when the transfer fails: the error is logged, shown and turned
    // into `false`. Both callers depend on that, as their buttons start them without waiting for a
    // result.
    try {
      await feedback.whileLoading(transfer(), texts.moving, { done: texts.moved, failed: texts.notMoved })
      analytics.track('Import Plan_Success')
      return true
    } catch (error) {
      // Offline, the user is only told to try again. That isn't a failure of the move.
      const isFailure = connectivity.online.value && AppFailure.from(error).kind !== 'cancelled'
      // Being offline or a `cancelled` error leaves the flag false. The message still appears, but
      // no `Transfer Error` event is tracked and the next attempt doesn't count as a retry. Any
      // other error while online sets it.
      setHasMoveFailed(isFailure)
      AppLogger.e('Failed to import plan', error)
      feedback.showFailure(error, texts.notMoved)
      return false
    }
  }
  const continueTransfer = () => router.replace(deviceReplacementProgressRoute, { cameraId: newDeviceId })
  /** Offers live view if the new device supports it and the plan doesn't include it. */
  const offerLiveViewIfNew = async () => {
    // Reads the caches that `movePlan` has just reloaded. Called earlier, it could find no plan
    // for the new device and end without an offer.
    const camera = devices.cameras.find(newDeviceId)
    const { plan } = plans.of(newDeviceId).data ?? {}
    if (!camera || !plan || !supportsLiveView(model) || plan.cameraPlan?.status === 'activeNotPaid') return
    // `add` is offered only if live view can still be added to this plan. The check for the
    // model's support has already been made above, hence the fixed `isSupported`.
    if (!getLiveViewStatusAndActions(plan, { canChange: true, isSupported: true })?.actions.includes('add')) return
    await openLiveViewOffer(router, camera)
  }
  const open = async (action: PlanChangePageArgs['action']) => {
    // A camera that isn't found is no error here: nothing opens, and the import continues with its
    // next step.
    const camera = devices.cameras.find(newDeviceId)
    if (camera) await openPlanChangePage(router, { camera, action })
  }
  // `plan` is the old device's plan as it was when the button was rendered. Its status from before
  // the move therefore decides what is asked afterwards, even if the caches change meanwhile.
  const importPlan = async (plan: CameraPlanModel) => {
    // Undefined for any status outside the table, such as that of a plan that simply goes on.
    // `reactivation` gives `reactivateSuspended`, and the two other statuses give `renew`.
    const resumeAction = resumeActions[plan.cameraPlan?.status ?? '']
    // `hasMoveFailed` keeps the value of the render in which the button was pressed, so resetting
    // it in `movePlan` doesn't affect this check.
    if (hasMoveFailed) analytics.track('Import Plan_Transfer Error_Try Again')
    analytics.track('Import Plan_Confirm')
    // After a failure the user stays here with the buttons still available, and neither the
    // question nor the next page appears.
    if (!(await movePlan())) return
    // Three outcomes follow: nothing to resume, resume accepted, and resume declined. Only the
    // first and the last show the success message, because accepting opens a page of its own.
    if (!resumeAction) {
      analytics.track('Import Plan_Completed')
      await offerLiveViewIfNew()
      feedback.showMessage(texts.moved, { type: 'successful' })
    } else if (await feedback.dialog(ConfirmationDialog, resumeQuestion(plan))) {
      analytics.track(resumeAction === 'renew' ? 'Import Plan_Reactivate' : 'Import Plan_Activate')
      await open(resumeAction)
      // After `renew`, offer live view separately. The other action, `reactivateSuspended`, opens the list of all
      // plans, which already offers live view.
      if (resumeAction === 'renew') await offerLiveViewIfNew()
    } else {
      analytics.track('Import Plan_Keep Suspended')
      // Example: a declined plan with status `expiringActive` has the action `renew` and is
      // tracked as `Import Plan with Suspended Completed`. One with status `reactivation` ends in
      // `Suspension Completed`.
      analytics.track(`Import Plan with ${resumeAction === 'renew' ? 'Suspended' : 'Suspension'} Completed`)
      feedback.showMessage(texts.moved, { type: 'successful' })
    }
    // Common to all three outcomes. The pages and dialogs above are awaited, so the next page
    // doesn't open over them.
    continueTransfer()
  }
  /**
   * Lets the user choose another plan for the new device. The old device's plan and photos are only moved after this
   * choice. Until then, the user can go back without any change.
   */
  const chooseOtherPlan = async (plan: CameraPlanModel | undefined) => {
    // Without a plan this is a first purchase, which has an event of its own.
    if (!plan) analytics.track('Purchase Plan')
    const camera = devices.cameras.find(newDeviceId)
    // The plan pages need the camera itself and not just its id, so the user gets an error message
    // here and stays on the page.
    if (!camera) return feedback.showMessage(onboardingTexts.deviceFailed, { type: 'error' })
    // Set by `prepare` while the plan pages are open and read again when they have closed.
    let hasMoved = false
    // The plan pages receive this function and get true when they may proceed. Once the move has
    // succeeded, further calls return at once, so the plan isn't transferred twice. After a no or
    // a failed move, the question can be asked again.
    const prepare = async () => {
      if (hasMoved) return true
      const { title, message } = texts.moveFirst[plan ? 'plan' : 'photos']
      const question = { title, message: message(oldName, deviceName), action: texts.moveAction }
      // The comparison with `true` keeps a dismissed dialog from starting the move. `movePlan`
      // runs only after the user agrees.
      hasMoved = (await feedback.dialog(ConfirmationDialog, question)) === true && (await movePlan())
      return hasMoved
    }
    // If the plan is paused, there is no current plan to change. The user can then choose any available plan.
    const currentPlan = plan?.cameraPlan?.status === 'reactivation' ? undefined : plan
    // The action depends on `plan` and not on `currentPlan`: a paused plan is passed as `update`
    // without an active plan, and no plan at all as `subscribe`.
    const choice = { camera, action: plan ? 'update' : 'subscribe', activeCameraPlan: currentPlan, prepare } as const
    // Without a current plan or its `basicPlan` there is no card, and the plan choice opens
    // directly without the reminder.
    const card =
      currentPlan?.basicPlan &&
      buildPlanCardModel(currentPlan.basicPlan, camera.modelName ?? '', currentPlan.cameraPlan?.duration)
    // Remind users of the benefits of an unlimited plan before they leave it.
    if (card && isUnlimitedPlan(card)) await openUnlimitedPlanPromo(router, { card, plans: choice })
    else await openPlanChoice(router, choice)
    // Going back without having moved the plan leaves this page as it was.
    if (hasMoved) continueTransfer()
  }
  const plan = oldPlan.data?.plan
  // Until the old plan's data is there, the bottom bar is empty. An unpaid plan can only be moved,
  // so the second button is missing. With no plan, that button is the only one and takes the
  // filled look.
  return (
    <PageFrame
      title={texts.title}
      bottom={
        oldPlan.data && (
          <>
            {plan && (
              <Button look="filled" onClick={() => void importPlan(plan)}>
                {texts.action}
              </Button>
            )}
            {/* An unpaid plan can't be changed. */}
            {plan?.cameraPlan?.status !== 'activeNotPaid' && (
              <Button look={plan ? 'text' : 'filled'} onClick={() => void chooseOtherPlan(plan)}>
                {plan ? texts.other : texts.choose}
              </Button>
            )}
          </>
        )
      }
    >
      <LoadableView
        value={oldPlan}
        failed={texts.failed}
        failedIcon={Receipt}
        onRetry={() => {
          // Tracked before the reload starts, so the event is recorded whatever the reload brings.
          analytics.track('Import Plan_Error_Try Again')
          void plans.request(oldDeviceId).reload()
        }}
        skeleton={<CenteredLoadingSpinner />}
      >
        {({ plan }) => (
          <div className={styles.page}>
            <CameraSeriesIconWidget model={model} />
            <p className={text.headlineSmall}>{deviceName}</p>
            <section className={styles.plan}>
              <h2 className={text.headlineSmall}>{plan?.basicPlan?.displayName ?? texts.none}</h2>
              <p className={text.bodyMedium}>{texts.from(oldName)}</p>
              {plan && (
                <OldPlan
                  plan={plan}
                  category={old?.modelName ?? activation.category}
                  oldModel={old?.model ?? replaced?.model}
                  newDevice={activation}
                />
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
   * Used only to work out the price. It is the old camera's model name if that camera is known,
   * otherwise the activation's category.
   */
  readonly category: string
  /**
   * Undefined if neither the stored camera nor the activation tells the model, so
   * `getLiveViewTimeToMove` has to accept that.
   */
  readonly oldModel: Model | undefined
  readonly newDevice: ActivationModel
}

/** Shows the price, status, live view time and payment card of the old plan. Moving the plan doesn't change them. */
function OldPlan({ plan, category, oldModel, newDevice }: OldPlanProps) {
  // Undefined if no price can be determined, and then the whole price line is left out, including
  // its live view part.
  const price = getBillingPeriodPrice(plan, category)
  const { kind, day } = getPlanRenewalStatus(plan)
  const courseText = texts.course[kind]
  // A text for this status is either fixed or a function of the date. With a function but no day,
  // `course` is undefined and nothing is shown instead of a sentence with a gap.
  const course = typeof courseText === 'string' ? courseText : day && courseText(formatBillingDate(day))
  const card = plan.cameraPlan?.cardInfo
  // Needs both models, the old and the new. Without a result, the line with the minutes is
  // omitted.
  const liveView = getLiveViewTimeToMove(plan, oldModel, newDevice.model)
  // Seconds are shown as whole minutes, rounded down so that the text doesn't promise too much:
  // 3599 seconds left of 7200 become 59 of 120 minutes. The last line warns that the plan includes
  // live view but the new model can't show it.
  return (
    <>
      {price !== undefined && <p className={text.titleMedium}>{getPlanAndLiveViewPriceText(plan, price)}</p>}
      {course && <p className={text.bodyMedium}>{course}</p>}
      {liveView && (
        <p className={text.bodyMedium}>
          {texts.liveMinutesLeft(Math.floor(liveView.secondsLeft / 60), Math.floor(liveView.secondsInAll / 60))}
        </p>
      )}
      {card && <PaymentCardLabel card={card} />}
      {hasLiveViewFeature(plan) && !supportsLiveView(newDevice.model) && (
        <p className={text.bodyMedium}>{texts.noLiveView(newDevice.deviceName)}</p>
      )}
    </>
  )
}
