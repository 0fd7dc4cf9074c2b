import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import {
  type ChangedDeviceDetails,
  DeviceDetailsChangeUseCase,
} from '../../domain/devices/device_details_change_use_case'
import {
  type CameraSettingsModel,
  MulticamUseCase,
  type SettingCopyTargets,
} from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { DeviceChangeQueue } from '../../domain/devices/settings/device_change_queue'
import { DeviceDetailsChangeQueue } from '../../domain/devices/settings/device_details_change_queue'
import { resolveIncompatibleSettings } from '../../domain/devices/settings/setting_options'
import { combineDeviceWithSettings, type Settings } from '../../domain/devices/settings/settings'
import { SettingsChangeQueue } from '../../domain/devices/settings/settings_change_queue'
import type { DeviceSettingKey, SettingsModel, StatusSettingsModel } from '../../domain/devices/settings/settings_model'
import { settingsNotSavedTexts } from '../../domain/devices/settings/settings_not_saved_texts'
import { SettingsUseCase } from '../../domain/devices/settings/settings_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { Poller } from '../../kernel/poller'
import type { DependencyGetter } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { waitMilliseconds } from '../../utils/wait_milliseconds'

export interface DeviceSettingsAndUnappliedChanges extends StatusSettingsModel {
  /** Settings whose last change the device didn't accept. */
  readonly refused: readonly DeviceSettingKey[]
  /** Settings whose last change couldn't be sent yet. The phone stores these changes until there is a connection. */
  readonly unsent: readonly DeviceSettingKey[]
}

/** The result of copying a setting to other cameras. */
export interface CopySettingResult {
  readonly refused: readonly CameraSettingsModel[]
  /** Whether the change waits on the phone for a connection. It's sent automatically. */
  readonly isWaiting: boolean
}

const pollIntervalMs = 5000
/** How long to poll after a change. If the device hasn't synced by then, its next sync can be hours away. */
const pollLimitMs = 300_000
/** Delay of the request for the latest firmware version, since the settings are more important. */
const firmwareDelayMs = 100

const dependenciesOf = (get: DependencyGetter) => ({
  useCase: get(SettingsUseCase),
  queue: get(DeviceChangeQueue),
  settingsChanges: get(SettingsChangeQueue),
  detailsChanges: get(DeviceDetailsChangeQueue),
  multicam: get(MulticamUseCase),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasUseCase),
  details: get(DeviceDetailsChangeUseCase),
  feedback: get(Feedback),
})

/** State of the settings page: a device and its settings. */
export class SettingsBloc {
  static readonly make = (camera: AppCameraModel) => (get: DependencyGetter) =>
    new SettingsBloc(dependenciesOf(get), camera)

