import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { getBillingDateFromEpochMs } from '../../../utils/billing_dates'
import { getCurrentPhoneDate } from '../../../utils/calendar_periods'

/** How long a plan can be paused, in months. 0 means until the user resumes it. */
export const pauseLengthsInMonths = [6, 3, 1, 0] as const
export type SuspensionOption = (typeof pauseLengthsInMonths)[number]

/**
 * A pause of a plan. `new`: no pause is planned yet, but one could start on `from`. `planned`: the plan will pause on
 * `from`. `running`: the plan is paused.
 */
export interface PlanPause {
  readonly kind: 'new' | 'planned' | 'running'
  readonly from: Temporal.PlainDate
  readonly until: Temporal.PlainDate | undefined
}

export function getPauseStatusAndDates({ cameraPlan }: CameraPlanModel): PlanPause | undefined {
  const isRunning = cameraPlan?.status === 'reactivation'
  // If the plan is already paused, a new length of the pause is counted from the next billing date.
  const from = isRunning
    ? (getBillingDateFromEpochMs(cameraPlan.nextBillingDate) ?? getCurrentPhoneDate())
    : getBillingDateFromEpochMs(cameraPlan?.expirationDate)
  if (!from) return undefined
  if (isRunning) return { kind: 'running', from, until: getBillingDateFromEpochMs(cameraPlan.subscriptionUnixDatetime) }
  const isPlanned = cameraPlan?.status === 'expiringActive' || cameraPlan?.status === 'suspendingActive'
  return {
    kind: isPlanned ? 'planned' : 'new',
    from,
    until: isPlanned ? getBillingDateFromEpochMs(cameraPlan?.resumeOnDate) : undefined,
  }
}

/**
 * Returns the date on which the plan resumes. Counts calendar months: one month after January 31 is the last day of
 * February.
 */
export const getPlanResumeDate = ({ from }: PlanPause, months: SuspensionOption): Temporal.PlainDate | undefined =>
  months === 0 ? undefined : from.add({ months })

/**
 * Returns how many months the user has selected for a planned pause. The server may calculate the end date slightly
 * differently than the app, so the end date may be up to two days off.
 */
export function getPlanPauseLengthInMonths(pause: PlanPause): SuspensionOption | undefined {
  if (pause.kind !== 'planned') return undefined
  const { until } = pause
  if (!until) return 0
  const distances = ([1, 3, 6] as const).map(months => ({
    months,
    days: Math.abs(pause.from.add({ months }).until(until).days),
  }))
  const matching = distances.filter(({ days }) => days <= 2)
  return matching.toSorted((one, other) => one.days - other.days)[0]?.months
}
