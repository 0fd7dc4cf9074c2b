import type { UserCall } from '../family'
import type { Device } from '../world/device'
import { singlePrices, vatOf } from '../world/plan_catalog'
import { isRunning } from '../world/plans'
import { charge } from './charges'
import { marketFor, paymentsOf, walletOf } from './wallets'

/**
 * Two orders of the same video within this time are charged once. The second one may be the first request, which
 * browsers send again if its connection breaks.
 */
const sameOrderMs = 120_000

/** Whether the user agrees to pay for a video if the plan has none left. */
export const isForced = ({ body, query }: UserCall): boolean =>
  (body as { force?: boolean } | undefined)?.force ?? query.get('force') === 'true'

/**
 * Returns whether the user gets the requested photo or video. If the plan is used up, the user only gets additional
 * videos that were bought before. After those, `force` in the request buys a single video.
 */
export async function takeFromPlan(call: UserCall, { key, plan }: Device, isVideo: boolean): Promise<boolean> {
  if (!isRunning(plan)) return false
  if (plan.photosLeft !== 0) return true
  if (isVideo && plan.additionalVideos > 0) {
    plan.additionalVideos--
    return true
  }
  if (!isVideo || !isForced(call)) return false
  const { charges } = paymentsOf(call)
  const order = call.path
  if (charges.some(each => each.order === order && Date.now() - each.at < sameOrderMs)) return true
  const cards = walletOf(call, call.user).cards
  const price = singlePrices.videoOnDemandPrice
  const amount = vatOf(price, marketFor(call, call.user))?.grossAmount ?? price
  const { cardId = '' } = cards.find(({ isDefault }) => isDefault) ?? cards[0] ?? {}
  await charge(call, cardId, amount, 'One video', { device: key, order })
  return true
}
