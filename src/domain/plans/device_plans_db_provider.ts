import * as z from 'zod/mini'
import { inHome } from '../../kernel/scope'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { optional } from '../../models/json'
import { BasicCameraPlanModel } from '../../models/plans/basic_plan_model'
import { DbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'

/** What is known of a device's plan. */
export const DevicePlan = z.object({
  /** Without it the device has none. */
  plan: optional(CameraPlanModel),
  /** What it goes on with after the paid time, where that is another one. */
  upcoming: optional(BasicCameraPlanModel),
})
export type DevicePlan = z.infer<typeof DevicePlan>

/** The devices' plans as the cloud last told them, for those who look where there is no signal. */
export class DevicePlansDbProvider extends DbProvider<DevicePlan> {
  static readonly provided = inHome(get => new DevicePlansDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, 'DevicePlansDb', DevicePlan)
  }

  put(id: string, plan: DevicePlan): Promise<boolean> {
    return this.store.put(this.box, id, plan)
  }
}
