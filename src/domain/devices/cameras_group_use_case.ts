import { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import {
  addDevicesToGroup,
  createGroup,
  deleteGroup,
  getGroups,
  removeDevicesFromGroup,
  renameGroup,
  setGroupDevicesOrder,
  setGroupsOrder,
} from '../../cloud/operations/sharing'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** Brings the groups into the app's list. Their order is the one in which they show everywhere. */
export async function bringGroups(
  cloud: CloudProvider,
  local: LocalCamerasUseCase,
  signal?: AbortSignal,
): Promise<void> {
  const answer = local.groups.ask()
  const groups = await cloud.send(getGroups(), { signal })
  if (signal?.aborted) return
  const byId = new Map(groups.map(group => [String(group.id), group]))
  answer.putAll([...byId.keys()], id => byId.get(id) as CameraGroupModel)
}

/** Reads and changes the user's groups. What the cloud has taken shows everywhere at once. */
export class CamerasGroupUseCase {
  static readonly provided = inHome(get => new CamerasGroupUseCase(get(CloudProvider), get(LocalCamerasUseCase)))

  /** Names of groups that were just made. */
  readonly #made = new Set<string>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
  ) {}

  async getGroups(): Promise<void> {
    await bringGroups(this.cloud, this.local)
    await this.#removeTwins()
  }

  /**
   * Makes it unless there is one of that name: an earlier try may have, and the answer been lost. Only the cloud knows its
   * number: ask for the groups afterwards.
   */
  async createGroup(name: string): Promise<void> {
    await this.getGroups()
    if (this.#named(name)) return
    await this.#send('add group', createGroup(name))
    this.#made.add(name)
  }

  async renameGroup(id: number, name: string): Promise<void> {
    await this.#send(`update group name ${id}`, renameGroup(id, name))
    this.#change(id, () => ({ name }))
  }

  async deleteGroup(id: number): Promise<void> {
    try {
      await this.#send(`delete group ${id}`, deleteGroup(id))
      this.local.groups.remove(String(id))
    } catch (error) {
      if (AppFailure.from(error).kind !== 'refused') throw error
      // It may have gone with an earlier try whose answer was lost.
      await this.getGroups()
      if (this.local.groups.find(String(id))) throw error
    }
  }

  async addDevicesToGroup(id: number, added: readonly string[]): Promise<void> {
    await this.#send(`add device to group ${id}`, addDevicesToGroup(id, added))
    this.#change(id, ({ devices }) => ({ devices: [...new Set([...devices, ...added])] }))
  }

  /** Puts a device into the group of that name, which is made when there is none. */
  async addToGroupNamed(name: string, device: string): Promise<void> {
    if (!this.#named(name)) {
      await this.createGroup(name)
      await this.getGroups()
    }
    const group = this.#named(name)
    if (!group) throw new AppFailure('unreadable', 'The new group is missing')
    await this.addDevicesToGroup(group.id, [device])
  }

  async removeDevicesFromGroup(id: number, removed: readonly string[]): Promise<void> {
    await this.#send(`remove device from group ${id}`, removeDevicesFromGroup(id, removed))
    this.#change(id, ({ devices }) => ({ devices: devices.filter(device => !removed.includes(device)) }))
  }

  /** Puts in and takes out until the group holds the `chosen` ones. Devices that weren't `offered` stay as they are. */
  async updateCameras(id: number, chosen: readonly string[], offered: readonly string[]): Promise<void> {
    const held = this.local.groups.find(String(id))?.devices ?? []
    const added = chosen.filter(device => !held.includes(device))
    const removed = held.filter(device => offered.includes(device) && !chosen.includes(device))
    const outcomes = await Promise.allSettled([
      ...(added.length > 0 ? [this.addDevicesToGroup(id, added)] : []),
      ...(removed.length > 0 ? [this.removeDevicesFromGroup(id, removed)] : []),
    ])
    // The cloud decides where new ones stand.
    await this.getGroups().catch(error => AppLogger.d(`No groups after a change: ${error}`))
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason
  }

  setGroupDevicesOrder(id: number, devices: readonly string[]): Promise<void> {
    return this.#send(`set devices order for group ${id}`, setGroupDevicesOrder(id, devices))
  }

  setGroupsOrder(ids: readonly number[]): Promise<void> {
    return this.#send('set order groups', setGroupsOrder(ids))
  }

  /** Browsers send again by themselves what breaks off before its answer: then a new group is there twice. */
  async #removeTwins(): Promise<void> {
    const groups = this.local.groups.records.value ?? []
    const twins = [...this.#made].flatMap(made => groups.filter(({ name }) => name === made).slice(1))
    this.#made.clear()
    const empty = twins.filter(({ devices }) => devices.length === 0)
    // Before anybody sees them.
    for (const { id } of empty) this.local.groups.remove(String(id))
    for (const { id } of empty) {
      await this.deleteGroup(id).catch(error => AppLogger.d(`A twin stays: ${error}`))
    }
  }

  #named(name: string): CameraGroupModel | undefined {
    return this.local.groups.records.value?.find(group => group.name === name)
  }

  #change(id: number, change: (group: CameraGroupModel) => Partial<CameraGroupModel>): void {
    this.local.groups.change(String(id), change)
  }

  async #send(what: string, operation: Operation<void>): Promise<void> {
    try {
      await this.cloud.send(operation)
    } catch (error) {
      AppLogger.d(`Failed to ${what}, errorCode: ${AppFailure.from(error).code ?? 'error'}`)
      throw error
    }
  }
}
