import { homeScoped } from '../../kernel/scope'
import { CameraGroupModel, cameraGroupToJson } from '../../models/camera/camera_group_model'
import { OrderedDbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'
import { groupsBox } from './device_boxes'

/** The user's groups of devices, in the user's order. */
export class GroupsDbProvider extends OrderedDbProvider<CameraGroupModel> {
  static readonly provided = homeScoped(get => new GroupsDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, groupsBox, CameraGroupModel)
  }

  readonly keyOf = (group: CameraGroupModel) => String(group.id)
  protected readonly toJson = cameraGroupToJson
}
