import {
  getDeviceSettings,
  getSettingsOfMultipleDevices,
  setDeviceSettings,
  setSettingsOfMultipleDevices,
} from '../../../cloud/api_calls/device_settings'
import { getFirmware } from '../../../cloud/api_calls/firmware_updates'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { type AppCameraModel, getCameraFieldsFromActivity } from '../../../models/camera/app_camera_model'
import type { DeviceSettingsAndAppliedState } from '../../../models/camera/device_settings_from_server'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { LocalCamerasUseCase } from '../stored_on_phone/local_cameras_use_case'
import { DeviceSettingsDbProvider } from './device_settings_db_provider'
import type { QueuedDeviceChange, SettingsChange } from './queued_device_changes_db_provider'
import { resolveIncompatibleSettings } from './setting_options'
import { combineDeviceWithSettings, type DeviceToConfigure } from './settings'
import {
  createSettingsUpdateRequest,
  type DeviceSettingKey,
  getDefinedSettingKeys,
  isChangeUnsafeToRepeat,
  parseSettingsWithoutDefaults,
  type SettingsModel,
  type StatusSettingsModel,
} from './settings_model'
import { parseAndSanitizeDeviceSettings } from './settings_validation'

/** Loads and changes the settings of devices. */
export class SettingsUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new SettingsUseCase(get(CloudProvider), get(DeviceSettingsDbProvider), get(LocalCamerasUseCase)),
  )

  /** The settings that were last loaded, sent or read from the phone, by device ID. */
  readonly #cached = new Map<string, StatusSettingsModel>()
  /**
   * How often each device's settings were changed. If the number has increased during a request, the response is
   * outdated.
   */
  readonly #changeCounts = new Map<string, number>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly storedSettings: DeviceSettingsDbProvider,
    private readonly devices: LocalCamerasUseCase,
  ) {}

  /** The cached settings, if they are already in memory. */
  getCached(id: string): StatusSettingsModel | undefined {
    return this.#cached.get(id)
  }

  async loadCached(id: string): Promise<StatusSettingsModel | undefined> {
    const stored = this.#cached.get(id) ?? (await this.storedSettings.find(id).catch(() => undefined))
    // Newer settings may have been loaded meanwhile, and must not be overwritten.
    if (stored && !this.#cached.has(id)) this.#cached.set(id, stored)
    return this.#cached.get(id)
  }

  async load(camera: DeviceToConfigure): Promise<StatusSettingsModel> {
    const { id } = camera
    const changes = this.#changeCounts.get(id)
    const loaded = parseAndSanitizeDeviceSettings(camera, await this.cloud.send(getDeviceSettings(id)))
    // The settings were changed after this request had started, so its response is outdated.
    if (changes !== this.#changeCounts.get(id)) return this.#cached.get(id) ?? loaded
    void this.#cache(id, loaded)
    return loaded
  }

  /**
   * Sends a change to the server, which passes it on to the devices. The change is applied to the server's current
   * settings, so that it doesn't undo changes by others. Resolves to the IDs of the devices for which the change wasn't
   * accepted. Only `DeviceChangeQueue` calls this method.
   */
  async change({
    devices,
    change,
    isCopy,
    seen,
  }: Pick<QueuedDeviceChange, 'devices' | 'isCopy'> & Omit<SettingsChange, 'kind'>): Promise<readonly string[]> {
    const ids = devices.map(({ id }) => id)
    const valuesById = await this.#loadValues(ids, isCopy)
    const prepared = new Map<string, PreparedChange>()
    const rejected = ids.filter(id => !valuesById.has(id))
    for (const device of devices.filter(({ id }) => valuesById.has(id))) {
      const values = valuesById.get(device.id)
      const current = parseAndSanitizeDeviceSettings(device, values)
      // If the server already has the change, only send it again if the device has failed to apply it.
      if (isApplied(change, values) && values?.status !== 'failed') void this.#cache(device.id, current)
      // Somebody else may have changed the same settings in the meantime. Keep their values and reject this change.
      else if (isChangedSince(change, current.settings, seen[device.id])) {
        rejected.push(device.id)
        void this.#cache(device.id, current)
      } else prepared.set(device.id, prepareChange(device, current, values, change))
    }
    return prepared.size > 0 ? [...rejected, ...(await this.#send(prepared, isCopy))] : rejected
  }

  async #loadValues(
    ids: readonly string[],
    isCopy: boolean,
  ): Promise<ReadonlyMap<string | undefined, DeviceSettingsAndAppliedState | undefined>> {
    if (isCopy) return this.cloud.send(getSettingsOfMultipleDevices(ids))
    return new Map(await Promise.all(ids.map(async id => [id, await this.cloud.send(getDeviceSettings(id))] as const)))
  }

  async #send(prepared: ReadonlyMap<string, PreparedChange>, isCopy: boolean): Promise<readonly string[]> {
    const nowMs = Date.now()
    const requests = [...prepared].map(([id, { request, change }]) => {
      // Whether the server has received the change. The server removes a one-time action once the device has executed
      // it. So newer settings without the action also prove that it was received.
      const isAppliedOrDone = (values: DeviceSettingsAndAppliedState | undefined) =>
        isApplied(change, values) ||
        (isChangeUnsafeToRepeat(change) && values !== undefined && values.timestampMs >= nowMs)
      return [id, { settings: request, isThere: isAppliedOrDone }] as const
    })
    const refused = isCopy
      ? ((await this.cloud.send(setSettingsOfMultipleDevices(new Map(requests), nowMs))) ?? [])
      : []
    if (!isCopy)
      await Promise.all(requests.map(([id, request]) => this.cloud.send(setDeviceSettings(id, request, nowMs))))
    const accepted = [...prepared].filter(([id]) => !refused.includes(id))
    for (const [id, { settings }] of accepted) {
      this.#changeCounts.set(id, (this.#changeCounts.get(id) ?? 0) + 1)
      void this.#cache(id, { ...settings, timestampMs: nowMs })
    }
    // Update the app's device list, so that all pages show immediately that photo and video requests are being turned
    // on. Otherwise, the pages would only show this after the device's next sync.
    const enabling = accepted.filter(
      ([, { settings }]) => settings.settings.onDemand && settings.onTheWay.includes('onDemand'),
    )
    this.devices.cameras.changeAll(
      enabling.map(([id]) => id),
      toPending,
    )
    return refused
  }

  /**
   * Loads the latest available firmware version for a device. Never rejects, because the settings can also be shown
   * without this information.
   */
  async loadFirmware({ id, modelName = '', imei }: AppCameraModel, signal?: AbortSignal): Promise<void> {
    try {
      const lastAvailableFirmware = await this.cloud.send(getFirmware(modelName, imei), { signal })
      this.devices.cameras.change(id, () => ({ lastAvailableFirmware }))
    } catch (error) {
      const { code } = AppFailure.from(error)
      AppLogger.d(`Failed to load the latest firmware version: ${code ?? error}`)
      if (code === 'FirmwareNotFound') this.devices.cameras.change(id, () => ({ lastAvailableFirmware: undefined }))
    }
  }

  async #cache(id: string, settings: StatusSettingsModel): Promise<void> {
    this.#cached.set(id, settings)
    await this.storedSettings.put(id, settings)
  }
}

