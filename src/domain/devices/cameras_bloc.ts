import { BehaviorSubject, combineLatest } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { DisposableResources } from '../../kernel/disposables'
import { Feedback } from '../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import { type Loadable, type ObservableValue, withStoredData } from '../../kernel/state'
import { type AppCameraModel, hasReportedStatus } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { combineCamerasAndGroups, type GroupContainer, toggleCameraGroupSelection } from './cameras_and_selected_groups'
import { CamerasUseCase } from './cameras_use_case'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/**
 * When the server refuses several requests within this time, the devices are reloaded only once. Keep it short: the
 * owner of shared devices may change the rights to one after the other.
 */
const sameRefusalMs = 2000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  cameras: get(CamerasUseCase),
  devices: get(LocalCamerasUseCase),
  feedback: get(Feedback),
  channel: get(ChannelProvider),
  push: get(PushNotificationService),
})

/** Loads the user's devices, and publishes them with their groups to the whole app. */
export class CamerasBloc {
  static readonly provided = provideWhileSignedIn(get => new CamerasBloc(dependenciesOf(get)))

  readonly #container = new BehaviorSubject<Loadable<GroupContainer>>({ status: 'loading' })
  readonly #selected = new BehaviorSubject<readonly number[]>([])
  readonly #disposables = new DisposableResources()
  readonly #closed = new AbortController()
  /**
   * Updates the devices with their details. The devices themselves are in `container`, with the user's changes. Call
   * `outdate` when the photos on their cards may have changed.
   */
  readonly request = new ServerData<void>(signal => this.#loadAll(signal), {
    freshForMs: 60_000,
    onError: failure => AppLogger.e('Failed to refresh data- Camera bloc - refresh', failure),
  })
  /** Updates the devices without their details. */
  readonly #records = new ServerData<unknown>(signal => this.services.cameras.loadRecords(signal), {
    freshForMs: sameRefusalMs,
  })
  /** Whether the user knows that the last request has failed. It's here because the list's page may be closed meanwhile. */
  isFailureReported = false

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(() => this.#closed.abort())
    this.#disposables.add(this.request)
    this.#disposables.add(this.#records)
    const lists = [
      services.devices.cameras.records,
      services.devices.groups.records,
      this.#selected,
      this.request.changes,
    ] as const
    this.#disposables.add(combineLatest(lists).subscribe(() => this.#publish()))
    this.#disposables.add(
      services.channel.addHandler({
        method: 'refreshCameras',
        handle: id => void (id === undefined ? this.request.refresh() : this.refreshItem(id)),
      }),
    )
    // Most notifications are about new photos, which the device cards show.
    this.#disposables.add(services.push.received.subscribe(() => this.request.outdate()))
    // Open pages then notice that a device was removed, or that the user has lost the right to it.
    this.#disposables.add(services.cloud.deviceRefusals.subscribe(() => void this.#records.load()))
  }

  /** The devices and groups for display. If loading fails, the previous data stays. */
  get container(): ObservableValue<Loadable<GroupContainer>> {
    return this.#container
  }

  /**
   * Refreshes one device, and resolves to true. If that fails, or the device is gone, reloads the whole list instead, and
   * resolves to false.
   */
  async refreshItem(id: string): Promise<boolean> {
    const isNew = this.services.devices.cameras.find(id) === undefined
    try {
      if ((await this.services.cameras.loadOne(id, this.#closed.signal)) === 'found') {
        // The response for a single new device doesn't contain its position in the list.
        if (isNew) void this.#records.reload()
        return true
      }
    } catch (error) {
      AppLogger.d(`Failed to refresh a camera: ${error}`)
    }
    await this.request.reload()
    return false
  }

  /**
   * Returns the device with its status, which is loaded first if it's missing. If that fails, or if the device has never
   * synced, the user sees a message, and the method returns undefined. Call this before a decision that depends on the
   * device's battery or firmware.
   */
  async getWithStatus(device: AppCameraModel): Promise<AppCameraModel | undefined> {
    const findCurrent = () => this.services.devices.cameras.find(device.id) ?? device
    if (hasReportedStatus(findCurrent())) return findCurrent()
    let isRefreshed: boolean
    try {
      isRefreshed = await this.services.feedback.whileLoading(this.refreshItem(device.id))
    } catch {
      // The user has stopped waiting.
      return undefined
    }
    const current = findCurrent()
    if (hasReportedStatus(current)) return current
    const message = isRefreshed && current.statusIs === 'known' ? texts.notSynced : texts.statusMissing
    this.services.feedback.showMessage(message(device.name), { type: 'error' })
    return undefined
  }

  /** Selects or deselects a group. Without a group, all devices are shown. */
  selectGroup(group?: CameraGroupModel): void {
    const { data } = this.#container.value
    if (data) this.#selected.next(toggleCameraGroupSelection(data, group).selectedGroups.map(({ id }) => id))
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  async #loadAll(signal: AbortSignal): Promise<void> {
    try {
      await this.services.cameras.load(signal)
    } catch (error) {
      // Without a connection, the request fails before the cached devices have been read. Wait for these devices, so
      // that the app shows them instead of only an error.
      await this.services.devices.restored
      throw error
    }
  }

  #publish(): void {
    if (this.request.value.status !== 'failed') this.isFailureReported = false
    const cameras = this.services.devices.cameras.records.value
    const data =
      cameras && combineCamerasAndGroups(cameras, this.services.devices.groups.records.value, this.#selected.value)
    this.#container.next(withStoredData(this.request.value, data))
  }
}
