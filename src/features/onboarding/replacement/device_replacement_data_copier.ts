import {
  getDeviceReplacement,
  type OldAndNewDeviceIds,
  setReplacementTransferFlags,
} from '../../../cloud/api_calls/device_replacement'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { DeviceDetailsChangeUseCase } from '../../../domain/devices/device_details_change_use_case'
import { SettingsChangeQueue } from '../../../domain/devices/settings/settings_change_queue'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Poller } from '../../../kernel/poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  canStartSettingsTransfer,
  type DeviceReplacementRecord,
  type DeviceReplacementStepResults,
  hasDeviceReplacementEnded,
} from '../../../models/camera/device_replacement'
import { hasValidLocation } from '../../../models/location_coordinates'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { PhoneNetworkStatus } from '../../../platform/network'
import { PreferenceStore } from '../../../storage/preference_store'
import {
  DeviceReplacementProgressStore,
  dismissedDeviceReplacementNotices,
} from '../card/device_replacement_progress_store'
import { CameraSettingsImporter } from '../setup/camera_settings_importer'
import { SettingsBeforeUserEditsStore } from './settings_before_user_edits_store'

/** The data that the app copies from the old device to the new one. The server moves everything else. */
export type CopiedDeviceDataKind = 'settings' | 'location'

const pollIntervalMs = 3000
const flagNames = { settings: 'isSettingsTransferred', location: 'isLocationTransferred' } as const

/** Whether the server has refused a request for a permanent reason, so that it's useless to try again. */
function isPermanentRefusal(error: unknown): boolean {
  const { kind, status = 0 } = AppFailure.from(error)
  return kind === 'refused' && status >= 400 && status < 500 && ![401, 408, 429].includes(status)
}

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasUseCase),
  cameraList: get(CamerasBloc),
  settings: get(SettingsUseCase),
  settingsChanges: get(SettingsChangeQueue),
  settingsImporter: get(CameraSettingsImporter),
  settingsBeforeEdits: get(SettingsBeforeUserEditsStore),
  details: get(DeviceDetailsChangeUseCase),
  progress: get(DeviceReplacementProgressStore),
  preferences: get(PreferenceStore),
  lifeCycle: get(AppLifeCycle),
  network: get(PhoneNetworkStatus),
})

/**
 * Polls the progress of device replacements, no matter which page is open. Copies the settings and the location to the
 * new device, because the server doesn't do that. Never overwrites what the user has changed on the new device. Don't
 * change the names at the beginning of the log messages: the support team searches for them.
 */
export class DeviceReplacementDataCopier {
  static readonly provided = provideWhileSignedIn(get => new DeviceReplacementDataCopier(dependenciesOf(get)))

