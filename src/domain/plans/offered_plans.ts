import { type CameraPlanModel, getSharedBundlePrice, priceForPeriod } from '../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel, PlanTransitionModel } from '../../models/plans/basic_camera_plan_model'
import {
  buildPlanCardList,
  buildPlanCardModel,
  comparePlanCards,
  convertMonthsToPlanDuration,
  displayPrice,
  monthsByPlanDuration,
  type PlanCardModel,
} from '../../models/plans/plan_card'
import { cameraTierFor } from './additional_camera_price'
import { calculateBundlePriceWithoutVat } from './bundle_price'

// Finds the plans that a device can switch to, and compares them with its current plan.

interface PlanOffer {
  readonly catalogue: readonly BasicCameraPlanModel[]
  readonly category: string
  /** The device's current plan. Without one, the whole catalog is offered. */
  readonly currentPlan?: CameraPlanModel | undefined
  /** Current plans of all the user's devices. They affect prices, since a plan may cost less for the second device. */
  readonly all: readonly CameraPlanModel[]
}

export function getOfferedPlans({ catalogue, category, currentPlan, all }: PlanOffer): readonly PlanCardModel[] {
  const tierOf = (plan: BasicCameraPlanModel, months: number) => cameraTierFor(plan, months, category, all, currentPlan)
  if (!currentPlan) return buildPlanCardList(catalogue, category, tierOf).sort(comparePlanCards)
  const { basicPlan, cameraPlan: subscription } = currentPlan
  const transitions = basicPlan?.prices.find(price => price.transitions?.length)?.transitions
  const current = { subscriptionId: subscription?.basicSubscriptionId, duration: subscription?.duration }
  const currentPrice = priceForPeriod(currentPlan)
  if (!transitions && basicPlan?.prolongationId !== undefined) {
    // If the current plan isn't sold anymore, it is shown in place of its successor.
    return buildPlanCardList(catalogue, category, tierOf)
      .map(card => {
        const isSuccessor =
          card.id === basicPlan.prolongationId && monthsByPlanDuration[card.duration] === current.duration
        const options = { currentPrice, cameraTier: card.cameraTier }
        return (isSuccessor && buildPlanCardModel(basicPlan, category, current.duration, options)) || card
      })
      .sort(comparePlanCards)
  }
  if (!transitions || current.subscriptionId === undefined) return []
  const isCurrent = (target: Pick<PlanTransitionModel, 'subscriptionId' | 'duration'>) =>
    target.subscriptionId === current.subscriptionId && target.duration === current.duration
  // Include the current plan: the user can keep it, and compares the others with it.
  const targets = transitions.some(isCurrent)
    ? transitions
    : [...transitions, { ...current, subscriptionId: current.subscriptionId }]
  return targets
    .flatMap(target => {
      const plan = catalogue.find(({ id }) => id === target.subscriptionId)
      const cameraTier = plan && target.duration && tierOf(plan, target.duration)
      const options = {
        cameraTier: cameraTier || undefined,
        currentPrice: isCurrent(target) ? currentPrice : undefined,
      }
      const card = plan && buildPlanCardModel(plan, category, target.duration, options)
      if (!card) return []
      if (!isCurrent(target) || !getSharedBundlePrice(currentPlan)) return card
      const monthly = calculateBundlePriceWithoutVat(card, plan.bundleInfo?.numberDevicesInBundle ?? 0)
      return { ...card, currentPrice: monthly * monthsByPlanDuration[card.duration] }
    })
    .sort(comparePlanCards)
}

/** Whether the plan is the device's current plan, with the same billing period. */
export const isCurrentPlan = (card: PlanCardModel, currentPlan: CameraPlanModel | undefined): boolean =>
  currentPlan?.cameraPlan?.basicSubscriptionId === card.id &&
  currentPlan.cameraPlan.duration === monthsByPlanDuration[card.duration]

