import { useState } from 'react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { cancelDowngrading } from '../../../cloud/operations/plan_changes'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { courseOf, periodPrice } from '../../../domain/plans/plan_summary'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import { isAtWork } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type CameraPlanModel, transmissionFor } from '../../../models/camera/camera_plan_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_plan_model'
import text from '../../../theme/text.module.css'
import { formatBillingDay } from '../../../utils/billing_days'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { keepingAction } from '../keeping_action'
import { type CameraPlanActions, cameraPlanActionsRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import type { DevicePlanProps } from './device_plan_props'
import { PlanBenefits } from './plan_benefits'
import { planPriceText } from './plan_words'

type PlanHeadProps = Pick<DevicePlanProps, 'camera' | 'plan' | 'upcoming'>

/** Feeders and weather stations send no photos, and have none left from the start. */
const isUsedUp = (plan: CameraPlanModel, { model }: AppCameraModel): boolean =>
  deviceTypeOf(model) === 'camera' &&
  (['image', 'video'] as const).some(counter => transmissionFor(plan, counter)?.leftLimit === 0)

/** The plan in a sentence, and the one button that fits its state. */
export function PlanHead({ camera, plan, upcoming }: PlanHeadProps) {
  if (!plan) {
    return (
      <Head title={texts.noPlanTitle} about={isAtWork(camera) ? texts.noPlanAbout : texts.notActivated}>
        <PlanAction camera={camera} plan={undefined} />
      </Head>
    )
  }
  const price = periodPrice(plan, camera.modelName ?? '')
  return (
    <Head
      title={plan.basicPlan?.displayName ?? texts.planLoading}
      price={price === undefined ? undefined : planPriceText(plan, price)}
      about={sentenceOf(plan, upcoming, isUsedUp(plan, camera))}
      isProblem={courseOf(plan).kind === 'unpaid' || isUsedUp(plan, camera)}
    >
      <PlanBenefits plan={plan} of={courseOf(plan).kind === 'changes' ? 'upcomingDowngrade' : 'current'} />
      <PlanAction camera={camera} plan={plan} />
    </Head>
  )
}

/** What the user most likely wants of the plan as it stands. */
export function PlanAction({ camera, plan }: Pick<DevicePlanProps, 'camera' | 'plan'>) {
  const router = useRouter()
  const analytics = useInstance(PlanAnalytics)
  if (!hasPermission(camera, 'changeSubscription')) return null
  const button = (action: CameraPlanActions, label: string, event: string) => (
    <Button
      look="filled"
      onClick={() => {
        analytics.trackOnPlan(event, camera)
        void router.push(cameraPlanActionsRoute, { camera, action })
      }}
    >
      {label}
    </Button>
  )
  if (!plan) return isAtWork(camera) ? button('profileCameraSubscription', texts.choosePlan, 'Subscribe') : null
  switch (courseOf(plan).kind) {
    case 'runs':
      return isUsedUp(plan, camera)
        ? button('upgrade', texts.morePhotos, 'Change Plan')
        : button('update', texts.changePlan, 'Change Plan')
    case 'changes':
      return <KeepPlan camera={camera} plan={plan} />
    case 'ends':
    case 'pauses':
      return button(keepingAction(plan.basicPlan?.name), texts.keepPlan, 'Plan_Reactivate')
    case 'paused':
      return button('reactivateSuspended', texts.startAgain, 'Plan_Reactivate')
    case 'unpaid':
      return null
  }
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

function sentenceOf(
  plan: CameraPlanModel,
  upcoming: BasicCameraPlanModel | undefined,
  hasNothingLeft: boolean,
): string {
  const { kind, day, resumesOn } = courseOf(plan)
  const date = day ? formatBillingDay(day) : texts.soon
  const resume = resumesOn && formatBillingDay(resumesOn)
  switch (kind) {
    case 'unpaid':
      return texts.course.unpaid
    case 'paused':
      return resume ? texts.course.pausedUntil(resume) : texts.course.paused
    case 'changes':
      return texts.course.changes(upcoming?.displayName ?? texts.anotherPlan, date)
    case 'pauses':
      return texts.course.pauses(date, resume ?? texts.soon)
    case 'ends':
      return texts.course.ends(date)
    case 'runs':
      return hasNothingLeft ? texts.course.usedUp(date) : texts.course.runs(date)
  }
}

/** Takes back the change to a smaller plan. */
function KeepPlan({ camera, plan }: { readonly camera: AppCameraModel; readonly plan: CameraPlanModel }) {
  const cloud = useInstance(CloudProvider)
  const plans = useInstance(DevicePlans)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(PlanAnalytics)
  const [isWorking, setIsWorking] = useState(false)
  const { id } = camera
  const keep = async () => {
    analytics.trackOnPlan('Change Plan_Downgrade_Cancel', camera)
    setIsWorking(true)
    try {
      await cloud.send(cancelDowngrading(id))
      await plans.load(id, 'after')
    } catch (error) {
      feedback.showFailure(error, commonTexts.somethingWentWrongError)
    }
    setIsWorking(false)
  }
  return (
    <Button look="filled" isWorking={isWorking} onClick={() => void keep()}>
      {texts.keepNamed(plan.basicPlan?.displayName ?? '')}
    </Button>
  )
}
