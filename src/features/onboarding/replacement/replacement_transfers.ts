import { CloudProvider } from '../../../cloud/cloud_provider'
import {
  getDeviceReplacement,
  type ReplacementPair,
  setReplacementTransferFlags,
} from '../../../cloud/operations/onboarding'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { DeviceRecordUseCase } from '../../../domain/devices/device_record_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { Poller } from '../../../kernel/poller'
import { type Get, inHome } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  type DeviceReplacementRecord,
  isCopyingDue,
  isReplacementSettled,
  type TransferFlags,
} from '../../../models/camera/device_replacement'
import { hasValidLocation } from '../../../models/location_coordinates'
import { LifeCycle } from '../../../platform/life_cycle'
import { Network } from '../../../platform/network'
import { Choices } from '../../../storage/choices'
import { dismissedReplacements, ReplacementWatch } from '../card/replacement_watch'
import { SettingsImport } from '../setup/settings_import'
import { InitialSettings } from './initial_settings'

/** What the cloud leaves to the app. */
export type CopiedPart = 'settings' | 'location'

const everyMs = 3000
const flagOf = { settings: 'isSettingsTransferred', location: 'isLocationTransferred' } as const

/** The cloud has said no, and would again. */
function isRefusedForGood(error: unknown): boolean {
  const { kind, status = 0 } = AppFailure.from(error)
  return kind === 'refused' && status >= 400 && status < 500 && ![401, 408, 429].includes(status)
}

/**
 * Follows the takeovers of old devices, whichever page is open, and brings over what the cloud doesn't: settings and
 * place, once each, and never over what the user has chosen for the new device. Its log texts begin with names that
 * support searches for: leave them as they are.
 */
export class ReplacementTransfers {
  static readonly provided = inHome(get => new ReplacementTransfers(get))

  readonly #opened = new Disposables()
  readonly #pollers = new Map<number, Poller>()
  readonly #copying = new Set<string>()
  readonly #telling = new Set<number>()

  constructor(private readonly get: Get) {}

