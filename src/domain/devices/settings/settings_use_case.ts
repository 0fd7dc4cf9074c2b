import { CloudProvider } from '../../../cloud/cloud_provider'
import {
  getDeviceSettings,
  getFirmware,
  getHopperSize,
  setDeviceSettings,
  setHopperSize,
} from '../../../cloud/operations/device_settings'
import { syncDevice } from '../../../cloud/operations/devices'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ActionType, SyncContentModel } from '../../../models/camera/device_sync_model'
import { LocalCamerasUseCase } from '../local_cameras_use_case'
import { DeviceSettingsDbProvider } from './device_settings_db_provider'
import { defaultSettingsOf, settingFactoryOf } from './setting_factory'
import type { SettingDevice } from './settings'
import {
  type SettingsMember,
  type SettingsModel,
  type StatusSettingsModel,
  settingsRequest,
  statusSettingsFromValues,
} from './settings_model'
import { validateSettings } from './settings_validation'

/** What a device is, for the rules of its settings. */
export const settingDevice = ({ model, firmware }: AppCameraModel, settings: SettingsModel): SettingDevice => ({
  model,
  firmware,
  settings,
  factory: settingFactoryOf(model),
})

/** Reads and changes how devices are set, and what they are called. */
export class SettingsUseCase {
  static readonly provided = inHome(
    get => new SettingsUseCase(get(CloudProvider), get(DeviceSettingsDbProvider), get(LocalCamerasUseCase)),
  )

  /** What has been read once is there at once. */
  readonly #atHand = new Map<string, StatusSettingsModel>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: DeviceSettingsDbProvider,
    private readonly local: LocalCamerasUseCase,
  ) {}

  /** As the phone last knew them, for those who can't wait for what it keeps. */
  atHand(id: string): StatusSettingsModel | undefined {
    return this.#atHand.get(id)
  }

  /** As the phone last knew them. */
  async known(id: string): Promise<StatusSettingsModel | undefined> {
    const kept = this.#atHand.get(id) ?? (await this.store.find(id).catch(() => undefined))
    // Newer ones may have come meanwhile.
    if (kept && !this.#atHand.has(id)) this.#atHand.set(id, kept)
    return this.#atHand.get(id)
  }

  async load(camera: AppCameraModel): Promise<StatusSettingsModel> {
    const { id, model, firmware } = camera
    const values = await this.cloud.send(getDeviceSettings(id))
    const told = statusSettingsFromValues(values, defaultSettingsOf(settingFactoryOf(model)))
    const settings = validateSettings(told, model, firmware)
    void this.#keep(id, settings)
    return settings
  }

  /** Leaves the change for the device to take, and gives the settings as they will be then. */
  async update(
    { id }: AppCameraModel,
    former: StatusSettingsModel,
    change: SettingsModel,
  ): Promise<StatusSettingsModel> {
    const timestampMs = Date.now()
    await this.cloud.send(setDeviceSettings(id, settingsRequest(former.settings, change), timestampMs))
    const changed = Object.keys(change) as SettingsMember[]
    const settings: StatusSettingsModel = {
      settings: { ...former.settings, ...change },
      status: 'pending',
      timestampMs,
      onTheWay: [...new Set([...former.onTheWay, ...changed])],
    }
    void this.#keep(id, settings)
    return settings
  }

  /** A firmware that doesn't come is none: the device works without it. */
  async loadFirmware({ id, modelName = '', imei }: AppCameraModel, signal?: AbortSignal): Promise<void> {
    try {
      const lastAvailableFirmware = await this.cloud.send(getFirmware(modelName, imei), { signal })
      this.local.cameras.change(id, () => ({ lastAvailableFirmware }))
    } catch (error) {
      AppLogger.d(`No firmware: ${AppFailure.from(error).code ?? error}`)
    }
  }

  /** How much a feeder holds, in pounds. Undefined until somebody has told it. */
  loadHopperSize({ cloudId }: AppCameraModel, signal?: AbortSignal): Promise<number | undefined> {
    return this.cloud.send(getHopperSize(cloudId), { signal })
  }

  changeHopperSize({ cloudId }: AppCameraModel, pounds: number): Promise<void> {
    return this.cloud.send(setHopperSize(cloudId, pounds))
  }

  async rename(id: string, name: string): Promise<void> {
    const refused = await this.#send('renamed', [id], { name })
    if (refused.length > 0) throw new AppFailure('refused', 'The name of a device was refused')
    this.local.cameras.change(id, () => ({ name }))
  }

  async changeTimeZone(id: string, timezone: string): Promise<void> {
    const [refused] = await this.changeTimeZones([id], timezone)
    if (refused) throw new AppFailure('refused', 'The time zone of a device was refused')
  }

  /** Gives the devices that refused. */
  async changeTimeZones(ids: readonly string[], timezone: string): Promise<readonly string[]> {
    const refused = await this.#send('timezoneUpdated', ids, { timezone })
    const changed = ids.filter(id => !refused.includes(id))
    for (const id of changed) this.local.cameras.change(id, () => ({ timezone }))
    return refused
  }

  async #send(actionType: ActionType, ids: readonly string[], syncContent: SyncContentModel) {
    const actionHappenedMs = Date.now()
    const actions = ids.map(id => ({ physicalDeviceIdentifier: id, actionType, actionHappenedMs, syncContent }))
    const refusals = await this.cloud.send(syncDevice(actions))
    // Who asks for one device is refused, whether or not the answer names it.
    return refusals.flatMap(refusal => refusal.physicalDeviceIdentifier ?? (ids.length === 1 ? ids : []))
  }

  async #keep(id: string, settings: StatusSettingsModel): Promise<void> {
    this.#atHand.set(id, settings)
    await this.store.put(id, settings).catch(error => AppLogger.e('The settings of a device can not be kept', error))
  }
}
