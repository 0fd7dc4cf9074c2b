import { Gift, Pencil } from 'lucide-react'
import type { ReactNode } from 'react'
import { courseOf, periodPrice, planStatus } from '../../../domain/plans/plan_summary'
import { planPriceText } from '../../../domain/plans/price_texts'
import { useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import text from '../../../theme/text.module.css'
import { formatBillingDay } from '../../../utils/billing_days'
import { Button, IconButton } from '../../../widgets/touch/button'
import { cameraPlanActionsRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { DeviceFacts } from './device_facts'
import styles from './device_plan.module.css'
import type { DevicePlanProps } from './device_plan_props'
import { LiveViewPlan } from './live_view_plan'
import { PlanBenefits } from './plan_benefits'
import { PlanCardRow } from './plan_card_row'
import { PlanAction, PlanHead, unpaidWords } from './plan_head'
import { PlanUsage } from './plan_usage'
import { upcomingName } from './upcoming_plan'
import { type PlanWays, usePlanWays } from './use_plan_ways'

/** Everything about a device's plan in cards: what changes, which device it is, what it has sent, and the plan itself. */
export function PlanCards(props: DevicePlanProps) {
  const { camera, plan, upcoming } = props
  const router = useRouter()
  const ways = usePlanWays(camera, plan)
  const canChange = hasPermission(camera, 'changeSubscription')
  const course = plan && courseOf(plan)
  const next = plan && upcomingName(plan, upcoming)
  return (
    <>
      {plan && course && (course.kind === 'changes' || (course.kind === 'runs' && next)) && (
        <Card title={texts.upcomingPlan}>
          <p className={text.titleMedium}>{next ?? texts.anotherPlan}</p>
          {course.day && <p className={text.bodyMedium}>{texts.startsOn(formatBillingDay(course.day))}</p>}
          <PlanBenefits plan={plan} of="upcomingDowngrade" />
          {course.kind === 'changes' && <PlanAction camera={camera} plan={plan} />}
        </Card>
      )}
      <Card title={texts.deviceInfo} badge={texts.planStatus[planStatus(camera, plan)]}>
        <DeviceFacts camera={camera} />
      </Card>
      {plan && <PlanUsage camera={camera} plan={plan} />}
      {plan && <LiveViewPlan camera={camera} plan={plan} />}
      {plan && course ? (
        <Card title={texts.plan} testId="plan_head">
          <PlanLine {...props} plan={plan} />
          {course.kind === 'unpaid' && (
            <p className={text.bodyLarge} data-problem="true">
              {unpaidWords(camera, plan)}
            </p>
          )}
          <PlanBenefits plan={plan} of="current" />
          <Dates plan={plan} ways={ways} canChange={canChange} />
          <PlanCardRow camera={camera} plan={plan} />
          {canChange && (
            <div className={styles.actions}>
              {course.kind !== 'changes' && <PlanAction camera={camera} plan={plan} />}
              {ways.isPaused && (
                <Button
                  look="outlined"
                  onClick={() => void router.push(cameraPlanActionsRoute, { camera, action: 'changeSuspendedPlan' })}
                >
                  {texts.changeSuspendedPlan}
                </Button>
              )}
              {ways.isRunning && (
                <Button icon={Gift} onClick={ways.redeem} data-testid="apply_promocode">
                  {texts.redeemCode}
                </Button>
              )}
              {ways.isRunning && !ways.isOnTrial && (
                <Button onClick={() => void ways.pause()}>{texts.pausePlan}</Button>
              )}
            </div>
          )}
        </Card>
      ) : (
        <PlanHead {...props} />
      )}
      {canChange && (
        <Button tone="danger" className={styles.remove} onClick={() => void ways.remove()} data-testid="removeCamera">
          {texts.removeDevice}
        </Button>
      )}
    </>
  )
}

interface CardProps {
  readonly title: string
  readonly badge?: string
  readonly testId?: string
  readonly children: ReactNode
}

function Card({ title, badge, testId, children }: CardProps) {
  return (
    <section className={styles.head} data-testid={testId}>
      <div className={styles.name}>
        <h2 className={text.titleSmall}>{title}</h2>
        {badge && <span className={`${styles.badge} ${text.labelMedium}`}>{badge}</span>}
      </div>
      {children}
    </section>
  )
}

function PlanLine({ camera, plan }: DevicePlanProps & { readonly plan: CameraPlanModel }) {
  const price = periodPrice(plan, camera.modelName ?? '')
  const days = plan.cameraPlan?.daysRemaining
  const isPaused = courseOf(plan).kind === 'paused'
  return (
    <div className={styles.name}>
      <span className={text.headlineSmall}>{plan.basicPlan?.displayName ?? texts.planLoading}</span>
      {price !== undefined && <span className={text.titleMedium}>{planPriceText(plan, price)}</span>}
      {days !== undefined && !isPaused && (
        <span className={`${styles.days} ${text.bodyMedium}`}>{texts.daysLeft(days)}</span>
      )}
    </div>
  )
}

interface DatesProps {
  readonly plan: CameraPlanModel
  readonly ways: PlanWays
  readonly canChange: boolean
}

/** When the plan is charged, pauses or starts again. A pause can be changed beside its end, also when it has none. */
function Dates({ plan, ways, canChange }: DatesProps) {
  const { kind, day, resumesOn } = courseOf(plan)
  const hasPause = resumesOn !== undefined || kind === 'pauses' || kind === 'paused'
  return (
    <dl className={styles.dates}>
      {day && (
        <div>
          <dt>{kind === 'pauses' ? texts.pausesFrom : texts.nextChargeLabel}</dt>
          <dd>{formatBillingDay(day)}</dd>
        </div>
      )}
      {hasPause && (
        <div>
          <dt>{texts.goesOn}</dt>
          <dd>
            {resumesOn ? formatBillingDay(resumesOn) : texts.whenYouWant}
            {canChange && ways.canPause && !ways.isRunning && (
              <IconButton icon={Pencil} aria-label={texts.changePause} onClick={() => void ways.pause()} />
            )}
          </dd>
        </div>
      )}
    </dl>
  )
}
