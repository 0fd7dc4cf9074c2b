import { expect, it } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { KeyValueStore } from '../../storage/key_value_store'
import { createPlan, createSubscription } from '../../testing/test_plans'
import { DevicePlansStore } from './device_plans'
import { DevicePlansDbProvider } from './device_plans_db_provider'

it('shows a stored plan if the current one can’t be loaded, unless it was forgotten', async () => {
  const stored = new DevicePlansDbProvider(new KeyValueStore('test'))
  await stored.put('1', { plan: createSubscription(createPlan(3, []), 1), upcoming: undefined })
  const getCameraPlan = () => Promise.reject(new AppFailure('outage', 'down'))
  const open = () => new DevicePlansStore({} as never, { getCameraPlan } as never, stored, {} as never)
  const plans = open()
  await plans.request('1').load()
  expect(plans.of('1')).toMatchObject({ status: 'failed', data: { plan: { basicPlan: { id: 3 } } } })
  plans.forget('1')
  for (const store of [plans, open()]) {
    await store.request('1').load()
    expect(store.of('1')).toMatchObject({ status: 'failed', data: undefined })
  }
})
