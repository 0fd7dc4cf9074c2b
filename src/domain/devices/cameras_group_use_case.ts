import type { ApiCall } from '../../cloud/api_call'
import {
  addDevicesToGroup,
  createGroup,
  deleteGroup,
  getGroups,
  removeDevicesFromGroup,
  renameGroup,
  setGroupDevicesOrder,
  setGroupsOrder,
} from '../../cloud/api_calls/camera_groups'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/** Loads and changes the user's groups of devices. */
export class CamerasGroupUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new CamerasGroupUseCase(get(CloudProvider), get(LocalCamerasUseCase)),
  )

  /** Updates the groups, which are in `LocalCamerasUseCase` with the user's changes. */
  readonly request = new ServerData<void>(signal => this.getGroups(signal))
  /** Names of new groups that the list doesn't contain yet. */
  readonly #created = new Set<string>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly devices: LocalCamerasUseCase,
  ) {}

  /** Loads the groups into the local list, in the order that the user has chosen. Rejects if that fails. */
  async getGroups(signal?: AbortSignal): Promise<void> {
    const response = this.devices.groups.startRequest()
    const groups = await this.cloud.send(getGroups(), { signal })
    signal?.throwIfAborted()
    response.replaceAll(groups)
    await this.#removeDuplicates()
  }

  /**
   * Creates a group, unless a group with this name exists. It may exist because the response to an earlier attempt was
   * lost. To get the new group's ID, call `getGroups` afterwards: the server's response doesn't contain the ID.
   */
  async createGroup(name: string): Promise<void> {
    await this.getGroups()
    if (this.#findByName(name)) return
    await this.#send('add group', createGroup(name))
    this.#created.add(name)
  }

  async renameGroup(id: number, name: string): Promise<void> {
    await this.#sendChange(id, `update group name ${id}`, renameGroup(id, name))
    this.#change(id, () => ({ name }))
  }

  async deleteGroup(id: number): Promise<void> {
    try {
      await this.#send(`delete group ${id}`, deleteGroup(id))
      this.devices.groups.remove(String(id))
    } catch (error) {
      if (!AppFailure.from(error).isRefused) throw error
      // Ignore the error if the group is gone: an earlier attempt whose response was lost may have deleted it.
      await this.getGroups()
      if (this.devices.groups.find(String(id))) throw error
    }
  }

  async addDevicesToGroup(id: number, added: readonly string[]): Promise<void> {
    await this.#sendChange(id, `add device to group ${id}`, addDevicesToGroup(id, added))
    this.#change(id, ({ devices }) => ({ devices: [...new Set([...devices, ...added])] }))
  }

  /** Adds a device to the group with this name, and creates the group if there is none. */
  async addToGroupNamed(name: string, device: string): Promise<void> {
    if (!this.#findByName(name)) {
      await this.createGroup(name)
      await this.getGroups()
    }
    const group = this.#findByName(name)
    if (!group) throw new AppFailure('unreadable', 'The new group isn’t in the server’s list')
    if (!group.devices.includes(device)) await this.addDevicesToGroup(group.id, [device])
  }

  async removeDevicesFromGroup(id: number, removed: readonly string[]): Promise<void> {
    await this.#sendChange(id, `remove device from group ${id}`, removeDevicesFromGroup(id, removed))
    this.#change(id, ({ devices }) => ({ devices: devices.filter(device => !removed.includes(device)) }))
  }

  /**
   * Changes the group so that it contains the `chosen` devices. Devices that weren't `offered` to the user stay in the
   * group, since the user couldn't choose them.
   */
  async updateCameras(id: number, chosen: readonly string[], offered: readonly string[]): Promise<void> {
    const current = this.devices.groups.find(String(id))?.devices ?? []
    const added = chosen.filter(device => !current.includes(device))
    const removed = current.filter(device => offered.includes(device) && !chosen.includes(device))
    const outcomes = await Promise.allSettled([
      ...(added.length > 0 ? [this.addDevicesToGroup(id, added)] : []),
      ...(removed.length > 0 ? [this.removeDevicesFromGroup(id, removed)] : []),
    ])
    // Reload the groups, since the server decides at which position in the group it adds a device.
    await this.getGroups().catch(error => AppLogger.d(`Failed to reload the groups after a change: ${error}`))
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason
  }

  setGroupDevicesOrder(id: number, devices: readonly string[]): Promise<void> {
    return this.#sendChange(id, `set devices order for group ${id}`, setGroupDevicesOrder(id, devices))
  }

  setGroupsOrder(ids: readonly number[]): Promise<void> {
    return this.#send('set order groups', setGroupsOrder(ids))
  }

  dispose(): void {
    this.request.dispose()
  }

  /**
   * Deletes empty duplicates of new groups. Browsers repeat a request by themselves if the connection breaks before the
   * response, which can create a group twice.
   */
  async #removeDuplicates(): Promise<void> {
    const groups = this.devices.groups.records.value ?? []
    const duplicates = [...this.#created].flatMap(createdName =>
      groups.filter(({ name }) => name === createdName).slice(1),
    )
    for (const { name } of groups) this.#created.delete(name)
    const empty = duplicates.filter(({ devices }) => devices.length === 0)
    // Remove the duplicate groups from the app's list first, so that the user no longer sees them. Deleting them on
    // the server takes a moment.
    for (const { id } of empty) this.devices.groups.remove(String(id))
    for (const { id } of empty) {
      await this.deleteGroup(id).catch(error => AppLogger.d(`Failed to delete a duplicate group: ${error}`))
    }
  }

  #findByName(name: string): CameraGroupModel | undefined {
    return this.devices.groups.records.value?.find(group => group.name === name)
  }

  #change(id: number, change: (group: CameraGroupModel) => Partial<CameraGroupModel>): void {
    this.devices.groups.change(String(id), change)
  }

  /** Sends a change of a group. If the server refuses it, reloads the groups: another phone may have deleted this one. */
  async #sendChange(id: number, action: string, operation: ApiCall<void>): Promise<void> {
    const find = () => this.devices.groups.find(String(id))
    const group = find()
    try {
      await this.#send(action, operation)
    } catch (error) {
      if (!AppFailure.from(error).isRefused) throw error
      await this.getGroups().catch(reason => AppLogger.d(`Failed to reload the groups after a refusal: ${reason}`))
      if (!group || find()) throw error
      const explanation = texts.groupDeleted(group.name)
      throw new AppFailure('refused', 'The group no longer exists', { cause: error, explanation })
    }
  }

  async #send(action: string, operation: ApiCall<void>): Promise<void> {
    try {
      await this.cloud.send(operation)
    } catch (error) {
      AppLogger.d(`Failed to ${action}, errorCode: ${AppFailure.from(error).code ?? 'error'}`)
      throw error
    }
  }
}
