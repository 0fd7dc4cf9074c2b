import { provideWhileSignedIn } from '../../../kernel/scope'
import { CameraStatusModel } from '../../../models/camera/device_status'
import { DbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'

/** The last known status of each camera. */
export class CameraStatusModelDbProvider extends DbProvider<CameraStatusModel> {
  static readonly provided = provideWhileSignedIn(get => new CameraStatusModelDbProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'CameraStatusModelDb', CameraStatusModel)
  }

  /**
   * Writes all statuses in one transaction. Skips statuses without a device ID, since they couldn't be looked up again.
   */
  putAll(statuses: readonly CameraStatusModel[]): Promise<boolean> {
    const records = statuses.flatMap(status => {
      const id = status.physicalDeviceIdentifier
      return id ? [[id, { ...status, id }] as const] : []
    })
    return this.keyValueStore.putAll(this.box, Object.fromEntries(records))
  }
}
