import * as z from 'zod/mini'
import { provideWhileSignedIn } from '../../kernel/scope'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { createOptionalSchema } from '../../models/json_schemas'
import { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import { DbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'

export const CurrentAndUpcomingPlan = z.object({
  /** Undefined if the device has no plan. */
  plan: createOptionalSchema(CameraPlanModel),
  /** The plan that follows after the paid period, if it is a different one. */
  upcoming: createOptionalSchema(BasicCameraPlanModel),
})
export type CurrentAndUpcomingPlan = z.infer<typeof CurrentAndUpcomingPlan>

/** Stores the devices' plans on the phone, so that they can be shown without a connection. */
export class DevicePlansDbProvider extends DbProvider<CurrentAndUpcomingPlan> {
  static readonly provided = provideWhileSignedIn(get => new DevicePlansDbProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'DevicePlansDb', CurrentAndUpcomingPlan)
  }

  put(id: string, plan: CurrentAndUpcomingPlan): Promise<boolean> {
    return this.keyValueStore.put(this.box, id, plan)
  }
}
