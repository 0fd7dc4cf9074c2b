import { Gift, PauseCircle, Repeat, Trash2 } from 'lucide-react'
import { getPlanRenewalStatus } from '../../../domain/plans/plan_price_and_status'
import { useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { formatBillingDate } from '../../../utils/billing_dates'
import { LinkRow } from '../../../widgets/setting_rows/link_row'
import { planChangeRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import type { DevicePlanProps } from './device_plan_props'
import { ImeiAndSimNumbersSection } from './imei_and_sim_numbers_section'
import { LiveViewMinutesSection } from './live_view_minutes_section'
import { PlanPaymentCardRow } from './plan_payment_card_row'
import { PlanSummarySection } from './plan_summary_section'
import { PlanUsageSection } from './plan_usage'
import { usePlanActions } from './use_plan_actions'

/** The device's plan in the older design: summary, usage, actions. */
export function DevicePlanInOldDesign(props: DevicePlanProps) {
  const { camera, plan } = props
  return (
    <>
      <PlanSummarySection {...props} />
      {plan && (
        <>
          <PlanUsageSection camera={camera} plan={plan} />
          <LiveViewMinutesSection camera={camera} plan={plan} />
          <PlanPaymentCardRow camera={camera} plan={plan} />
        </>
      )}
      {hasPermission(camera, 'changeSubscription') && <PlanActionRows {...props} />}
      <ImeiAndSimNumbersSection camera={camera} />
    </>
  )
}

/**
 * Rows with further actions for the plan. "Pause" comes before "Remove", so that users don't remove a camera just to
 * save money in winter.
 */
function PlanActionRows({ camera, plan }: DevicePlanProps) {
  const router = useRouter()
  const actions = usePlanActions(camera, plan)
  const resumesOn = plan && getPlanRenewalStatus(plan).resumesOn
  const pauseEnd = resumesOn ? texts.pauseUntil(formatBillingDate(resumesOn)) : texts.pauseUntilWanted
  return (
    <>
      {actions.isRunning && (
        <LinkRow icon={Gift} name={texts.redeemCode} onOpen={actions.redeem} testId="plan_redeem" />
      )}
      {actions.isPaused && (
        <LinkRow
          icon={Repeat}
          name={texts.changeSuspendedPlan}
          onOpen={() => void router.push(planChangeRoute, { camera, action: 'changeSuspendedPlan' })}
          testId="plan_change_suspended"
        />
      )}
      {actions.canPause && (
        <LinkRow
          icon={PauseCircle}
          name={actions.isRunning ? texts.pausePlan : texts.changePause}
          hint={actions.isRunning ? texts.pausePlanHint[deviceTypeOf(camera.model)] : pauseEnd}
          onOpen={() => void actions.pause()}
          testId="plan_pause"
        />
      )}
      <LinkRow icon={Trash2} name={texts.removeDevice} onOpen={() => void actions.remove()} testId="removeCamera" />
    </>
  )
}