  /** Text fields whose current text isn't saved: it's invalid, or the name of a group that the user hasn't added yet. */
  readonly unsavedFields = new Set<object>()
  /** The typed name of a new group. Kept here because the tab with its field is removed while another tab is open. */
  readonly newGroupName = new BehaviorSubject('')
  readonly #camera: BehaviorSubject<AppCameraModel>
  readonly #settings = new BehaviorSubject<DeviceSettingsAndUnappliedChanges | undefined>(undefined)
  /** Updates the settings, which are in `settings` with the changes that the device hasn't received yet. */
  readonly request = new ServerData(signal => this.#load(signal))
  readonly hopperSize = new ServerData(signal => this.#fetchHopperSize(signal))
  /**
   * The user's other cameras, which a value may be copied to. Not disposed with the page, because the message that offers
   * to copy a setting may still be visible.
   */
  readonly candidates = new ServerData<readonly CameraSettingsModel[]>(
    () => this.services.multicam.getDeviceListSettings(this.#camera.value),
    { freshForMs: 60_000 },
  )
  readonly #disposables = new DisposableResources()
  readonly #unsentDetails: BehaviorSubject<ChangedDeviceDetails>
  readonly #closed = new AbortController()
  #refused: readonly DeviceSettingKey[] = []
  readonly #storedSettingsRead: Promise<void>

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    camera: AppCameraModel,
  ) {
    const { useCase, queue, detailsChanges, devices } = services
    this.#camera = new BehaviorSubject(devices.cameras.find(camera.id) ?? camera)
    this.#disposables.add(() => this.#closed.abort())
    this.#disposables.add(this.request)
    this.#disposables.add(this.hopperSize)
    this.#disposables.add(
      devices.cameras.records.subscribe(() => {
        const previous = this.#camera.value
        const current = devices.cameras.find(camera.id)
        if (!current || current === previous) return
        this.#camera.next(current)
        // Reload the settings after a firmware update, since the firmware determines which ones are available.
        if (current.firmware !== previous.firmware) void this.request.reload()
      }),
    )
    this.#unsentDetails = new BehaviorSubject(detailsChanges.getUnsent(camera.id))
    this.#disposables.add(
      queue.pending.subscribe(() => {
        this.#show()
        const previous = this.#unsentDetails.value
        const unsent = detailsChanges.getUnsent(camera.id)
        if (isDeepEqual(unsent, previous)) return
        this.#unsentDetails.next(unsent)
        // The server may have refused the change, because somebody else has entered another size.
        if (previous.hopperSize !== undefined && unsent.hopperSize === undefined) void this.hopperSize.reload()
      }),
    )
    this.#storedSettingsRead = useCase.loadCached(camera.id).then(() => this.#show())
    void waitMilliseconds(firmwareDelayMs).then(() => useCase.loadFirmware(camera, this.#closed.signal))
  }

  get camera(): ObservableValue<AppCameraModel> {
    return this.#camera
  }

  /** The settings, including changes that the device hasn't received yet. */
  get settings(): ObservableValue<DeviceSettingsAndUnappliedChanges | undefined> {
    return this.#settings
  }

  /** Changes to the device's details, such as its name or location, that the phone couldn't send yet. */
  get unsentDetails(): ObservableValue<ChangedDeviceDetails> {
    return this.#unsentDetails
  }

  get canCopy(): boolean {
    const camera = this.#camera.value
    return this.services.multicam.canCopyFrom(camera) && this.services.multicam.getCopySources(camera).length > 0
  }

  /**
   * While changed settings are pending, reloads them regularly to show when the device has applied the changes.
   * Returns a function that stops this.
   */
  readonly startPolling = (): (() => void) => {
    const poller = new Poller(pollIntervalMs, async () => {
      const settings = this.#settings.value
      if (settings?.status === 'pending' && Date.now() - settings.timestampMs < pollLimitMs) await this.request.load()
      return 'again'
    })
    poller.start()
    return () => poller.dispose()
  }

  /**
   * Saves changed settings. Resolves when the server has accepted the change, or when the phone has stored the change
   * to send it later.
   */
  save(change: SettingsModel): Promise<void> {
    return this.#reportFailureIfClosed(async () => {
      const { isWaiting } = await this.services.settingsChanges.save(this.#camera.value, change)
      this.#refused = this.#refused.filter(member => !(member in change))
      // Saving has also loaded the current settings, so no other request is needed to show them.
      const current = this.services.useCase.getCached(this.#camera.value.id)
      if (!isWaiting && current) this.request.set(current)
      this.#show()
    })
  }

  /** Like `save`, but for the device's details, such as its name or location. */
  saveDetails(change: ChangedDeviceDetails): Promise<void> {
    return this.#reportFailureIfClosed(async () => {
      await this.services.detailsChanges.save(this.#camera.value, change)
      if (change.hopperSize !== undefined) this.hopperSize.set(change.hopperSize)
    })
  }

  copyTargets(setting: Settings): SettingCopyTargets {
    const { settings } = this.#settings.value ?? {}
    const candidates = this.candidates.value.data
    if (!settings || !candidates) return { matching: [], excluded: [] }
    return this.services.multicam.copyTargets(setting, { camera: this.#camera.value, settings }, candidates)
  }

  async copy(change: SettingsModel, targets: readonly CameraSettingsModel[]): Promise<CopySettingResult> {
    const cameras = targets.map(({ camera }) => camera)
    const { refused, isWaiting } = await this.services.settingsChanges.copy(cameras, change)
    return { refused: this.#updateCandidates(targets, change, refused), isWaiting }
  }

  async copyTimeZone(name: string, targets: readonly CameraSettingsModel[]): Promise<CopySettingResult> {
    const cameras = targets.map(({ camera }) => camera)
    const { refused, isWaiting } = await this.services.detailsChanges.copy(cameras, { timezone: name })
    return { refused: this.#updateCandidates(targets, {}, refused), isWaiting }
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #updateCandidates(targets: readonly CameraSettingsModel[], change: SettingsModel, refused: readonly string[]) {
    const hasAccepted = ({ camera }: CameraSettingsModel) => !refused.includes(camera.id)
    const acceptedIds = new Set(targets.filter(hasAccepted).map(({ camera }) => camera.id))
    const { data } = this.candidates.value
    if (data) {
      const candidates = data.map(each => {
        if (!acceptedIds.has(each.camera.id)) return each
        const device = combineDeviceWithSettings(each.camera, each.settings)
        const camera = this.services.devices.cameras.find(each.camera.id) ?? each.camera
        return { camera, settings: { ...each.settings, ...resolveIncompatibleSettings(change, device) } }
      })
      this.candidates.set(candidates)
    }
    return targets.filter(each => !hasAccepted(each))
  }

  async #reportFailureIfClosed(change: () => Promise<void>): Promise<void> {
    try {
      await change()
    } catch (error) {
      if (this.#disposables.isClosed) {
        this.services.feedback.showFailure(error, settingsNotSavedTexts.notSaved([this.#camera.value.name]))
      } else if (AppFailure.from(error).kind === 'unclear') {
        // It's unknown whether the server has applied the change, so load the current values.
        void this.request.reload()
        void this.#refreshCamera()
      }
      throw error
    }
  }

  /** Loads the hopper size. If the user's own change is still unsent, returns that size, also after an error. */
  async #fetchHopperSize(signal: AbortSignal): Promise<number | undefined> {
    const unsent = () => this.#unsentDetails.value.hopperSize
    try {
      const loaded = await this.services.details.loadHopperSize(this.#camera.value, signal)
      return unsent() ?? loaded
    } catch (error) {
      const unsentSize = unsent()
      if (unsentSize === undefined) throw error
      return unsentSize
    }
  }

  /** Reloads the device, since it may have synced and have new firmware. */
  async #refreshCamera(): Promise<void> {
    const { id } = this.#camera.value
    await this.services.cameras
      .loadOne(id, this.#closed.signal)
      .catch(error => AppLogger.d(`Failed to reload a device: ${error}`))
  }

  /** Shows the cached settings together with unsent changes. */
  #show(): void {
    const camera = this.#camera.value
    const cached = this.services.useCase.getCached(camera.id)
    this.#settings.next(
      cached && {
        ...cached,
        ...this.services.settingsChanges.withPendingChanges(camera, cached.settings),
        refused: this.#refused,
      },
    )
  }

  async #load(signal: AbortSignal): Promise<StatusSettingsModel> {
    try {
      const loaded = await this.services.useCase.load(this.#camera.value)
      signal.throwIfAborted()
      const previous = this.#settings.value
      if (previous?.status === 'pending' && loaded.status === 'applied') void this.#refreshCamera()
      const isRefused = loaded.status === 'failed' && previous !== undefined
      this.#refused = isRefused ? [...new Set([...this.#refused, ...previous.onTheWay])] : []
      this.#show()
      return loaded
    } catch (error) {
      // Without a network, the request can fail before the stored settings are read. Wait for the stored settings, so
      // that the page shows them together with the error.
      await this.#storedSettingsRead
      const { data } = this.request.value
      // If the settings have loaded before, ignore the error: these requests are frequent, and a message would move the
      // settings each time.
      if (data) return data
      throw error
    }
  }
}
