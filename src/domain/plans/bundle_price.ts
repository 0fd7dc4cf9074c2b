import { calculatePriceWithVat, type PlanCardModel } from '../../models/plans/plan_card'

/** Monthly price, with VAT, of a bundle with this many devices. */
export function calculateBundlePrice(
  { plan, entry, addCameraToBundlePrice = 0 }: PlanCardModel,
  deviceCount: number,
): number {
  const { price = 0, basicCountOfCameraSubscriptionInBundle: size = 0 } = plan.bundleInfo?.bundlePrice ?? {}
  return calculatePriceWithVat(price + Math.max(0, deviceCount - size) * addCameraToBundlePrice, 1, entry)
}

/** Monthly price, with VAT, of each device that a bundle has beyond those included in its price. */
export const getAdditionalBundleDevicePrice = ({ entry, addCameraToBundlePrice }: PlanCardModel): number | undefined =>
  addCameraToBundlePrice === undefined ? undefined : calculatePriceWithVat(addCameraToBundlePrice, 1, entry)