/** A change applied to a device's settings: the resulting settings, and the request. */
interface PreparedChange {
  readonly settings: StatusSettingsModel
  /** The user's change, together with other changes that it requires. */
  readonly change: SettingsModel
  readonly request: Readonly<Record<string, unknown>>
}

function prepareChange(
  device: DeviceToConfigure,
  current: StatusSettingsModel,
  values: DeviceSettingsAndAppliedState | undefined,
  change: SettingsModel,
): PreparedChange {
  const fullChange = resolveIncompatibleSettings(change, combineDeviceWithSettings(device, current.settings))
  return {
    settings: {
      ...current,
      settings: { ...current.settings, ...fullChange },
      status: 'pending',
      onTheWay: [...new Set([...current.onTheWay, ...getDefinedSettingKeys(fullChange)])],
    },
    change: fullChange,
    request: createSettingsUpdateRequest(settingsIn(values), fullChange),
  }
}

const settingsIn = (values: DeviceSettingsAndAppliedState | undefined) =>
  parseSettingsWithoutDefaults(Object.fromEntries(values?.values ?? []))

/**
 * Whether the server has the change already: from an earlier request whose response was lost, or from somebody else.
 */
function isApplied(change: SettingsModel, values: DeviceSettingsAndAppliedState | undefined): boolean {
  const current = settingsIn(values)
  return getDefinedSettingKeys(change).every(member => isDeepEqual(current[member], change[member]))
}

/** Whether somebody else has changed one of the settings, to a value that the user neither chose nor saw. */
function isChangedSince(change: SettingsModel, current: SettingsModel, seen: readonly SettingsModel[] = []): boolean {
  const isExpected = (member: DeviceSettingKey) =>
    [change, ...seen].some(each => isDeepEqual(each[member], current[member]))
  return seen.length > 0 && !getDefinedSettingKeys(change).every(isExpected)
}

const toPending = ({ onDemandState = 'off' }: AppCameraModel): Partial<AppCameraModel> =>
  onDemandState === 'off' ? getCameraFieldsFromActivity({ onDemandState: 'onDemandPending' }) : {}
