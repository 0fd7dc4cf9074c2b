import { useState } from 'react'
import { cancelDowngrading } from '../../../cloud/api_calls/plan_changes'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import {
  findReplacementDevice,
  hasPhotosBeingMoved,
  hasPhotosBeingMovedAway,
} from '../../../domain/devices/replaced_devices'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import {
  getBillingPeriodPrice,
  getDateOfSeparateLiveViewCharge,
  getExhaustedPlanLimit,
  getPlanLimitResetDate,
  getPlanRenewalStatus,
} from '../../../domain/plans/plan_price_and_status'
import { getPlanPriceText } from '../../../domain/plans/price_texts'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { isDeviceActivated } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type CameraPlanModel, getSharedBundlePrice } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { getWayToResumeSetup } from '../../../models/camera/device_activation_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { isPlanTransferPending } from '../../../models/camera/device_replacement'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { PayDebtButtons, useUnpaidBills } from '../../../widgets/payment/pay_debt'
import { Button } from '../../../widgets/touch/button'
import { openPlanTransferPage, resumeDeviceActivation } from '../../onboarding/onboarding_api'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { getPlanRenewalAction } from '../plan_renewal_action'
import { openPlanChangePage } from '../plans_api'
import { type CameraPlanActions, unpaidPlanRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import type { DevicePlanProps } from './device_plan_props'
import { PlanBenefits } from './plan_benefits'
import { getUpcomingPlanName } from './upcoming_plan'
import { useChangePaymentCard } from './use_change_payment_card'
import { useWarnIfPhotosBeingMoved } from './use_warn_if_photos_being_moved'

type PlanSummarySectionProps = Pick<DevicePlanProps, 'camera' | 'plan' | 'upcoming'>

/** Summary of the plan, with the button for its most likely action. */
export function PlanSummarySection({ camera, plan, upcoming }: PlanSummarySectionProps) {
  if (!plan) return <NoPlan camera={camera} />
  const price = getBillingPeriodPrice(plan, camera.modelName ?? '')
  const { kind } = getPlanRenewalStatus(plan)
  return (
    <Head
      title={plan.basicPlan?.displayName ?? texts.planLoading}
      price={price === undefined ? undefined : getPlanPriceText(plan, price)}
      about={describeOutlook(camera, plan, upcoming)}
      isProblem={kind === 'unpaid' || getExhaustedPlanLimit(plan, camera.model) !== undefined}
    >
      <PlanBenefits plan={plan} of={kind === 'changes' ? 'upcomingDowngrade' : 'current'} />
      <PlanPrimaryActionButton camera={camera} plan={plan} />
    </Head>
  )
}

function NoPlan({ camera }: Pick<DevicePlanProps, 'camera'>) {
  const { records } = useDependency(LocalCamerasUseCase).cameras
  const successor = useObservableValue(records, all => findReplacementDevice(all, camera)?.name)
  const missingPlanText = successor ? texts.planHasMoved(successor) : texts.noPlanAbout[deviceTypeOf(camera.model)]
  return (
    <Head
      title={texts.noPlanTitle}
      about={isInService(camera) ? missingPlanText : texts.activation[activationStateOf(camera)].about}
    >
      <PlanPrimaryActionButton camera={camera} plan={undefined} />
    </Head>
  )
}

/** The most likely action for the plan in its current state. */
export function PlanPrimaryActionButton({ camera, plan }: Pick<DevicePlanProps, 'camera' | 'plan'>) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const showMovingNotice = useWarnIfPhotosBeingMoved(camera)
  if (!hasPermission(camera, 'changeSubscription')) return null
  const open = async (action: CameraPlanActions, event: string) => {
    if (event === 'Plan_Reactivate') {
      if (await showMovingNotice()) return
      analytics.track(event, camera)
    } else analytics.trackOnPlan(event, camera)
    void openPlanChangePage(router, { camera, action })
  }
  const button = (action: CameraPlanActions, label: string, event: string) => (
    <Button look="filled" onClick={() => void open(action, event)}>
      {label}
    </Button>
  )
  if (!plan) {
    if (!isInService(camera)) return <Activate camera={camera} isMoving={hasPhotosBeingMovedAway} />
    const { activeDeviceReplacement: replacement } = camera
    // If this device replaces another one that still has a plan, offer to move that plan. Then the user needn't pay
    // for a second plan.
    return replacement && isPlanTransferPending(replacement) ? (
      <Button look="filled" onClick={() => void openPlanTransferPage(router, camera)}>
        {texts.movePlan}
      </Button>
    ) : (
      button('profileCameraSubscription', texts.choosePlan, 'Subscribe')
    )
  }
  const usedUp = getExhaustedPlanLimit(plan, camera.model)
  switch (getPlanRenewalStatus(plan).kind) {
    case 'runs':
      return button('update', usedUp ? texts.getMore[usedUp] : texts.changePlan, 'Change Plan')
    case 'changes':
      return <KeepPlan camera={camera} plan={plan} />
    case 'pauses': {
      return getPlanRenewalAction(plan.basicPlan?.name) === 'renew'
        ? button('renew', texts.cancelPause, 'Plan_Reactivate')
        : button('upgradeFromElsewhere', texts.changePlan, 'Plan_Reactivate')
    }
    case 'paused':
      // If the SIM card was deactivated during the pause, the user has to activate it before resuming the plan.
      return getWayToResumeSetup(camera) ? (
        <Activate camera={camera} isMoving={hasPhotosBeingMoved} />
      ) : (
        button('reactivateSuspended', texts.startAgain, 'Plan_Reactivate')
      )
    case 'unpaid':
      return (
        <>
          <PayUnpaidPlanButtons camera={camera} plan={plan} />
          <Button onClick={() => void router.push(unpaidPlanRoute, { camera })}>{texts.changePlan}</Button>
        </>
      )
  }
}

interface PayUnpaidPlanButtonsProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
  readonly showsCard?: boolean | undefined
}

/**
 * Buttons to pay an unpaid plan, with its current payment card or another one. The server can only charge all unpaid
 * bills together.
 */
export function PayUnpaidPlanButtons({ camera, plan, showsCard }: PayUnpaidPlanButtonsProps) {
  const changeCard = useChangePaymentCard(camera, plan)
  const { records } = useDependency(LocalCamerasUseCase).cameras
  const hasOtherBills = useObservableValue(records, all =>
    all?.some(
      ({ id, isForeign, subscription }) =>
        id !== camera.id && !isForeign && subscription?.subscriptionStatus === 'activeNotPaid',
    ),
  )
  const canPay = useUnpaidBills().data !== undefined
  const card = plan.cameraPlan?.cardInfo
  return (
    <>
      {hasOtherBills && canPay && <p className={text.bodyMedium}>{texts.paysOtherBills}</p>}
      <PayDebtButtons card={card} showsCard={showsCard} onOtherCard={amount => void changeCard(card, amount)} />
    </>
  )
}

interface HeadProps {
  readonly title: string
  readonly price?: string | undefined
  readonly about: string
  readonly isProblem?: boolean
  readonly children: React.ReactNode
}

function Head({ title, price, about, isProblem = false, children }: HeadProps) {
  return (
    <section className={styles.head} data-testid="plan_head">
      <div className={styles.name}>
        <h2 className={text.headlineSmall}>{title}</h2>
        {price && <span className={text.titleMedium}>{price}</span>}
      </div>
      <p className={text.bodyLarge} data-problem={isProblem}>
        {about}
      </p>
      {children}
    </section>
  )
}

export function getUnpaidPlanText(camera: AppCameraModel, { cameraPlan }: CameraPlanModel): string {
  const { unpaid, unpaidHint } = texts.course
  if (!cameraPlan?.cardInfo || !hasPermission(camera, 'changeSubscription')) return unpaid
  return `${unpaid} ${unpaidHint[deviceTypeOf(camera.model)]}`
}

