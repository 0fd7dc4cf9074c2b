import { useServerData } from '../../cloud/use_server_data'
import { useDependency } from '../../kernel/page_context'
import { type Loadable, useObservableValue, withStoredData } from '../../kernel/state'
import { DevicePlansStore } from './device_plans'
import type { CurrentAndUpcomingPlan } from './device_plans_db_provider'

/** Returns a device's plan, and keeps it up to date while the component is visible. */
export function useDevicePlan(id: string): Loadable<CurrentAndUpcomingPlan> {
  const plans = useDependency(DevicePlansStore)
  const request = useServerData(plans.request(id))
  const plan = useObservableValue(plans.byDevice, all => all.get(id))
  return withStoredData(request, plan)
}
