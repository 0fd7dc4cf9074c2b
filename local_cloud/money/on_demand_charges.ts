import type { UserCall } from '../family'
import type { Device } from '../world/device'
import { singlePrices, vatOf } from '../world/plan_catalog'
import { hdVideosLeftIn, isRunning } from '../world/plans'
import { charge } from './charges'
import { marketFor, paymentsOf, walletOf } from './wallets'

/**
 * Two orders of the same video within this time are charged once. The second one may be the first request, which
 * browsers send again if its connection breaks.
 */
const sameOrderMs = 120_000

/** Whether the user agrees to pay for a video that the plan doesn't include. */
export const isForced = ({ body, query }: UserCall): boolean =>
  (body as { force?: boolean } | undefined)?.force ?? query.get('force') === 'true'

/**
 * Returns whether the user gets the requested photo or video. Only unlimited plans include videos, and only some in HD.
 * The user gets other videos if they were bought before, or if `force` in the request buys a single one.
 */
export async function takeFromPlan(
  call: UserCall,
  { key, plan }: Device,
  kind: 'photo' | 'video' | 'hdVideo',
): Promise<boolean> {
  if (!isRunning(plan)) return false
  if (kind === 'photo') return plan.photosLeft !== 0
  if (kind === 'hdVideo' && hdVideosLeftIn(plan) > 0) {
    plan.hdVideosUsed++
    return true
  }
  if (plan.additionalVideos > 0) {
    plan.additionalVideos--
    return true
  }
  if (!isForced(call)) return false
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
