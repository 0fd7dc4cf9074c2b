import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { type BasicCameraPlanModel, pricesFor } from '../../models/plans/basic_camera_plan_model'
import { calculatePriceWithVat, monthsByPlanDuration, type PlanCardModel } from '../../models/plans/plan_card'
import { isSameMoney } from '../../utils/money'

// Some plans cost less for the user's second camera and later ones. Each of these prices is a "tier".

/**
 * Pairs of plan IDs. A plan may cost less if the user already has other devices on the same plan. For this discount,
 * devices on either plan of a pair are counted together.
 */
const equivalentPlans = [
  [1, 11],
  [2, 12],
  [3, 13],
]

/**
 * Position of the device among the user's devices on a plan: 1 for the first device, 2 for the second. Later devices
 * may cost less. Undefined if the price doesn't depend on the position.
 */
export function cameraTierFor(
  plan: BasicCameraPlanModel,
  months: number,
  category: string,
  all: readonly CameraPlanModel[],
  currentPlan?: CameraPlanModel,
): number | undefined {
  if (!pricesFor(plan, months, category)[0]?.tiers?.length) return undefined
  const others = all.filter(({ cameraPlan }) => {
    const id = cameraPlan?.basicSubscriptionId
    const isSame =
      id === plan.id || equivalentPlans.some(pair => id !== undefined && pair.includes(id) && pair.includes(plan.id))
    return isSame && cameraPlan?.duration === months
  })
  const since = currentPlan?.basicPlan?.id === plan.id ? currentPlan.cameraPlan?.subscriptionUnixDatetime : undefined
  if (since === undefined) return others.length + 1
  return others.filter(({ cameraPlan }) => (cameraPlan?.subscriptionUnixDatetime ?? Date.now()) < since).length + 1
}

/** The price for some of the cameras on a plan, for example for the second to the fifth. */
interface PriceTier {
  readonly first: number
  /**
   * The last camera that gets this price, such as 5 for the fifth camera. Undefined if all further cameras get it,
   * too.
   */
  readonly last: number | undefined
  /** Monthly price with VAT. */
  readonly price: number
  /** Whether the device pays this price now, or would pay it after changing to this plan. */
  readonly applies: boolean
}

/** Merges neighboring tiers that cost the same. */
export function getMultiDevicePriceTiers(card: PlanCardModel): readonly PriceTier[] {
  const position = getTierPosition(card)
  const starts = sortedTiers(card).filter(({ price }, at, all) => price !== all[at - 1]?.price)
  return starts.map(({ cameraTier: first, price }, at) => {
    const next = starts[at + 1]?.cameraTier
    const applies = position !== undefined && position >= first && (next === undefined || position < next)
    return { first, last: next && next - 1, price: calculatePriceWithVat(price, 1, card.entry), applies }
  })
}

/**
 * The device's position among the user's cameras on this plan, such as 2 for the second camera. Undefined unless this
 * device costs less than the first camera, or if its position is unknown and several positions have this price.
 */
export function getDiscountedCameraPosition(card: PlanCardModel): number | undefined {
  const price = monthlyPrice(card)
  const firstCameraPrice = sortedTiers(card)[0]?.price ?? price
  if (price >= firstCameraPrice || isSameMoney(price, firstCameraPrice)) return undefined
  const position = getTierPosition(card)
  const tier = getMultiDevicePriceTiers(card).find(({ applies }) => applies)
  return position === card.cameraTier || tier?.first === tier?.last ? position : undefined
}

/**
 * Monthly price, with VAT, of the camera that the user adds to this plan after this one. Undefined if it costs as much
 * as this camera.
 */
export function getNextCameraPrice(card: PlanCardModel): number | undefined {
  const { entry, currentPrice } = card
  const tiers = sortedTiers(card)
  const following = tiers[tiers.findIndex(({ price }) => price === entry.price) + 1] ?? tiers.at(-1)
  if (!following) return undefined
  // The catalog contains the price for one more camera. If this camera isn't on the plan yet, that is its own price,
  // and the next camera gets the next tier.
  const next = currentPrice === undefined ? following.price : entry.price
  return isSameMoney(next, monthlyPrice(card)) ? undefined : calculatePriceWithVat(next, 1, entry)
}

/** The lowest monthly price, with VAT, for a camera on this plan. Undefined if the plan has no tiers. */
export function getLowestCameraPrice({ entry }: PlanCardModel): number | undefined {
  const prices = entry.tiers?.map(({ price }) => price) ?? []
  return prices.length > 0 ? calculatePriceWithVat(Math.min(...prices), 1, entry) : undefined
}

const sortedTiers = ({ entry }: PlanCardModel) =>
  (entry.tiers ?? []).toSorted((one, other) => one.cameraTier - other.cameraTier)

const monthlyPrice = ({ currentPrice, price, duration }: PlanCardModel): number =>
  (currentPrice ?? price) / monthsByPlanDuration[duration]

/**
 * Returns the device's position among the user's cameras on this plan. Usually, that's `cameraTier`. But if the
 * user's other devices have changed their plans meanwhile, the device's price may not match `cameraTier` anymore.
 * Then the position is derived from the price.
 */
function getTierPosition(card: PlanCardModel): number | undefined {
  const tiers = sortedTiers(card)
  const price = monthlyPrice(card)
  const { cameraTier: expectedPosition = 0 } = card
  if (price <= 0) return undefined
  const expected = tiers.findLast(({ cameraTier }) => cameraTier <= expectedPosition)
  if (expected && isSameMoney(expected.price, price)) return expectedPosition
  return tiers.find(tier => isSameMoney(tier.price, price))?.cameraTier
}
