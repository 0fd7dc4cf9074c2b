import type { UserCall } from '../family'
import type { Device } from '../world/device'
import { singlePrices, vatOf } from '../world/plan_catalog'
import { charge } from './charges'
import { marketFor, walletOf } from './wallets'

/**
 * Returns whether the user gets the requested photo or video. If the plan is used up, the user only gets additional
 * videos that were bought before. After those, `force` in the request buys a single video.
 */
export async function takeFromPlan(call: UserCall, { key, plan }: Device, isVideo: boolean): Promise<boolean> {
  if (!plan) return false
  if (plan.photosLeft !== 0) return true
  if (isVideo && plan.additionalVideos > 0) {
    plan.additionalVideos--
    return true
  }
  const isForced = (call.body as { force?: boolean } | undefined)?.force ?? call.query.get('force') === 'true'
  if (!isVideo || !isForced) return false
  const cards = walletOf(call, call.user).cards
  const price = singlePrices.videoOnDemandPrice
  const amount = vatOf(price, marketFor(call, call.user))?.grossAmount ?? price
  const { cardId = '' } = cards.find(({ isDefault }) => isDefault) ?? cards[0] ?? {}
  await charge(call, cardId, amount, 'One video', { device: key })
  return true
}
