import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { billingDay, today } from '../../../utils/billing_days'

/** In months; 0 is until the user wants the plan again. */
export const suspensionOptions = [6, 3, 1, 0] as const
export type SuspensionOption = (typeof suspensionOptions)[number]

/** `new`: the plan runs. `planned`: it will pause by itself. `running`: it is paused. */
export interface Pause {
  readonly kind: 'new' | 'planned' | 'running'
  /** When it begins, or began. */
  readonly from: Temporal.PlainDate
  readonly until: Temporal.PlainDate | undefined
}

export function pauseOf({ cameraPlan }: CameraPlanModel): Pause | undefined {
  const isRunning = cameraPlan?.status === 'reactivation'
  // A running one is counted anew from the day of the next bill.
  const from = isRunning ? (billingDay(cameraPlan.nextBillingDate) ?? today()) : billingDay(cameraPlan?.expirationDate)
  if (!from) return undefined
  if (isRunning) return { kind: 'running', from, until: billingDay(cameraPlan.subscriptionUnixDatetime) }
  const isPlanned = cameraPlan?.status === 'expiringActive' || cameraPlan?.status === 'suspendingActive'
  return {
    kind: isPlanned ? 'planned' : 'new',
    from,
    until: isPlanned ? billingDay(cameraPlan?.resumeOnDate) : undefined,
  }
}

/** Calendar months: from the last day of a long one it is the last day of a short one. */
export const resumeDay = ({ from }: Pause, months: SuspensionOption): Temporal.PlainDate | undefined =>
  months === 0 ? undefined : from.add({ months })

/** Which option a planned pause was. The cloud's day may be a little beside ours. */
export function presentOption(pause: Pause): SuspensionOption | undefined {
  if (pause.kind !== 'planned') return undefined
  const { until } = pause
  if (!until) return 0
  const distances = ([1, 3, 6] as const).map(months => ({
    months,
    days: Math.abs(pause.from.add({ months }).until(until).days),
  }))
  const near = distances.filter(({ days }) => days <= 2)
  return near.toSorted((one, other) => one.days - other.days)[0]?.months
}