  begin(): void {
    const { records } = this.get(LocalCamerasUseCase).cameras
    this.#opened.add(records.subscribe(cameras => this.#follow(cameras ?? [])))
    this.#opened.add(
      this.get(Choices)
        .of(dismissedReplacements)
        .subscribe(() => this.#tellDismissed()),
    )
    this.#opened.add(
      this.get(LifeCycle).state.subscribe(state => {
        if (state === 'resumed') this.#tellDismissed()
      }),
    )
    this.#opened.add(
      this.get(Network).isUp.subscribe(isUp => {
        if (isUp) this.#tellDismissed()
      }),
    )
  }

  /** The user wants it again after it has failed. Fails when it does again. */
  async retry(part: CopiedPart, { id, activeDeviceReplacement: known }: AppCameraModel): Promise<void> {
    if (!known) return
    const pair = { newDevice: id, oldDevice: known.oldDevicePhysicalId }
    if (part === 'settings') await this.#copySettings(pair, known.deviceReplacementId)
    else await this.#copyLocation(pair)
    await this.setFlag(part, pair, true)
    await this.get(CamerasBloc).refreshItem(id)
  }

  /** Also for what the user has done by hand. */
  async setFlag(part: CopiedPart, pair: ReplacementPair, isDone: boolean): Promise<void> {
    await this.get(CloudProvider).send(setReplacementTransferFlags(pair, { [flagOf[part]]: isDone } as TransferFlags))
    // Nobody may look at a takeover any more that was settled before.
    const watch = this.get(ReplacementWatch)
    for (const [id, record] of watch.records.value) {
      if (record.newPhysicalDeviceIdentifier === pair.newDevice) watch.note(id, { ...record, [flagOf[part]]: isDone })
    }
  }

  dispose(): void {
    for (const poller of this.#pollers.values()) poller.dispose()
    this.#opened.dispose()
  }

  #follow(cameras: readonly AppCameraModel[]): void {
    for (const { activeDeviceReplacement: known, isForeign } of cameras) {
      const id = known?.deviceReplacementId
      if (id === undefined || isForeign || this.get(ReplacementWatch).isDismissed(id)) continue
      const record = this.get(ReplacementWatch).records.value.get(id)
      // The list may know of something newer than a record that seemed to be the last word.
      const isSettled = record && isReplacementSettled(record) && record.status === known?.status
      if (isSettled) continue
      const poller = this.#pollers.get(id) ?? new Poller(everyMs, signal => this.#look(id, signal))
      this.#pollers.set(id, poller)
      if (!poller.isRunning) poller.start('now')
    }
  }

  async #look(id: number, signal: AbortSignal): Promise<'again' | 'done'> {
    if (this.get(LifeCycle).state.value !== 'resumed') return 'again'
    try {
      const record = await this.get(CloudProvider).send(getDeviceReplacement(id), { signal })
      this.get(ReplacementWatch).note(id, record)
      if (this.get(ReplacementWatch).isDismissed(id) || isReplacementSettled(record)) return 'done'
      const { newPhysicalDeviceIdentifier: newDevice } = record
      if (record.status === 'onboardingCompleted' && newDevice)
        await this.get(InitialSettings).capture(id, record, await this.#deviceOf(newDevice))
      if (isCopyingDue(record)) await this.#copy(id, record)
    } catch (error) {
      AppLogger.w(`ReplacementPoller: poll failed for ${id}: ${error}`)
      if (isRefusedForGood(error)) return 'done'
    }
    return 'again'
  }

  async #copy(id: number, record: DeviceReplacementRecord): Promise<void> {
    const { newPhysicalDeviceIdentifier: newDevice, oldPhysicalDeviceIdentifier: oldDevice } = record
    if (!newDevice || !oldDevice) return
    const pair = { newDevice, oldDevice }
    const missing = (['settings', 'location'] as const).filter(part => record[flagOf[part]] === undefined)
    for (const part of missing) {
      await this.#copyOnce(part, id, pair, () =>
        part === 'settings' ? this.#copySettings(pair, id) : this.#copyLocation(pair),
      )
    }
    if (missing.length === 0) return
    // The old one's new photos are the other's now.
    await Promise.all([newDevice, oldDevice].map(each => this.get(CamerasBloc).refreshItem(each)))
  }

  /** Its end is written down where all of the user's phones see it. */
  async #copyOnce(part: CopiedPart, id: number, pair: ReplacementPair, copy: () => Promise<void>): Promise<void> {
    const key = `${part} ${id}`
    if (this.#copying.has(key)) return
    this.#copying.add(key)
    try {
      const isDone = await copy().then(
        () => true,
        error => {
          // It is tried again with the next look.
          if (AppFailure.from(error).isLineLost) throw error
          AppLogger.e(`ReplacementConfigImporter: ${part} import failed`, error)
          return false
        },
      )
      await this.setFlag(part, pair, isDone)
    } finally {
      this.#copying.delete(key)
    }
  }

  async #copyLocation({ newDevice, oldDevice }: ReplacementPair): Promise<void> {
    const [old, fresh] = [await this.#deviceOf(oldDevice), await this.#deviceOf(newDevice)]
    if (hasValidLocation(fresh)) return
    if (!hasValidLocation(old)) throw new AppFailure('refused', 'Nobody has placed the old device')
    const coordinates = { lat: old.lat ?? 0, lon: old.lon ?? 0 }
    await this.get(DeviceRecordUseCase).save(newDevice, { coordinates, angle: old.rotateAngle })
  }

  /** Leaves every setting that the user has changed on the new device, also one that is still waiting to be sent. */
  async #copySettings({ newDevice, oldDevice }: ReplacementPair, id: number | undefined): Promise<void> {
    const [old, fresh] = [await this.#deviceOf(oldDevice), await this.#deviceOf(newDevice)]
    const settings = this.get(SettingsUseCase)
    const [from, to] = [await settings.load(old), await settings.load(fresh)]
    await this.get(SettingsImport).bringOver(
      { camera: old, settings: from.settings },
      { camera: fresh, settings: this.get(SettingsChanges).layOn(fresh, to.settings).settings },
      this.get(InitialSettings).of(id, fresh),
    )
  }

  async #deviceOf(id: string): Promise<AppCameraModel> {
    const { cameras } = this.get(LocalCamerasUseCase)
    if (!cameras.find(id)) await this.get(CamerasUseCase).loadOne(id)
    const device = cameras.find(id)
    if (!device) throw new AppFailure('refused', 'One of the two devices is gone')
    return device
  }

  /** So that no other phone copies anything either. */
  #tellDismissed(): void {
    const choices = this.get(Choices)
    for (const { id, newDevice, oldDevice, isTold } of choices.of(dismissedReplacements).value) {
      if (isTold || this.#telling.has(id)) continue
      this.#telling.add(id)
      const flags = { isSettingsTransferred: true, isLocationTransferred: true }
      this.get(CloudProvider)
        .send(setReplacementTransferFlags({ newDevice, oldDevice }, flags))
        .catch(error => {
          const about = 'ReplacementDismissUseCase: dismiss flag sync'
          if (!isRefusedForGood(error)) {
            AppLogger.w(`${about} failed for ${id} (will retry on reconnect): ${error}`)
            throw error
          }
          AppLogger.w(`${about} rejected for ${id} (HTTP ${AppFailure.from(error).status}), dropping: ${error}`)
        })
        .then(() =>
          choices.change(dismissedReplacements, all =>
            all.map(each => (each.id === id ? { ...each, isTold: true } : each)),
          ),
        )
        // It goes out when the app is next looked at.
        .catch(() => {})
        .finally(() => this.#telling.delete(id))
    }
  }
}