/** Whether a plan is larger than the current one. An upgrade starts immediately and can include live view. */
export function isPlanUpgrade(card: PlanCardModel, currentPlan: CameraPlanModel | undefined): boolean {
  if (!currentPlan) return true
  const months = currentPlan.cameraPlan?.duration
  const transition = currentPlan.basicPlan?.prices
    .find(({ transitions }) => transitions?.length)
    ?.transitions?.find(
      ({ subscriptionId, duration }) => subscriptionId === card.id && duration === monthsByPlanDuration[card.duration],
    )
  if (transition) return !isCurrentPlan(card, currentPlan) && transition.transition === 'update'
  if (convertMonthsToPlanDuration(months) !== card.duration) return card.duration === 'annual'
  return card.price > (currentPlan.finalPrice ?? 0) * (months ?? 1)
}

/** Whether the device can switch to a smaller plan than its current one. Ignores other billing periods of this plan. */
export function hasSmallerPlan({ basicPlan, cameraPlan }: CameraPlanModel): boolean {
  const transitions = basicPlan?.prices.find(price => price.transitions?.length)?.transitions ?? []
  return transitions.some(
    ({ subscriptionId, transition }) =>
      transition === 'downgrade' && subscriptionId !== cameraPlan?.basicSubscriptionId,
  )
}

/** Whether the device can switch to the plan. False for bundles that accept no more devices. */
export const canSelectPlan = ({ plan: { bundleInfo: bundle } }: PlanCardModel): boolean =>
  !bundle || bundle.numberDevicesInBundle > 0 || bundle.isBundleAvailable !== false

/** The cheapest upgrade with the same billing period. Leaves out bundles, which need more devices. */
export const findCheapestPlanUpgrade = (
  cards: readonly PlanCardModel[],
  currentPlan: CameraPlanModel | undefined,
): PlanCardModel | undefined =>
  cards
    .filter(card => !card.plan.bundleInfo && isPlanUpgrade(card, currentPlan))
    .filter(card => !currentPlan || monthsByPlanDuration[card.duration] === currentPlan.cameraPlan?.duration)
    .sort((one, other) => one.price - other.price)[0]

/** The plan to preselect: the current one, else the server's default. */
export const getPreselectedPlan = (
  cards: readonly PlanCardModel[],
  currentPlan: CameraPlanModel | undefined,
): PlanCardModel | undefined =>
  cards.find(card => isCurrentPlan(card, currentPlan)) ?? cards.find(({ isDefault }) => isDefault) ?? cards[0]

/** How much less a year of the plan costs than twelve months. If the user has this plan monthly, their own price counts. */
export function getYearlyBillingSavingPercent(card: PlanCardModel, currentPlan: CameraPlanModel | undefined): number {
  if (card.duration !== 'annual') return 0
  const isCurrentMonthlyPlan = currentPlan?.basicPlan?.id === card.id && currentPlan.cameraPlan?.duration === 1
  const twelveMonths = isCurrentMonthlyPlan ? (currentPlan.finalPrice ?? 0) * 12 : card.price + card.annualSavings
  return twelveMonths > 0 ? Math.max(0, Math.round((1 - card.price / twelveMonths) * 100)) : 0
}

export const isUnlimitedPlan = ({ plan }: PlanCardModel): boolean =>
  [plan.basicVideoLimit, plan.basicHDPhotoLimit, plan.basicPhotoOnDemandLimit].every(limit => limit === undefined)

/**
 * Returns what to highlight about a plan: the percentage that yearly billing saves, or that most users choose this
 * plan.
 */
export function getPlanCardBadge(
  card: PlanCardModel,
  currentPlan: CameraPlanModel | undefined,
  isCamera: boolean,
): number | 'mostChosen' | undefined {
  const isUnlimitedYear = card.duration === 'annual' && isUnlimitedPlan(card)
  if (!isCamera) return isUnlimitedYear ? 'mostChosen' : undefined
  const saving = isUnlimitedYear ? getYearlyBillingSavingPercent(card, currentPlan) : 0
  if (saving > 0) return saving
  return card.isDefault ? 'mostChosen' : undefined
}

/** Price per month, so that yearly and monthly plans can be compared. */
export const getPlanPricePerMonth = (card: PlanCardModel): number =>
  displayPrice(card) / monthsByPlanDuration[card.duration]
