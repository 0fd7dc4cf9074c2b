import { provideWhileSignedIn } from '../../../kernel/scope'
import { DeviceChangeQueue, type DeviceChangeResult } from './device_change_queue'
import type { QueuedDeviceChange, SettingsChange } from './queued_device_changes_db_provider'
import { resolveIncompatibleSettings } from './setting_options'
import { combineDeviceWithSettings, type DeviceToConfigure } from './settings'
import {
  type DeviceSettingKey,
  getDefinedSettingKeys,
  isChangeUnsafeToRepeat,
  type SettingsModel,
} from './settings_model'
import { SettingsUseCase } from './settings_use_case'

/** Sends changes of device settings. Without a connection, they are sent later. */
export class SettingsChangeQueue {
  static readonly provided = provideWhileSignedIn(
    get => new SettingsChangeQueue(get(DeviceChangeQueue), get(SettingsUseCase)),
  )

  constructor(
    private readonly queue: DeviceChangeQueue,
    private readonly settings: Pick<SettingsUseCase, 'getCached'>,
  ) {}

  /**
   * Changes a device's settings. Resolves when the server has the change, or when the app continues to send it in the
   * background. Rejects if the server refuses the change. With `canWait: false`, the change is never sent later: if it
   * can't be sent now, the method rejects. That's the default for one-time actions, such as formatting the memory card.
   */
  save(
    device: DeviceToConfigure,
    change: SettingsModel,
    { canWait = !isChangeUnsafeToRepeat(change) } = {},
  ): Promise<DeviceChangeResult> {
    return this.queue.add({ devices: [device], content: this.#contentOf([device], change), isCopy: false }, canWait)
  }

  /**
   * Like `save`, but for several devices. Resolves even if some of them refuse the change: the result contains their
   * IDs.
   */
  copy(devices: readonly DeviceToConfigure[], change: SettingsModel): Promise<DeviceChangeResult> {
    const content = this.#contentOf(devices, change)
    return this.queue.add({ devices, content, isCopy: true }, !isChangeUnsafeToRepeat(change))
  }

  /**
   * Returns a device's settings with its pending changes applied. `unsent` are the changed settings that are still
   * being sent in the background.
   */
  withPendingChanges(
    device: DeviceToConfigure,
    settings: SettingsModel,
  ): { settings: SettingsModel; unsent: readonly DeviceSettingKey[] } {
    const unsent = this.#pendingFor(device).filter(({ isInBackground }) => isInBackground)
    return {
      settings: this.#settingsAfterEachChange(device, settings).at(-1) ?? settings,
      unsent: unsent.flatMap(({ content }) => getDefinedSettingKeys(content.change)),
    }
  }

  #contentOf(devices: readonly DeviceToConfigure[], change: SettingsModel): SettingsChange {
    const members = getDefinedSettingKeys(change)
    const partOf = (settings: SettingsModel) => Object.fromEntries(members.map(member => [member, settings[member]]))
    const seen = devices.flatMap(device => {
      const cached = this.settings.getCached(device.id)
      return cached ? [[device.id, this.#settingsAfterEachChange(device, cached.settings).map(partOf)] as const] : []
    })
    return { kind: 'settings', change, seen: Object.fromEntries(seen) }
  }

  /**
   * The pending changes of a device. Leaves out one-time actions, such as formatting the memory card, which aren't
   * shown until the server has them.
   */
  #pendingFor({ id }: DeviceToConfigure): readonly QueuedDeviceChange<SettingsChange>[] {
    return this.queue.pending.value
      .filter(isSettingsChange)
      .filter(
        ({ content, devices }) => !isChangeUnsafeToRepeat(content.change) && devices.some(device => device.id === id),
      )
  }

  /**
   * Returns the device's current settings, then its settings after the first pending change, after the second one, and
   * so on.
   */
  #settingsAfterEachChange(device: DeviceToConfigure, settings: SettingsModel): readonly SettingsModel[] {
    const steps = [settings]
    let latest = settings
    for (const { content } of this.#pendingFor(device)) {
      latest = { ...latest, ...resolveIncompatibleSettings(content.change, combineDeviceWithSettings(device, latest)) }
      steps.push(latest)
    }
    return steps
  }
}

const isSettingsChange = (queued: QueuedDeviceChange): queued is QueuedDeviceChange<SettingsChange> =>
  queued.content.kind === 'settings'
