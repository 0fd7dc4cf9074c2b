import { expect, it } from 'vitest'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { AutomaticMediaPurchases } from './additional_media'

it('buys nothing by itself for a shared camera', async () => {
  const purchases = new AutomaticMediaPurchases(createInMemoryPreferenceStore(), new InMemoryDurableStore())
  await purchases.set(true)
  expect(await purchases.isAllowedFor({ isForeign: false })).toBe(true)
  expect(await purchases.isAllowedFor({ isForeign: true, myAccessRights: 'fullRights' })).toBe(false)
})

it('buys nothing by itself if the phone lost the preference right after it was switched off', async () => {
  const store = new InMemoryDurableStore()
  const purchases = new AutomaticMediaPurchases(createInMemoryPreferenceStore(), store)
  await purchases.set(true)
  expect(await purchases.check()).toBe(true)
  await purchases.set(false)

  const outdated = new InMemorySynchronousStorage()
  outdated.set('user.hq_and_od_forced', 'true')
  const restarted = new AutomaticMediaPurchases(createInMemoryPreferenceStore(outdated), store)
  expect([await restarted.check(), restarted.isOn.value]).toEqual([false, false])
})

it('buys nothing by itself if the phone can’t read whether the preference was switched off', async () => {
  const store = new InMemoryDurableStore()
  const purchases = new AutomaticMediaPurchases(createInMemoryPreferenceStore(), store)
  await purchases.set(true)
  store.read = async () => {
    throw new DOMException('Connection to Indexed Database server lost', 'UnknownError')
  }
  expect(await purchases.check()).toBe(false)
})
