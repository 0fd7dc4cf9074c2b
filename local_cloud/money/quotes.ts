import type { UserCall } from '../family'
import { dayMs } from '../world/clock'
import type { Device } from '../world/device'
import { isOwnedBy } from '../world/device'
import {
  cents,
  type FeatureName,
  features,
  liveViewSeconds,
  type Market,
  monthPrice,
  offerOf,
  renewalSeconds,
  transitionOf,
  vatOf,
} from '../world/plan_catalog'
import { midnight, monthsLater, type Plan } from '../world/plans'
import { benefitOf, freeLiveView } from './promo_codes'
import { marketFor } from './wallets'

export interface PlanChange {
  readonly device: Device
  readonly basicId: number
  readonly duration: number
  readonly feature?: FeatureName | undefined
  readonly promoCodes?: readonly string[]
}

/** The price of a plan change. Amounts are without VAT, except for `dueWithVat`. */
export interface Quote {
  readonly plan: number
  readonly feature: number
  /** Credit for the unused days of the current plan. */
  readonly credit: number
  readonly promo: number
  readonly dueWithVat: number
  /**
   * `changes`: the new plan starts at once. `later`: it starts after the paid period. `stays`: the device keeps its
   * plan, and only a feature may be added.
   */
  readonly kind: 'changes' | 'later' | 'stays'
  readonly regular: number
  readonly nextAt: number
}

const isPaused = (plan: Plan | undefined) => plan?.status === 'Reactivation'

/**
 * Returns the device's number among its owner's devices on a plan, starting at 1. The price depends on this number. If
 * the device isn't on the plan yet, or the plan is paused, returns the number that it would get.
 */
export function positionOnPlan(call: UserCall, basicId: number, device?: Device): number {
  if (device?.plan?.basicId === basicId && !isPaused(device.plan)) return device.plan.place
  const owner = device?.owner ?? call.user
  const others = call.cloud.world.devices.filter(
    each => each !== device && isOwnedBy(each, owner) && each.plan?.basicId === basicId && !isPaused(each.plan),
  )
  return others.length + 1
}

export function quote(call: UserCall, { device, basicId, duration, feature, promoCodes = [] }: PlanChange): Quote {
  const market = marketFor(call, call.user)
  const { plan } = device
  const offer = offerOf(basicId)
  const regular = cents(monthPrice(offer, duration, positionOnPlan(call, basicId, device), market) * duration)
  const featurePrice = feature ? features[feature].price + market.markUp : 0
  const today = midnight(Date.now())
  const isSame = plan?.basicId === basicId && plan.duration === duration && !isPaused(plan)
  const isLater =
    plan &&
    !isSame &&
    !isPaused(plan) &&
    transitionOf(offerOf(plan.basicId), plan.duration, offer, duration) === 'Downgrade'
  const kind = isSame ? 'stays' : isLater ? 'later' : 'changes'
  const promo = kind === 'stays' ? 0 : cents(Math.min(regular, benefitOf(promoCodes, regular)))
  const isNow = kind === 'changes'
  const due = isNow ? regular : 0
  // Promo codes are deducted first. The credit covers at most the remaining amount.
  const credit = isNow && plan && !isPaused(plan) ? cents(Math.min(due - promo, creditFor(call, plan))) : 0
  const lines = [isNow ? periodPriceWithVat(regular, duration, market) : 0, withVat(featurePrice, market)]
  const discounts = [isNow ? withVat(promo, market) : 0, withVat(credit, market)]
  const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)
  return {
    plan: due,
    feature: featurePrice,
    credit,
    promo,
    // Adds up the lines of the receipt after they were rounded, so that the total matches what users see.
    dueWithVat: Math.max(0, cents(sum(lines) - sum(discounts))),
    kind,
    regular,
    nextAt: kind === 'changes' || !plan ? monthsLater(today, duration) : plan.expiresAt,
  }
}

export const withVat = (amount: number, market: Market): number => vatOf(amount, market)?.grossAmount ?? amount

/**
 * Adds VAT to the price of a whole billing period. Rounds the price of each month, so that the total matches the
 * monthly prices that users see.
 */
export const periodPriceWithVat = (price: number, duration: number, market: Market): number =>
  cents(withVat(price / duration, market) * duration)

function creditFor(call: UserCall, plan: Plan): number {
  const market = { ...marketFor(call, call.user), markUp: 0 }
  const paid = monthPrice(offerOf(plan.basicId), plan.duration, plan.place, market) * plan.duration
  const daysLeft = Math.max(0, plan.expiresAt - midnight(Date.now())) / dayMs
  return cents((paid * daysLeft) / (plan.duration * 30.5))
}

/** Changes the plan of a device. Call this after the payment. */
export function applyPlanChange(call: UserCall, planChange: PlanChange, { kind, nextAt }: Quote, cardId: string): void {
  const { device, basicId, duration, feature, promoCodes = [] } = planChange
  const previous = device.plan
  if (kind === 'later' && previous) {
    previous.next = { basicId, duration }
    previous.status = 'DowngradingActive'
    previous.cardId = cardId
    return
  }
  if (kind === 'changes') {
    const { photos } = offerOf(basicId)
    const place = positionOnPlan(call, basicId, device)
    device.traits.delete('no plan')
    device.plan = {
      id: previous?.id ?? 26_000 + device.id,
      basicId,
      status: 'Active',
      duration,
      since: Date.now(),
      expiresAt: nextAt,
      place,
      next: undefined,
      resumesAt: undefined,
      cardId,
      photosUsed: 0,
      photosLeft: photos,
      hdVideosUsed: 0,
      hasLiveView: previous?.hasLiveView ?? false,
      liveSeconds: previous?.liveSeconds ?? 0,
      liveSecondsUsed: previous?.liveSecondsUsed ?? 0,
      additionalVideos: previous?.additionalVideos ?? 0,
      promoCodes: [...promoCodes],
    }
  }
  const { plan } = device
  if (plan && promoCodes.includes(freeLiveView)) giveLiveView(plan)
  if (!plan || !feature) return
  if (feature === 'LiveView') giveLiveView(plan)
  else {
    // More time also continues live view that was canceled: the price overview names its next charge.
    plan.hasLiveView = true
    plan.liveSeconds += renewalSeconds
  }
}

export function giveLiveView(plan: Plan): void {
  plan.hasLiveView = true
  plan.liveSeconds = liveViewSeconds
  plan.liveSecondsUsed = 0
}