  readonly #disposables = new DisposableResources()
  readonly #pollers = new Map<number, Poller>()
  readonly #sendingDismissals = new Set<number>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  begin(): void {
    const { records } = this.services.devices.cameras
    this.#disposables.add(records.subscribe(cameras => this.#pollReplacements(cameras ?? [])))
    this.#disposables.add(
      this.services.preferences.of(dismissedDeviceReplacementNotices).subscribe(() => this.#sendDismissals()),
    )
    this.#disposables.add(
      this.services.lifeCycle.state.subscribe(state => {
        if (state === 'resumed') this.#sendDismissals()
      }),
    )
    this.#disposables.add(
      this.services.network.isUp.subscribe(isUp => {
        if (isUp) this.#sendDismissals()
      }),
    )
  }

  /** Copies the settings or the location again when the user asks for it. Rejects if that fails. */
  async retry(part: CopiedDeviceDataKind, { id, activeDeviceReplacement: replacement }: AppCameraModel): Promise<void> {
    if (!replacement) return
    const pair = { newDevice: id, oldDevice: replacement.oldDevicePhysicalId }
    if (part === 'settings') await this.#copySettings(pair, replacement.deviceReplacementId)
    else await this.#copyLocation(pair)
    await this.setFlag(part, pair, true)
    await this.services.cameraList.refreshItem(id)
  }

  /**
   * Stores on the server whether the settings or the location were copied. Also call this if the user has entered them
   * manually.
   */
  async setFlag(part: CopiedDeviceDataKind, pair: OldAndNewDeviceIds, isDone: boolean): Promise<void> {
    await this.services.cloud.send(
      setReplacementTransferFlags(pair, { [flagNames[part]]: isDone } as DeviceReplacementStepResults),
    )
    // Update the app's copy of the replacement, too. Once a replacement has ended, the app no longer loads it from
    // the server.
    const { progress } = this.services
    for (const [id, record] of progress.records.value) {
      if (record.newPhysicalDeviceIdentifier === pair.newDevice)
        progress.setRecord(id, { ...record, [flagNames[part]]: isDone })
    }
  }

  dispose(): void {
    for (const poller of this.#pollers.values()) poller.dispose()
    this.#disposables.dispose()
  }

  #pollReplacements(cameras: readonly AppCameraModel[]): void {
    for (const { activeDeviceReplacement: replacement, isForeign } of cameras) {
      const id = replacement?.deviceReplacementId
      if (id === undefined || isForeign || this.services.progress.isDismissed(id)) continue
      const record = this.services.progress.records.value.get(id)
      // Once a device replacement has ended, its status isn't polled anymore. But if the list of cameras contains a
      // different status, the cached record is outdated, and polling continues.
      const isSettled = record && hasDeviceReplacementEnded(record) && record.status === replacement?.status
      if (isSettled) continue
      const poller = this.#pollers.get(id) ?? new Poller(pollIntervalMs, signal => this.#poll(id, signal))
      this.#pollers.set(id, poller)
      if (!poller.isRunning) poller.start('now')
    }
  }

  async #poll(id: number, signal: AbortSignal): Promise<'again' | 'done'> {
    if (this.services.lifeCycle.state.value !== 'resumed') return 'again'
    try {
      const record = await this.services.cloud.send(getDeviceReplacement(id), { signal })
      this.services.progress.setRecord(id, record)
      if (this.services.progress.isDismissed(id) || hasDeviceReplacementEnded(record)) return 'done'
      const { newPhysicalDeviceIdentifier: newDevice } = record
      if (record.status === 'onboardingCompleted' && newDevice)
        await this.services.settingsBeforeEdits.capture(id, record, await this.#deviceOf(newDevice))
      if (canStartSettingsTransfer(record)) await this.#copy(id, record)
    } catch (error) {
      AppLogger.w(`ReplacementPoller: poll failed for ${id}: ${error}`)
      if (isPermanentRefusal(error)) return 'done'
    }
    return 'again'
  }

  /**
   * Copies the settings and the location, unless that's done. Stores the results on the server for the user's other
   * phones.
   */
  async #copy(id: number, record: DeviceReplacementRecord): Promise<void> {
    const { newPhysicalDeviceIdentifier: newDevice, oldPhysicalDeviceIdentifier: oldDevice } = record
    if (!newDevice || !oldDevice) return
    const pair = { newDevice, oldDevice }
    const missing = (['settings', 'location'] as const).filter(part => record[flagNames[part]] === undefined)
    for (const part of missing) {
      const copying = part === 'settings' ? this.#copySettings(pair, id) : this.#copyLocation(pair)
      const isDone = await copying.then(
        () => true,
        error => {
          // After a connection failure, don't store a result. The next poll then tries to copy the data again.
          if (AppFailure.from(error).isConnectionFailure) throw error
          AppLogger.e(`ReplacementConfigImporter: ${part} import failed`, error)
          return false
        },
      )
      await this.setFlag(part, pair, isDone)
    }
    if (missing.length === 0) return
    // The old device's latest photos now belong to the new device, so reload both.
    await Promise.all([newDevice, oldDevice].map(each => this.services.cameraList.refreshItem(each)))
  }

  async #copyLocation({ newDevice, oldDevice }: OldAndNewDeviceIds): Promise<void> {
    const [oldCamera, newCamera] = [await this.#deviceOf(oldDevice), await this.#deviceOf(newDevice)]
    if (hasValidLocation(newCamera)) return
    if (!hasValidLocation(oldCamera)) throw new AppFailure('refused', 'The old device has no location')
    const coordinates = { lat: oldCamera.lat ?? 0, lon: oldCamera.lon ?? 0 }
    await this.services.details.save(newDevice, { coordinates, angle: oldCamera.rotateAngle })
  }

  /**
   * Copies the old device's settings to the new device. Keeps settings that the user has already changed on the new
   * device, even if these changes haven't been sent to the server yet.
   */
  async #copySettings({ newDevice, oldDevice }: OldAndNewDeviceIds, id: number | undefined): Promise<void> {
    const [oldCamera, newCamera] = [await this.#deviceOf(oldDevice), await this.#deviceOf(newDevice)]
    const { settings } = this.services
    const [oldSettings, newSettings] = [await settings.load(oldCamera), await settings.load(newCamera)]
    await this.services.settingsImporter.copySettings(
      { camera: oldCamera, settings: oldSettings.settings },
      {
        camera: newCamera,
        settings: this.services.settingsChanges.withPendingChanges(newCamera, newSettings.settings).settings,
      },
      this.services.settingsBeforeEdits.of(id, newCamera),
    )
  }

  async #deviceOf(id: string): Promise<AppCameraModel> {
    const device = await this.services.cameras.find(id)
    if (!device) throw new AppFailure('refused', 'One of the two devices no longer exists')
    return device
  }

  /**
   * If the user has dismissed the notice about a replacement, tells the server that the data was copied. Then the
   * user's other phones don't copy it either.
   */
  #sendDismissals(): void {
    const { preferences } = this.services
    for (const { id, newDevice, oldDevice, isTold } of preferences.of(dismissedDeviceReplacementNotices).value) {
      if (isTold || this.#sendingDismissals.has(id)) continue
      this.#sendingDismissals.add(id)
      const flags = { isSettingsTransferred: true, isLocationTransferred: true }
      this.services.cloud
        .send(setReplacementTransferFlags({ newDevice, oldDevice }, flags))
        .catch(error => {
          const logPrefix = 'ReplacementDismissUseCase: dismiss flag sync'
          if (!isPermanentRefusal(error)) {
            AppLogger.w(`${logPrefix} failed for ${id} (will retry on reconnect): ${error}`)
            throw error
          }
          AppLogger.w(`${logPrefix} rejected for ${id} (HTTP ${AppFailure.from(error).status}), dropping: ${error}`)
        })
        .then(() =>
          preferences.change(dismissedDeviceReplacementNotices, all =>
            all.map(each => (each.id === id ? { ...each, isTold: true } : each)),
          ),
        )
        // Ignore the failure. The app tells the server about the dismissed notice later, when it returns to the
        // foreground or is back online.
        .catch(() => {})
        .finally(() => this.#sendingDismissals.delete(id))
    }
  }
}
