import { expect, it, vi } from 'vitest'
import type { DependencyGetter } from '../../../kernel/scope'
import { type DescribedPurchase, showPurchaseOutcome } from './purchase_notices'

it.each<[Partial<DescribedPurchase>, string]>([
  [{}, 'Live view for Creek is paid.'],
  [{ isFree: true }, 'Live view for Creek is active.'],
  [{ isFree: true, startsOn: '2027-02-01' }, 'Live view for Creek starts on Feb-\u206001-\u20602027.'],
  [{ order: { devices: ['a'], video: {} } }, 'Live view for Creek was ordered.'],
])('says that a purchase was paid only if money was charged: %o', async (purchase, message) => {
  const showMessage = vi.fn()
  await showPurchaseOutcome((() => ({ showMessage })) as unknown as DependencyGetter, 'paid', {
    name: 'Live view for Creek',
    ...purchase,
  })
  expect(showMessage.mock.lastCall?.[0]).toBe(message)
})