function describeOutlook(
  camera: AppCameraModel,
  plan: CameraPlanModel,
  upcoming: BasicCameraPlanModel | undefined,
): string {
  const { kind, day, resumesOn } = getPlanRenewalStatus(plan)
  const date = day && formatBillingDate(day)
  const when = texts.onDateOrSoon(date)
  const resume = resumesOn && formatBillingDate(resumesOn)
  const next = getUpcomingPlanName(plan, upcoming)
  const afterPause = next ? ` ${texts.course.changesAfterPause(next)}` : ''
  const liveViewDay = getDateOfSeparateLiveViewCharge(plan)
  const isInBundle = getSharedBundlePrice(plan) !== undefined
  const liveView = liveViewDay ? ` ${texts.course.liveViewCharge(formatBillingDate(liveViewDay))}` : ''
  switch (kind) {
    case 'unpaid':
      return getUnpaidPlanText(camera, plan)
    case 'paused':
      if (isInBundle) return texts.course.pausedInBundle(resume) + afterPause
      return (resume ? texts.course.pausedUntil(resume) : texts.course.paused) + afterPause
    case 'changes':
      return texts.course.changes(next ?? texts.anotherPlan, when) + liveView
    case 'pauses':
      return texts.course.pauses(when, resume, isInBundle) + afterPause + liveView
    case 'runs': {
      const usedUp = getExhaustedPlanLimit(plan, camera.model)
      if (!usedUp) {
        if (next) return texts.course.changes(next, when) + liveView
        if (liveViewDay) return texts.course.runsWithLiveView(formatBillingDate(liveViewDay), when)
        return date ? texts.course.runs(date) : texts.course.runsWithoutDate
      }
      // Show the date on which the plan's limits are reset. With a monthly plan, this is the date of the next charge.
      // The limits of an annual plan are reset each month, too.
      const reset = plan.cameraPlan?.duration === 1 ? day : getPlanLimitResetDate(plan)
      return texts.course.usedUp(usedUp, texts.onDateOrSoon(reset && formatBillingDate(reset)))
    }
  }
}

/** Button that cancels a planned change to a smaller plan. */
function KeepPlan({ camera, plan }: { readonly camera: AppCameraModel; readonly plan: CameraPlanModel }) {
  const plans = useDependency(DevicePlansStore)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(PlanAnalytics)
  const [isWorking, setIsWorking] = useState(false)
  const { id } = camera
  const keep = async () => {
    analytics.trackOnPlan('Change Plan_Downgrade_Cancel', camera)
    feedback.clearMessage()
    setIsWorking(true)
    try {
      // The page may still show the change although the plan was paused since. The request would cancel the pause.
      const current = await plans.fetchCurrent(id)
      if (!current || getPlanRenewalStatus(current).kind !== 'changes') return setIsWorking(false)
      await plans.change(id, cancelDowngrading(id))
      feedback.showMessage(texts.renewed(camera.name), { type: 'successful' })
      await plans.request(id).load()
    } catch (error) {
      feedback.showFailure(error, texts.planNotChanged)
    }
    setIsWorking(false)
  }
  return (
    <Button look="filled" isWorking={isWorking} onClick={() => void keep()}>
      {texts.keepNamed(plan.basicPlan?.displayName ?? '')}
    </Button>
  )
}

/** Whether the device can use a plan. If the state of its SIM card is unknown, the card has to be activated first. */
const isInService = (camera: AppCameraModel): boolean => isDeviceActivated(camera) && camera.simState !== 'unknown'

function activationStateOf({
  simState,
  activationState,
  wasSubscribed,
}: AppCameraModel): keyof typeof texts.activation {
  if (activationState === 'timeoutOnboarding') return 'waiting'
  switch (simState) {
    case 'deactivation':
      return 'ending'
    case 'deactivated':
    case 'unknown':
      return wasSubscribed ? 'again' : 'off'
    case 'activationFailed':
      return 'failed'
    default:
      return simState === 'activated' && activationState === 'onboarding' ? 'begun' : 'waiting'
  }
}

interface ActivateProps {
  readonly camera: AppCameraModel
  /** Checks whether the activation has to wait for photos that are being moved. If so, the button only shows a notice. */
  readonly isMoving: typeof hasPhotosBeingMoved
}

/** Button that activates the device's SIM card. The device can't use a plan before that. */
function Activate({ camera, isMoving }: ActivateProps) {
  const router = useRouter()
  const showMovingNotice = useWarnIfPhotosBeingMoved(camera, isMoving)
  const analytics = useDependency(PlanAnalytics)
  const hasNewOnboarding = useFeatureFlag('newOnboardingFlow')
  const mode = getWayToResumeSetup(camera)
  if (!mode) return null
  const activate = async () => {
    if (await showMovingNotice()) return
    analytics.track('Reactivate', camera, hasNewOnboarding ? { 'Onboarding Type': 'New Device' } : {})
    resumeDeviceActivation(router, camera, mode)
  }
  return (
    <Button look="filled" onClick={() => void activate()}>
      {texts.activation[activationStateOf(camera)].action}
    </Button>
  )
}
