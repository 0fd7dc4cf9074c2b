import { type CameraPlanModel, getSharedBundlePrice } from '../../models/camera/camera_plan_model'
import { buildPlanCardModel, calculatePriceWithVat, type PlanCardModel } from '../../models/plans/plan_card'

/** Monthly price, with VAT, of a bundle with this many devices. */
export const calculateBundlePrice = (card: PlanCardModel, deviceCount: number): number =>
  calculatePriceWithVat(calculateBundlePriceWithoutVat(card, deviceCount), 1, card.entry)

export function calculateBundlePriceWithoutVat(
  { plan, addCameraToBundlePrice = 0 }: PlanCardModel,
  deviceCount: number,
): number {
  const { price = 0, basicCountOfCameraSubscriptionInBundle: size = 0 } = plan.bundleInfo?.bundlePrice ?? {}
  return price + Math.max(0, deviceCount - size) * addCameraToBundlePrice
}

/**
 * What a device adds to the monthly price, with VAT, of its bundle. The first device pays for all those that the price
 * includes. `others` are the plans of the devices that were in the bundle before.
 */
export function getShareOfBundlePrice(plan: CameraPlanModel, category: string, others: number): number {
  const card = plan.basicPlan && buildPlanCardModel(plan.basicPlan, category, 1)
  if (!card) return others === 0 ? (getSharedBundlePrice(plan)?.price ?? 0) : 0
  return calculateBundlePrice(card, others + 1) - (others === 0 ? 0 : calculateBundlePrice(card, others))
}

/** Monthly price, with VAT, of each device that a bundle has beyond those included in its price. */
export const getAdditionalBundleDevicePrice = ({ entry, addCameraToBundlePrice }: PlanCardModel): number | undefined =>
  addCameraToBundlePrice === undefined ? undefined : calculatePriceWithVat(addCameraToBundlePrice, 1, entry)
