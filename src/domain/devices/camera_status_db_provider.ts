import { inHome } from '../../kernel/scope'
import { CameraStatusModel } from '../../models/camera/device_status'
import { DbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'

/** The last status that each camera reported, for when it can't be asked. */
export class CameraStatusModelDbProvider extends DbProvider<CameraStatusModel> {
  static readonly provided = inHome(get => new CameraStatusModelDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, 'CameraStatusModelDb', CameraStatusModel)
  }

  /** All in one step. A status that doesn't tell its camera is of no use later. */
  putAll(statuses: readonly CameraStatusModel[]): Promise<boolean> {
    const records = statuses.flatMap(status => {
      const id = status.physicalDeviceIdentifier
      return id ? [[id, { ...status, id }] as const] : []
    })
    return this.store.putAll(this.box, Object.fromEntries(records))
  }
}
