/*
 * Maps camera groups onto the box 'GroupsDB'; the inherited provider does the reading and writing,
 * with the key and JSON form supplied here.
 */
import { CameraGroupModel, cameraGroupToJson } from '../models/camera/camera_group_model'
import { OrderedDbProvider } from './db_provider'
import type { KeyValueStore } from './key_value_store'

/** The user's groups of devices, in the user's order. */
export class GroupsDbProvider extends OrderedDbProvider<CameraGroupModel> {
  constructor(store: KeyValueStore) {
    super(store, 'GroupsDB', CameraGroupModel)
  }

  getGroups(): Promise<CameraGroupModel[]> {
    return this.getAll()
  }

  saveGroups(groups: readonly CameraGroupModel[]): Promise<boolean> {
    return this.replaceAll(groups)
  }

  saveGroup(group: CameraGroupModel): Promise<boolean> {
    return this.save(group)
  }

  /**
   * An id of 7 becomes the key '7'. Fields are assigned after `super` returns, so the base
   * constructor can't use them.
   */
  protected readonly keyOf = (group: CameraGroupModel) => String(group.id)
  protected readonly toJson = cameraGroupToJson
}
