import { provideWhileSignedIn } from '../../../kernel/scope'
import { CameraGroupModel, serializeCameraGroup } from '../../../models/camera/camera_group_model'
import { OrderedListDbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import { cameraGroupsTableName } from './device_table_names'

/** The user's groups of devices, in the user's order. */
export class GroupsDbProvider extends OrderedListDbProvider<CameraGroupModel> {
  static readonly provided = provideWhileSignedIn(get => new GroupsDbProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, cameraGroupsTableName, CameraGroupModel)
  }

  readonly keyOf = (group: CameraGroupModel) => String(group.id)
  protected readonly toJson = serializeCameraGroup
}
