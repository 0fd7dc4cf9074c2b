import { type CameraPlanModel, priceForPeriod } from '../../models/camera/camera_plan_model'
import { type BasicCameraPlanModel, type PlanTransitionModel, pricesFor } from '../../models/plans/basic_plan_model'
import {
  buildPlanCardList,
  buildPlanCardModel,
  comparePlanCards,
  displayPrice,
  durationOf,
  monthsOf,
  type PlanCardModel,
} from '../../models/plans/plan_card'

import { isSameMoney } from '../../utils/money'

// Which plans a device can be put on, and how they compare with the one that it has.

interface PlanOffer {
  readonly catalogue: readonly BasicCameraPlanModel[]
  readonly category: string
  /** The plan to change. Without it the whole catalogue is offered. */
  readonly present?: CameraPlanModel | undefined
  /** Those of all the user's devices: the second one on a plan may cost less. */
  readonly all: readonly CameraPlanModel[]
}

export function plansFor({ catalogue, category, present, all }: PlanOffer): readonly PlanCardModel[] {
  const tierOf = (plan: BasicCameraPlanModel, months: number) => cameraTierFor(plan, months, category, all, present)
  if (!present) return buildPlanCardList(catalogue, category, tierOf).sort(comparePlanCards)
  const { basicPlan, cameraPlan: subscription } = present
  const transitions = basicPlan?.prices.find(price => price.transitions?.length)?.transitions
  const own = { subscriptionId: subscription?.basicSubscriptionId, duration: subscription?.duration }
  const currentPrice = priceForPeriod(present)
  if (!transitions && basicPlan?.prolongationId !== undefined) {
    // A plan that isn't sold any more stands in the place of the one that goes on for it.
    return buildPlanCardList(catalogue, category, tierOf)
      .map(card => {
        const isOwn = card.id === basicPlan.prolongationId && monthsOf[card.duration] === own.duration
        const options = { currentPrice, cameraTier: card.cameraTier }
        return (isOwn && buildPlanCardModel(basicPlan, category, own.duration, options)) || card
      })
      .sort(comparePlanCards)
  }
  if (!transitions || own.subscriptionId === undefined) return []
  const isOwn = (target: Pick<PlanTransitionModel, 'subscriptionId' | 'duration'>) =>
    target.subscriptionId === own.subscriptionId && target.duration === own.duration
  // To keep the plan is always possible, and all that the user compares with.
  const targets = transitions.some(isOwn)
    ? transitions
    : [...transitions, { ...own, subscriptionId: own.subscriptionId }]
  return targets
    .flatMap(target => {
      const plan = catalogue.find(({ id }) => id === target.subscriptionId)
      const cameraTier = plan && target.duration && tierOf(plan, target.duration)
      const options = { cameraTier: cameraTier || undefined, currentPrice: isOwn(target) ? currentPrice : undefined }
      return (plan && buildPlanCardModel(plan, category, target.duration, options)) || []
    })
    .sort(comparePlanCards)
}

/** Plans that count together for tiers, though they are sold under two numbers. */
const samePlans = [
  [1, 11],
  [2, 12],
  [3, 13],
]

/** Which of the user's devices on a plan this one is or would be; undefined where that makes no difference. */
export function cameraTierFor(
  plan: BasicCameraPlanModel,
  months: number,
  category: string,
  all: readonly CameraPlanModel[],
  present?: CameraPlanModel,
): number | undefined {
  if (!pricesFor(plan, months, category)[0]?.tiers?.length) return undefined
  const others = all.filter(({ cameraPlan }) => {
    const id = cameraPlan?.basicSubscriptionId
    const isSame =
      id === plan.id || samePlans.some(pair => id !== undefined && pair.includes(id) && pair.includes(plan.id))
    return isSame && cameraPlan?.duration === months
  })
  const since = present?.basicPlan?.id === plan.id ? present.cameraPlan?.subscriptionUnixDatetime : undefined
  if (since === undefined) return others.length + 1
  return others.filter(({ cameraPlan }) => (cameraPlan?.subscriptionUnixDatetime ?? Date.now()) < since).length + 1
}

/** A plan's price by the number of cameras on it, as a list of ranges. */
export interface PriceTier {
  readonly first: number
  /** Undefined in the last tier: it has no end. */
  readonly last: number | undefined
  /** A month's, without VAT. */
  readonly price: number
  /** Whether this is what the device pays, or would pay. */
  readonly applies: boolean
}

/** Merges neighbouring tiers that cost the same. */
export function priceTiers(card: PlanCardModel): readonly PriceTier[] {
  const place = tierPlace(card)
  const starts = sortedTiers(card).filter(({ price }, at, all) => price !== all[at - 1]?.price)
  return starts.map(({ cameraTier: first, price }, at) => {
    const next = starts[at + 1]?.cameraTier
    const applies = place !== undefined && place >= first && (next === undefined || place < next)
    return { first, last: next && next - 1, price, applies }
  })
}

