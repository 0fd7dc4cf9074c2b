import { expect, it } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppFailure } from '../../kernel/failure'
import { DependencyScope } from '../../kernel/scope'
import type { CameraPlanModel, SubscriptionStatus } from '../../models/camera/camera_plan_model'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { DurableStore } from '../../storage/durable_store'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { PreferenceStore } from '../../storage/preference_store'
import { AutomaticMediaPurchases } from './automatic_media_purchases'

type FetchPlan = () => Promise<CameraPlanModel | undefined>

const planWith =
  (status: SubscriptionStatus): FetchPlan =>
  async () =>
    ({ cameraPlan: { status } }) as CameraPlanModel

const create = ({
  storage = new InMemorySynchronousStorage(),
  durableStore = new InMemoryDurableStore(),
  fetchCurrent = planWith('active'),
} = {}) =>
  new AutomaticMediaPurchases(createInMemoryPreferenceStore(storage), durableStore, async () => ({ fetchCurrent }))

it.each<[string, FetchPlan, boolean]>([
  ['a running plan', planWith('active'), true],
  ['a plan that will pause', planWith('expiringActive'), true],
  ['a paused plan', planWith('reactivation'), false],
  ['an unpaid plan', planWith('activeNotPaid'), false],
  ['no plan', async () => undefined, false],
  ['a plan that can’t be loaded', () => Promise.reject(new AppFailure('unreachable', 'no signal')), false],
])('decides whether to buy a video by itself for a camera with %s', async (_, fetchCurrent, expected) => {
  const purchases = create({ fetchCurrent })
  await purchases.set(true)
  expect(await purchases.isAllowedFor('cam', { isForeign: false })).toBe(expected)
  expect(await purchases.isAllowedFor('cam', { isForeign: true, myAccessRights: 'fullRights' })).toBe(false)
})

it('buys nothing by itself if the phone lost the preference right after it was switched off', async () => {
  const durableStore = new InMemoryDurableStore()
  const purchases = create({ durableStore })
  await purchases.set(true)
  expect(await purchases.refresh()).toBe(true)
  await purchases.set(false)

  const storage = new InMemorySynchronousStorage()
  storage.set('user.hq_and_od_forced', 'true')
  const restarted = create({ durableStore, storage })
  expect([await restarted.refresh(), restarted.isOn.value]).toEqual([false, false])
})

it('buys nothing by itself if the phone can’t read whether the preference was switched off', async () => {
  const durableStore = new InMemoryDurableStore()
  const purchases = create({ durableStore })
  await purchases.set(true)
  durableStore.read = async () => {
    throw new DOMException('Connection to Indexed Database server lost', 'UnknownError')
  }
  expect(await purchases.refresh()).toBe(false)
})

it('keeps the choice of a user whose app is locked while somebody tries the demo', async () => {
  const durableStore = new InMemoryDurableStore()
  const purchases = create({ durableStore })
  await purchases.set(true)
  const demo = new DependencyScope('demo', new DependencyScope('app'), 'home')
    .bind(CloudProvider, () => ({ isDemoMode: true }) as CloudProvider)
    .bind(DurableStore, () => durableStore as unknown as DurableStore)
    .bind(PreferenceStore, () => createInMemoryPreferenceStore())
    .get(AutomaticMediaPurchases)
  await demo.set(true)
  expect(await demo.refresh()).toBe(true)
  await demo.set(false)
  expect(await purchases.refresh()).toBe(true)
})
