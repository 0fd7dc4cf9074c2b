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
import type { BasicCameraPlanModel } from '../../../models/plans/basic_plan_model'
import text from '../../../theme/text.module.css'
import { formatBillingDay } from '../../../utils/billing_days'
import { Button } from '../../../widgets/touch/button'
import { type CameraPlanActions, cameraPlanActionsRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import { planPriceText } from './plan_words'

interface PlanHeadProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel | undefined
  readonly upcoming: BasicCameraPlanModel | undefined
}

const isUsedUp = (plan: CameraPlanModel): boolean =>
  (['image', 'video'] as const).some(counter => transmissionFor(plan, counter)?.leftLimit === 0)

/** The plan in a sentence, and the one button that fits its state. */
export function PlanHead({ camera, plan, upcoming }: PlanHeadProps) {
  const router = useRouter()
  const canChange = hasPermission(camera, 'changeSubscription')
  const act = (action: CameraPlanActions) => () => void router.push(cameraPlanActionsRoute, { camera, action })
  const canHavePlan = isAtWork(camera)
  if (!plan) {
    return (
      <Head title={texts.noPlanTitle} about={canHavePlan ? texts.noPlanAbout : texts.notActivated}>
        {canChange && canHavePlan && (
          <Button look="filled" onClick={act('profileCameraSubscription')}>
            {texts.choosePlan}
          </Button>
        )}
      </Head>
    )
  }
  const price = periodPrice(plan, camera.modelName ?? '')
  const { kind } = courseOf(plan)
  return (
    <Head
      title={plan.basicPlan?.displayName ?? texts.planLoading}
      price={price === undefined ? undefined : planPriceText(plan, price)}
      about={sentenceOf(plan, upcoming)}
      isProblem={kind === 'unpaid' || isUsedUp(plan)}
    >
      {canChange && kind === 'runs' && (
        <Button look="filled" onClick={act(isUsedUp(plan) ? 'upgrade' : 'update')}>
          {isUsedUp(plan) ? texts.morePhotos : texts.changePlan}
        </Button>
      )}
      {canChange && kind === 'changes' && <KeepPlan camera={camera} plan={plan} />}
      {canChange && (kind === 'ends' || kind === 'pauses') && (
        <Button look="filled" onClick={act('renew')}>
          {texts.keepPlan}
        </Button>
      )}
      {canChange && kind === 'paused' && (
        <Button look="filled" onClick={act('reactivateSuspended')}>
          {texts.startAgain}
        </Button>
      )}
    </Head>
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

function sentenceOf(plan: CameraPlanModel, upcoming: BasicCameraPlanModel | undefined): string {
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
      return isUsedUp(plan) ? texts.course.usedUp(date) : texts.course.runs(date)
  }
}

/** Takes back the change to a smaller plan. */
function KeepPlan({ camera: { id }, plan }: { readonly camera: AppCameraModel; readonly plan: CameraPlanModel }) {
  const cloud = useInstance(CloudProvider)
  const plans = useInstance(DevicePlans)
  const feedback = useInstance(Feedback)
  const [isWorking, setIsWorking] = useState(false)
  const keep = async () => {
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
