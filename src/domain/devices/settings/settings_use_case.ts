import { CloudProvider } from '../../../cloud/cloud_provider'
import {
  getDeviceSettings,
  getFirmware,
  getSettingsOfDevices,
  setDeviceSettings,
  setSettingsOfDevices,
} from '../../../cloud/operations/device_settings'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { DeviceValues } from '../../../models/camera/device_settings'
import { sameValue } from '../../../utils/same_value'
import { LocalCamerasUseCase } from '../local_cameras_use_case'
import { DeviceSettingsDbProvider } from './device_settings_db_provider'
import { withConsequences } from './setting_choices'
import { type SetDevice, settingDevice } from './settings'
import type { WaitingChange } from './settings_changes_db_provider'
import {
  changedMembers,
  isOnceOnly,
  type SettingsMember,
  type SettingsModel,
  type StatusSettingsModel,
  settingsRequest,
  toldSettings,
} from './settings_model'
import { settingsOfDevice } from './settings_validation'

/** Reads and changes how devices are set. */
export class SettingsUseCase {
  static readonly provided = inHome(
    get => new SettingsUseCase(get(CloudProvider), get(DeviceSettingsDbProvider), get(LocalCamerasUseCase)),
  )

  /** What has been read once is there at once. */
  readonly #atHand = new Map<string, StatusSettingsModel>()
  /** How often each device was changed from here. */
  readonly #changes = new Map<string, number>()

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

  async load(camera: SetDevice): Promise<StatusSettingsModel> {
    const { id } = camera
    const changes = this.#changes.get(id)
    const told = settingsOfDevice(camera, await this.cloud.send(getDeviceSettings(id)))
    // What was asked before a change doesn't know of it.
    if (changes !== this.#changes.get(id)) return this.#atHand.get(id) ?? told
    void this.#keep(id, told)
    return told
  }

  /**
   * Leaves a change for the devices to take. It is laid on what the cloud has of them right now, so that all that others
   * have changed meanwhile stays. Gives the ids of those that don't have it. `SettingsChanges` calls this when it is time.
   */
  async change(
    { devices, change, isCopy, sentAtMs = Infinity, seen = {} }: Omit<WaitingChange, 'key' | 'isLeft' | 'record'>,
    onSend: (sentAtMs: number) => void,
  ): Promise<readonly string[]> {
    const ids = devices.map(({ id }) => id)
    const known = await this.#ask(ids, isCopy)
    const laid = new Map<string, Laid>()
    const without = ids.filter(id => !known.has(id))
    for (const device of devices.filter(({ id }) => known.has(id))) {
      const values = known.get(device.id)
      const present = settingsOfDevice(device, values)
      // What a device didn't take may be tried again.
      if (isThere(change, values) && values?.status !== 'failed') void this.#keep(device.id, present)
      // Somebody may have changed the same since, and theirs is not to be undone.
      else if ((values && values.timestampMs >= sentAtMs) || isChangedSince(change, present.settings, seen[device.id]))
        without.push(device.id)
      else laid.set(device.id, layOn(device, present, values, change))
    }
    return laid.size > 0 ? [...without, ...(await this.#leave(laid, isCopy, onSend))] : without
  }

  async #ask(
    ids: readonly string[],
    isCopy: boolean,
  ): Promise<ReadonlyMap<string | undefined, DeviceValues | undefined>> {
    if (isCopy) return this.cloud.send(getSettingsOfDevices(ids))
    return new Map(await Promise.all(ids.map(async id => [id, await this.cloud.send(getDeviceSettings(id))] as const)))
  }

  async #leave(
    laid: ReadonlyMap<string, Laid>,
    isCopy: boolean,
    onSend: (sentAtMs: number) => void,
  ): Promise<readonly string[]> {
    const nowMs = Date.now()
    const requests = [...laid].map(([id, { request, change }]) => {
      // What a device does once is gone when it's done. It has called since, then.
      const isThereOrDone = (told: DeviceValues | undefined) =>
        isThere(change, told) || (isOnceOnly(change) && told !== undefined && told.timestampMs >= nowMs)
      return [id, { settings: request, isThere: isThereOrDone }] as const
    })
    onSend(nowMs)
    const refused = isCopy ? ((await this.cloud.send(setSettingsOfDevices(new Map(requests), nowMs))) ?? []) : []
    if (!isCopy)
      await Promise.all(requests.map(([id, request]) => this.cloud.send(setDeviceSettings(id, request, nowMs))))
    for (const [id, { settings }] of laid) {
      if (refused.includes(id)) continue
      this.#changes.set(id, (this.#changes.get(id) ?? 0) + 1)
      void this.#keep(id, { ...settings, timestampMs: nowMs })
      // The app shows it everywhere at once, and not only when the device has called.
      if (settings.settings.onDemand && settings.onTheWay.includes('onDemand')) this.local.cameras.change(id, toPending)
    }
    return refused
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

  async #keep(id: string, settings: StatusSettingsModel): Promise<void> {
    this.#atHand.set(id, settings)
    await this.store.put(id, settings).catch(error => AppLogger.e('The settings of a device can not be kept', error))
  }
}

/** A device's settings with a change in them: as they will be, and as the device gets them. */
interface Laid {
  readonly settings: StatusSettingsModel
  /** With all that it makes necessary. */
  readonly change: SettingsModel
  readonly request: Readonly<Record<string, unknown>>
}

function layOn(
  device: SetDevice,
  present: StatusSettingsModel,
  values: DeviceValues | undefined,
  change: SettingsModel,
): Laid {
  const whole = withConsequences(change, settingDevice(device, present.settings))
  return {
    settings: {
      ...present,
      settings: { ...present.settings, ...whole },
      status: 'pending',
      onTheWay: [...new Set([...present.onTheWay, ...changedMembers(whole)])],
    },
    change: whole,
    request: settingsRequest(told(values), whole),
  }
}

const told = (values: DeviceValues | undefined) => toldSettings(Object.fromEntries(values?.values ?? []))

/** Whether the cloud has it already: from here, when only the answer was lost, or from somebody else. */
function isThere(change: SettingsModel, values: DeviceValues | undefined): boolean {
  const present = told(values)
  return changedMembers(change).every(member => sameValue(present[member], change[member]))
}

function isChangedSince(change: SettingsModel, present: SettingsModel, seen: readonly SettingsModel[] = []): boolean {
  const isKnown = (member: SettingsMember) => [change, ...seen].some(each => sameValue(each[member], present[member]))
  return seen.length > 0 && !changedMembers(change).every(isKnown)
}

const toPending = ({ onDemandState = 'off' }: AppCameraModel): Partial<AppCameraModel> =>
  onDemandState === 'off' ? { onDemandState: 'onDemandPending' } : {}
