import { Gift, Pencil } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  getBillingPeriodPrice,
  getDateOfSeparateLiveViewCharge,
  getDevicePlanStatus,
  getPlanRenewalStatus,
  type PlanOutlook,
} from '../../../domain/plans/plan_price_and_status'
import { getPlanPriceText } from '../../../domain/plans/price_texts'
import { useRouter } from '../../../kernel/page_context'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { Button, IconButton } from '../../../widgets/touch/button'
import { planChangeRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import type { DevicePlanProps } from './device_plan_props'
import { ImeiAndSimNumbersSection } from './imei_and_sim_numbers_section'
import { LiveViewMinutesSection } from './live_view_minutes_section'
import { PlanBenefits } from './plan_benefits'
import { PlanPaymentCardRow } from './plan_payment_card_row'
import { getUnpaidPlanText, PlanPrimaryActionButton, PlanSummarySection } from './plan_summary_section'
import { PlanUsageSection } from './plan_usage'
import { getUpcomingPlanName } from './upcoming_plan'
import { type PlanActions, usePlanActions } from './use_plan_actions'

/** The device's plan in the newer design: cards for the upcoming plan, the device, its usage and the current plan. */
export function DevicePlanInNewDesign(props: DevicePlanProps) {
  const { camera, plan, upcoming } = props
  const router = useRouter()
  const actions = usePlanActions(camera, plan)
  const canChange = hasPermission(camera, 'changeSubscription')
  const outlook = plan && getPlanRenewalStatus(plan)
  const next = plan && getUpcomingPlanName(plan, upcoming)
  return (
    <>
      {plan && outlook && (outlook.kind === 'changes' || next) && (
        <Card title={texts.upcomingPlan}>
          <p className={text.titleMedium}>{next ?? texts.anotherPlan}</p>
          <NextPlanStart outlook={outlook} />
          <PlanBenefits plan={plan} of="upcomingDowngrade" />
          {outlook.kind === 'changes' && <PlanPrimaryActionButton camera={camera} plan={plan} />}
        </Card>
      )}
      <Card title={texts.deviceInfo} badge={texts.planStatus[getDevicePlanStatus(camera, plan)]}>
        <ImeiAndSimNumbersSection camera={camera} />
      </Card>
      {plan && <PlanUsageSection camera={camera} plan={plan} />}
      {plan && <LiveViewMinutesSection camera={camera} plan={plan} />}
      {plan && outlook ? (
        <Card title={texts.plan} testId="plan_head">
          <PlanLine {...props} plan={plan} />
          {outlook.kind === 'unpaid' && (
            <p className={text.bodyLarge} data-problem="true">
              {getUnpaidPlanText(camera, plan)}
            </p>
          )}
          <PlanBenefits plan={plan} of="current" />
          <Dates plan={plan} actions={actions} canChange={canChange} />
          <PlanPaymentCardRow camera={camera} plan={plan} />
          {canChange && (
            <div className={styles.actions}>
              {outlook.kind !== 'changes' && <PlanPrimaryActionButton camera={camera} plan={plan} />}
              {actions.isPaused && (
                <Button
                  look="outlined"
                  onClick={() => void router.push(planChangeRoute, { camera, action: 'changeSuspendedPlan' })}
                >
                  {texts.changeSuspendedPlan}
                </Button>
              )}
              {actions.isRunning && (
                <Button icon={Gift} onClick={actions.redeem} data-testid="apply_promocode">
                  {texts.redeemCode}
                </Button>
              )}
              {actions.isRunning && !actions.isOnTrial && (
                <Button onClick={() => void actions.pause()}>{texts.pausePlan}</Button>
              )}
            </div>
          )}
        </Card>
      ) : (
        <PlanSummarySection {...props} />
      )}
      {canChange && (
        <Button
          tone="danger"
          className={styles.remove}
          onClick={() => void actions.remove()}
          data-testid="removeCamera"
        >
          {texts.removeDevice}
        </Button>
      )}
    </>
  )
}

/** The date on which the next plan starts. If the current plan is paused first, the next one starts after the pause. */
function NextPlanStart({ outlook: { kind, day, resumesOn } }: { readonly outlook: PlanOutlook }) {
  const startsAfterPause = kind === 'pauses' || kind === 'paused'
  const start = startsAfterPause ? resumesOn : day
  if (!start && !startsAfterPause) return null
  return <p className={text.bodyMedium}>{start ? texts.startsOn(formatBillingDate(start)) : texts.startsAfterPause}</p>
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
  const price = getBillingPeriodPrice(plan, camera.modelName ?? '')
  const days = plan.cameraPlan?.daysRemaining
  const isPaused = getPlanRenewalStatus(plan).kind === 'paused'
  return (
    <div className={styles.name}>
      <span className={text.headlineSmall}>{plan.basicPlan?.displayName ?? texts.planLoading}</span>
      {price !== undefined && <span className={text.titleMedium}>{getPlanPriceText(plan, price)}</span>}
      {days !== undefined && !isPaused && (
        <span className={`${styles.days} ${text.bodyMedium}`}>{texts.daysLeft(days)}</span>
      )}
    </div>
  )
}

interface DatesProps {
  readonly plan: CameraPlanModel
  readonly actions: PlanActions
  readonly canChange: boolean
}

/** Dates of the next charges and of a pause, with a button to change the pause. */
function Dates({ plan, actions, canChange }: DatesProps) {
  const { kind, day, resumesOn } = getPlanRenewalStatus(plan)
  const hasPause = resumesOn !== undefined || kind === 'pauses' || kind === 'paused'
  const liveViewDay = getDateOfSeparateLiveViewCharge(plan)
  const chargeLabel = liveViewDay ? texts.nextChargeFor.plan : texts.nextChargeLabel
  return (
    <dl className={styles.dates}>
      {liveViewDay && (
        <div>
          <dt>{texts.nextChargeFor.liveView}</dt>
          <dd>{formatBillingDate(liveViewDay)}</dd>
        </div>
      )}
      {day && (
        <div>
          <dt>{kind === 'pauses' ? texts.pausesFrom : chargeLabel}</dt>
          <dd>{formatBillingDate(day)}</dd>
        </div>
      )}
      {hasPause && (
        <div>
          <dt>{texts.goesOn}</dt>
          <dd>
            {resumesOn ? formatBillingDate(resumesOn) : texts.whenYouWant}
            {canChange && actions.canPause && !actions.isRunning && (
              <IconButton icon={Pencil} aria-label={texts.changePause} onClick={() => void actions.pause()} />
            )}
          </dd>
        </div>
      )}
    </dl>
  )
}
