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
import { DeduplicatedRequest } from '../../kernel/deduplicated_request'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { loadData } from '../../kernel/load_data'
import { Poller } from '../../kernel/poller'
import type { DependencyGetter } from '../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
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
/** Delay of the first requests, so that cached settings are rendered before them. */
const firstRequestDelayMs = 100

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
  readonly #settings = new BehaviorSubject<Loadable<DeviceSettingsAndUnappliedChanges>>({ status: 'loading' })
  readonly #hopperSize = new BehaviorSubject<Loadable<number | undefined>>({ status: 'loading' })
  readonly #hopperSizeRequest = new DeduplicatedRequest(signal =>
    loadData(this.#hopperSize, signal, () => this.#fetchHopperSize(signal)),
  )
  readonly #candidates = new BehaviorSubject<Loadable<readonly CameraSettingsModel[]> | undefined>(undefined)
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
    const cachedSettings = useCase.getCached(camera.id)
    this.#disposables.add(() => this.#closed.abort())
    this.#disposables.add(this.#hopperSizeRequest)
    this.#disposables.add(
      devices.cameras.records.subscribe(() => {
        const previous = this.#camera.value
        const current = devices.cameras.find(camera.id)
        if (!current || current === previous) return
        this.#camera.next(current)
        // Reload the settings after a firmware update, since the firmware determines which ones are available.
        if (current.firmware !== previous.firmware) void this.#load()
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
        if (previous.hopperSize !== undefined && unsent.hopperSize === undefined) void this.loadHopperSize()
      }),
    )
    this.#storedSettingsRead = useCase.loadCached(camera.id).then(() => this.#show())
    const initialDelay = waitMilliseconds(cachedSettings ? firstRequestDelayMs : 0)
    void initialDelay.then(() => this.#load())
    void initialDelay.then(() => this.services.useCase.loadFirmware(camera, this.#closed.signal))
    if (deviceTypeOf(camera.model) === 'feeder') void initialDelay.then(this.loadHopperSize)
  }

  get camera(): ObservableValue<AppCameraModel> {
    return this.#camera
  }

  /** The settings, including changes that the device hasn't received yet. */
  get settings(): ObservableValue<Loadable<DeviceSettingsAndUnappliedChanges>> {
    return this.#settings
  }

  /** Changes to the device's details, such as its name or location, that the phone couldn't send yet. */
  get unsentDetails(): ObservableValue<ChangedDeviceDetails> {
    return this.#unsentDetails
  }

  get hopperSize(): ObservableValue<Loadable<number | undefined>> {
    return this.#hopperSize
  }

  /** The user's other cameras, which a value may be copied to. Undefined until they are first needed. */
  get candidates(): ObservableValue<Loadable<readonly CameraSettingsModel[]> | undefined> {
    return this.#candidates
  }

  get canCopy(): boolean {
    const camera = this.#camera.value
    return this.services.multicam.canCopyFrom(camera) && this.services.multicam.getCopySources(camera).length > 0
  }

  reload(): Promise<void> {
    return this.#load()
  }

  /**
   * While changed settings are pending, reloads them regularly to show when the device has applied the changes.
   * Returns a function that stops this.
   */
  readonly startPolling = (): (() => void) => {
    const poller = new Poller(pollIntervalMs, async () => {
      const { data } = this.#settings.value
      if (data?.status === 'pending' && Date.now() - data.timestampMs < pollLimitMs) await this.#load()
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
      this.#show(isWaiting ? undefined : createLoadedState(undefined))
    })
  }

  /** Like `save`, but for the device's details, such as its name or location. */
  saveDetails(change: ChangedDeviceDetails): Promise<void> {
    return this.#reportFailureIfClosed(async () => {
      await this.services.detailsChanges.save(this.#camera.value, change)
      if (change.hopperSize !== undefined) this.#hopperSize.next(createLoadedState(change.hopperSize))
    })
  }

  readonly loadHopperSize = (): Promise<void> => this.#hopperSizeRequest.run('after')

  /**
   * Loads the cameras that a setting can be copied to. Also works after the page is closed, because the message that
   * offers to copy the setting may still be visible.
   */
  readonly loadCandidates = async (): Promise<void> => {
    const previous = this.#candidates.value
    this.#candidates.next(createLoadingState(previous))
    try {
      const found = await this.services.multicam.getDeviceListSettings(this.#camera.value)
      this.#candidates.next(createLoadedState(found))
    } catch (error) {
      this.#candidates.next(createLoadFailedState(AppFailure.from(error), previous))
    }
  }

  copyTargets(setting: Settings): SettingCopyTargets {
    const { data } = this.#settings.value
    const candidates = this.#candidates.value?.data
    if (!data || !candidates) return { matching: [], excluded: [] }
    return this.services.multicam.copyTargets(
      setting,
      { camera: this.#camera.value, settings: data.settings },
      candidates,
    )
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
    const { value } = this.#candidates
    if (value?.data) {
      const candidates = value.data.map(each => {
        if (!acceptedIds.has(each.camera.id)) return each
        const device = combineDeviceWithSettings(each.camera, each.settings)
        const camera = this.services.devices.cameras.find(each.camera.id) ?? each.camera
        return { camera, settings: { ...each.settings, ...resolveIncompatibleSettings(change, device) } }
      })
      this.#candidates.next(createLoadedState(candidates))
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
        void this.#load()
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
  #show(current: Loadable<unknown> = this.#settings.value): void {
    const camera = this.#camera.value
    const cached = this.services.useCase.getCached(camera.id)
    const data = cached && {
      ...cached,
      ...this.services.settingsChanges.withPendingChanges(camera, cached.settings),
      refused: this.#refused,
    }
    if (current.status === 'failed') this.#settings.next({ status: 'failed', error: current.error, data })
    else if (current.status === 'ready' && data) this.#settings.next(createLoadedState(data))
    else this.#settings.next({ status: 'loading', data })
  }

  async #load(): Promise<void> {
    if (this.#settings.value.status === 'failed') this.#show({ status: 'loading' })
    try {
      const loaded = await this.services.useCase.load(this.#camera.value)
      const { data } = this.#settings.value
      if (data?.status === 'pending' && loaded.status === 'applied') void this.#refreshCamera()
      const isRefused = loaded.status === 'failed' && data !== undefined
      this.#refused = isRefused ? [...new Set([...this.#refused, ...data.onTheWay])] : []
      this.#show(createLoadedState(undefined))
    } catch (error) {
      // Without a network, the request can fail before the stored settings are read. Wait for the stored settings, so
      // that the page shows them together with the error.
      await this.#storedSettingsRead
      // If settings are already shown, ignore the error.
      if (this.#settings.value.status !== 'ready') this.#show(createLoadFailedState(AppFailure.from(error)))
    }
  }
}
