import type { UserCall } from '../family'
import { singlePrices, vatOf } from '../world/catalogue'
import type { Device } from '../world/device'
import { charge } from './quotes'
import { marketFor, walletOf } from './wallets'

/** What is asked of a camera counts as its plan says. Where that has nothing left, a video can be had for money. */
export function takeFromPlan(call: UserCall, { key, plan }: Device, isVideo: boolean): boolean {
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
  charge(call, (cards.find(({ isDefault }) => isDefault) ?? cards[0])?.cardId ?? '', amount, 'One video', key)
  return true
}
