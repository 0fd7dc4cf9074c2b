import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { type ChangedDeviceDetails, DeviceDetailsChangeUseCase } from '../device_details_change_use_case'
import { DeviceChangeQueue, type DeviceChangeResult } from './device_change_queue'
import type { DetailsChange, QueuedDeviceChange } from './queued_device_changes_db_provider'
import type { DeviceToConfigure } from './settings'

/**
 * Sends changes of devices' details, such as their name or location. Without a connection, they are sent later. Until
 * then, the whole app shows the changed details.
 */
export class DeviceDetailsChangeQueue {
  /** Get this instance when the home opens, so that the app shows unsent changes from before a restart. */
  static readonly provided = provideWhileSignedIn(
    get => new DeviceDetailsChangeQueue(get(DeviceChangeQueue), get(DeviceDetailsChangeUseCase)),
  )

  readonly #disposables = new DisposableResources()

  constructor(
    private readonly queue: DeviceChangeQueue,
    private readonly details: Pick<DeviceDetailsChangeUseCase, 'getShown' | 'setOverrides'>,
  ) {
    this.#disposables.add(queue.pending.subscribe(() => this.#overrideDetails()))
  }

  /** Changes a device's details. Resolves and rejects like `SettingsChangeQueue.save`. */
  async save(device: DeviceToConfigure, change: ChangedDeviceDetails): Promise<DeviceChangeResult> {
    const result = await this.copy([device], change)
    if (result.refused.length > 0) throw new AppFailure('refused', 'The server refused to change a device’s details')
    return result
  }

  /**
   * Like `save`, but for several devices. Resolves even if some of them refuse the change: the result contains their
   * IDs.
   */
  copy(devices: readonly DeviceToConfigure[], change: ChangedDeviceDetails): Promise<DeviceChangeResult> {
    const seenOf = (id: string) => [
      this.details.getShown(id),
      ...this.#pending.flatMap(({ content }) => (content.seen[id] ? [content.change, ...content.seen[id]] : [])),
    ]
    const seen = Object.fromEntries(devices.map(({ id }) => [id, seenOf(id)]))
    return this.queue.add({ devices, content: { kind: 'details', change, seen }, isCopy: devices.length > 1 }, true)
  }

  /** A device's changes that are still being sent in the background. */
  getUnsent(id: string): ChangedDeviceDetails {
    return combineChanges(id, this.#inBackground)
  }

  /** Like `getUnsent`, but includes changes that the user is still waiting for. */
  getPending(id: string): ChangedDeviceDetails {
    return combineChanges(id, this.#pending)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #pending(): readonly QueuedDeviceChange<DetailsChange>[] {
    return this.queue.pending.value.filter(isDetailsChange)
  }

  get #inBackground(): readonly QueuedDeviceChange<DetailsChange>[] {
    return this.#pending.filter(({ isInBackground }) => isInBackground)
  }

  #overrideDetails(): void {
    const ids = new Set(this.#inBackground.flatMap(({ devices }) => devices.map(({ id }) => id)))
    this.details.setOverrides(new Map([...ids].map(id => [id, this.getUnsent(id)])))
  }
}

const isDetailsChange = (queued: QueuedDeviceChange): queued is QueuedDeviceChange<DetailsChange> =>
  queued.content.kind === 'details'

const combineChanges = (id: string, changes: readonly QueuedDeviceChange<DetailsChange>[]): ChangedDeviceDetails =>
  Object.assign({}, ...changes.map(({ content }) => content.seen[id] && content.change))