/** The device's place among the user's cameras on this plan if it costs less than the first one, else undefined. */
export function discountedPlace(card: PlanCardModel): number | undefined {
  const price = monthlyPrice(card)
  const full = sortedTiers(card)[0]?.price ?? price
  return price < full && !isSameMoney(price, full) ? tierPlace(card) : undefined
}

const sortedTiers = ({ entry }: PlanCardModel) =>
  (entry.tiers ?? []).toSorted((one, other) => one.cameraTier - other.cameraTier)

const monthlyPrice = ({ currentPrice, price, duration }: PlanCardModel): number =>
  (currentPrice ?? price) / monthsOf[duration]

/** The price decides: the counted place can be outdated when devices have changed their plans meanwhile. */
function tierPlace(card: PlanCardModel): number | undefined {
  const tiers = sortedTiers(card)
  const price = monthlyPrice(card)
  const { cameraTier: counted = 0 } = card
  if (price <= 0) return undefined
  const expected = tiers.findLast(({ cameraTier }) => cameraTier <= counted)
  if (expected && isSameMoney(expected.price, price)) return counted
  return tiers.find(tier => isSameMoney(tier.price, price))?.cameraTier
}

/** The card of the plan that the device is on. */
export const isPresentPlan = (card: PlanCardModel, plan: CameraPlanModel | undefined): boolean =>
  plan?.cameraPlan?.basicSubscriptionId === card.id && plan.cameraPlan.duration === monthsOf[card.duration]

/** Whether a plan is more than the present one: then it begins at once, and live view may come with it. */
export function isUpgrade(card: PlanCardModel, present: CameraPlanModel | undefined): boolean {
  if (!present) return true
  const months = present.cameraPlan?.duration
  const transition = present.basicPlan?.prices
    .find(({ transitions }) => transitions?.length)
    ?.transitions?.find(
      ({ subscriptionId, duration }) => subscriptionId === card.id && duration === monthsOf[card.duration],
    )
  if (transition) return !isPresentPlan(card, present) && transition.transition === 'update'
  if (durationOf(months) !== card.duration) return card.duration === 'annual'
  return card.price > (present.finalPrice ?? 0) * (months ?? 1)
}

/** A bundle may be closed to further devices. */
export const canBeTaken = ({ plan: { bundleInfo: bundle } }: PlanCardModel): boolean =>
  !bundle || (bundle.numberDevicesInBundle ?? 0) > 0 || bundle.isBundleAvailable !== false

/** The smallest plan that is more than the present one, paid as often. Bundles need further devices. */
export const nextPlan = (
  cards: readonly PlanCardModel[],
  present: CameraPlanModel | undefined,
): PlanCardModel | undefined =>
  cards
    .filter(card => !card.plan.bundleInfo && isUpgrade(card, present))
    .filter(card => !present || monthsOf[card.duration] === present.cameraPlan?.duration)
    .sort((one, other) => one.price - other.price)[0]

/** What to choose at first: what the device has, else what most people take. */
export const firstChoice = (
  cards: readonly PlanCardModel[],
  present: CameraPlanModel | undefined,
): PlanCardModel | undefined =>
  cards.find(card => isPresentPlan(card, present)) ?? cards.find(({ isDefault }) => isDefault) ?? cards[0]

/** What a year saves against twelve months, in percent. */
export function savingPercent(card: PlanCardModel): number {
  const full = card.price + card.annualSavings
  return full > 0 ? Math.round((card.annualSavings / full) * 100) : 0
}

/** A plan with which a camera never stops sending. */
export const isUnlimited = ({ plan }: PlanCardModel): boolean =>
  [plan.basicVideoLimit, plan.basicHDPhotoLimit, plan.basicPhotoOnDemandLimit].every(limit => limit === undefined)

/** What stands above a plan: what its year saves in percent, or that most people take it. */
export function planHighlight(
  card: PlanCardModel,
  present: CameraPlanModel | undefined,
  isCamera: boolean,
): number | 'mostChosen' | undefined {
  const isUnlimitedYear = card.duration === 'annual' && isUnlimited(card)
  if (!isCamera) return isUnlimitedYear ? 'mostChosen' : undefined
  const isOwnByMonth = present?.basicPlan?.id === card.id && present.cameraPlan?.duration === 1
  const full = isOwnByMonth ? (present.finalPrice ?? 0) * 12 : card.price + card.annualSavings
  const saving = isUnlimitedYear && full > 0 ? Math.round((1 - card.price / full) * 100) : 0
  if (saving > 0) return saving
  return card.isDefault ? 'mostChosen' : undefined
}

/** A year's price as people compare it. */
export const pricePerMonth = (card: PlanCardModel): number => displayPrice(card) / monthsOf[card.duration]
