import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import type { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import type { DeviceRecordUseCase, RecordChange } from '../../domain/devices/device_record_use_case'
import type { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import type { CameraSettingsModel, CopyTargets, MulticamUseCase } from '../../domain/devices/settings/multicam_use_case'
import { withConsequences } from '../../domain/devices/settings/setting_choices'
import { type Settings, settingDevice } from '../../domain/devices/settings/settings'
import type { SettingsChanges } from '../../domain/devices/settings/settings_changes'
import { settingsChangesTexts } from '../../domain/devices/settings/settings_changes_texts'
import type { SettingsMember, SettingsModel, StatusSettingsModel } from '../../domain/devices/settings/settings_model'
import type { SettingsUseCase } from '../../domain/devices/settings/settings_use_case'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { Feedback } from '../../kernel/feedback'
import { Poller } from '../../kernel/poller'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { pause } from '../../utils/pause'
import { sameValue } from '../../utils/same_value'

export interface ShownSettings extends StatusSettingsModel {
  /** What the device was asked for last and didn't take. */
  readonly refused: readonly SettingsMember[]
  /** What waits on the phone for a better line. */
  readonly unsent: readonly SettingsMember[]
}

/** What the user knows who copies a value to other cameras. */
export interface CopyResult {
  readonly refused: readonly CameraSettingsModel[]
  /** It goes out by itself when the line is better. */
  readonly isWaiting: boolean
}

const askEveryMs = 5000
/** A device that hasn't called by then is asleep, perhaps until the next deer. */
const patienceMs = 300_000
/** What is at hand is seen before the cloud is asked. */
const firstLookMs = 100

/** One device and how it is set, as long as its settings page is open. */
export class SettingsBloc {
  /** Fields with something typed that can't be saved as it is. */
  readonly refused = new Set<object>()
  readonly #camera: BehaviorSubject<AppCameraModel>
  readonly #settings = new BehaviorSubject<Loadable<ShownSettings>>({ status: 'loading' })
  readonly #hopperSize = new BehaviorSubject<Loadable<number | undefined>>({ status: 'loading' })
  readonly #candidates = new BehaviorSubject<Loadable<readonly CameraSettingsModel[]> | undefined>(undefined)
  readonly #opened = new Disposables()
  readonly #unsentOnRecord: BehaviorSubject<RecordChange>
  readonly #closed = new AbortController()
  #refused: readonly SettingsMember[] = []
  readonly #known: Promise<void>

  constructor(
    camera: AppCameraModel,
    private readonly useCase: SettingsUseCase,
    private readonly changes: SettingsChanges,
    private readonly multicam: MulticamUseCase,
    private readonly local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasUseCase, 'loadOne'>,
    private readonly records: Pick<DeviceRecordUseCase, 'loadHopperSize'>,
    private readonly feedback: Feedback,
  ) {
    this.#camera = new BehaviorSubject(local.cameras.find(camera.id) ?? camera)
    const atHand = useCase.atHand(camera.id)
    this.#opened.add(() => this.#closed.abort())
    this.#opened.add(
      local.cameras.records.subscribe(() => {
        const former = this.#camera.value
        const present = local.cameras.find(camera.id)
        if (!present || present === former) return
        this.#camera.next(present)
        // What a device can be set to depends on it.
        if (present.firmware !== former.firmware) void this.#load()
      }),
    )
    this.#unsentOnRecord = new BehaviorSubject(changes.unsentOnRecord(camera.id))
    this.#opened.add(
      changes.waiting.subscribe(() => {
        this.#show()
        const unsent = changes.unsentOnRecord(camera.id)
        if (!sameValue(unsent, this.#unsentOnRecord.value)) this.#unsentOnRecord.next(unsent)
      }),
    )
    this.#known = useCase.known(camera.id).then(() => this.#show())
    const looked = pause(atHand ? firstLookMs : 0)
    void looked.then(() => this.#load())
    void looked.then(() => this.useCase.loadFirmware(camera, this.#closed.signal))
    if (deviceTypeOf(camera.model) === 'feeder') void looked.then(this.loadHopperSize)
  }

  get camera(): Value<AppCameraModel> {
    return this.#camera
  }

  /** As they will be when the device has taken them. */
  get settings(): Value<Loadable<ShownSettings>> {
    return this.#settings
  }

  /** What was written on the device's record and waits on the phone for a better line. */
  get unsentOnRecord(): Value<RecordChange> {
    return this.#unsentOnRecord
  }

  get hopperSize(): Value<Loadable<number | undefined>> {
    return this.#hopperSize
  }

  /** The cameras that a value can be copied to. Undefined until someone wants to. */
  get candidates(): Value<Loadable<readonly CameraSettingsModel[]> | undefined> {
    return this.#candidates
  }

  get canCopy(): boolean {
    const camera = this.#camera.value
    return this.multicam.canCopyFrom(camera) && this.multicam.sourcesFor(camera).length > 0
  }

  reload(): Promise<void> {
    return this.#load()
  }

  /** Looks whether the device has taken its changes, until the returned function is called. */
  readonly follow = (): (() => void) => {
    const poller = new Poller(askEveryMs, async () => {
      const { data } = this.#settings.value
      if (data?.status === 'pending' && Date.now() - data.timestampMs < patienceMs) await this.#load()
      return 'again'
    })
    poller.start()
    return () => poller.dispose()
  }

  /** Ends when the change waits for the device, or on the phone for a better line. */
  save(change: SettingsModel): Promise<void> {
    return this.#heard(async () => {
      const { isWaiting } = await this.changes.save(this.#camera.value, change)
      this.#refused = this.#refused.filter(member => !(member in change))
      // The device's settings were read for it.
      this.#show(isWaiting ? undefined : ready(undefined))
    })
  }

  /** The same for what stands on the device's record. */
  write(change: RecordChange): Promise<void> {
    return this.#heard(async () => {
      await this.changes.saveRecord(this.#camera.value, change)
      if (change.hopperSize !== undefined) this.#hopperSize.next(ready(change.hopperSize))
    })
  }

  readonly loadHopperSize = async (): Promise<void> => {
    this.#hopperSize.next(loading(this.#hopperSize.value))
    const unsent = () => this.#unsentOnRecord.value.hopperSize
    try {
      const told = await this.records.loadHopperSize(this.#camera.value, this.#closed.signal)
      this.#hopperSize.next(ready(unsent() ?? told))
    } catch (error) {
      const known = unsent()
      const { value } = this.#hopperSize
      this.#hopperSize.next(known === undefined ? failed(AppFailure.from(error), value) : ready(known))
    }
  }

  /** Also works after the page has closed, where the user can still be offered to copy. */
  readonly loadCandidates = async (): Promise<void> => {
    const former = this.#candidates.value
    this.#candidates.next(loading(former))
    try {
      const found = await this.multicam.getDeviceListSettings(this.#camera.value)
      this.#candidates.next(ready(found))
    } catch (error) {
      this.#candidates.next(failed(AppFailure.from(error), former))
    }
  }

  copyTargets(setting: Settings): CopyTargets {
    const { data } = this.#settings.value
    const candidates = this.#candidates.value?.data
    if (!data || !candidates) return { matching: [], leftOut: [] }
    return this.multicam.copyTargets(setting, { camera: this.#camera.value, settings: data.settings }, candidates)
  }

  async copy(change: SettingsModel, targets: readonly CameraSettingsModel[]): Promise<CopyResult> {
    const cameras = targets.map(({ camera }) => camera)
    const { refused, isWaiting } = await this.changes.copy(cameras, change)
    return { refused: this.#copied(targets, change, refused), isWaiting }
  }

  async copyTimeZone(name: string, targets: readonly CameraSettingsModel[]): Promise<CopyResult> {
    const cameras = targets.map(({ camera }) => camera)
    const { refused, isWaiting } = await this.changes.copyRecord(cameras, { timezone: name })
    return { refused: this.#copied(targets, {}, refused), isWaiting }
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #copied(targets: readonly CameraSettingsModel[], change: SettingsModel, refused: readonly string[]) {
    const isTaken = ({ camera }: CameraSettingsModel) => !refused.includes(camera.id)
    const taken = new Set(targets.filter(isTaken).map(({ camera }) => camera.id))
    const { value } = this.#candidates
    if (value?.data) {
      const candidates = value.data.map(each => {
        if (!taken.has(each.camera.id)) return each
        const device = settingDevice(each.camera, each.settings)
        const camera = this.local.cameras.find(each.camera.id) ?? each.camera
        return { camera, settings: { ...each.settings, ...withConsequences(change, device) } }
      })
      this.#candidates.next(ready(candidates))
    }
    return targets.filter(each => !isTaken(each))
  }

  /** Who has left the page still learns that something wasn't saved. */
  async #heard(change: () => Promise<void>): Promise<void> {
    try {
      await change()
    } catch (error) {
      if (this.#opened.isClosed) {
        this.feedback.showFailure(error, settingsChangesTexts.notSaved([this.#camera.value.name]))
      } else if (AppFailure.from(error).kind === 'unclear') {
        // The page shows how it has ended.
        void this.#load()
        void this.#refreshCamera()
      }
      throw error
    }
  }

  /** It has just called, perhaps with a new firmware. */
  async #refreshCamera(): Promise<void> {
    const { id } = this.#camera.value
    await this.cameras.loadOne(id, this.#closed.signal).catch(error => AppLogger.d(`No news of a device: ${error}`))
  }

  /** What the phone knows of the device, with what it has yet to send. */
  #show(present: Loadable<unknown> = this.#settings.value): void {
    const camera = this.#camera.value
    const told = this.useCase.atHand(camera.id)
    const data = told && { ...told, ...this.changes.layOn(camera, told.settings), refused: this.#refused }
    if (present.status === 'failed') this.#settings.next({ status: 'failed', error: present.error, data })
    else if (present.status === 'ready' && data) this.#settings.next(ready(data))
    else this.#settings.next({ status: 'loading', data })
  }

  async #load(): Promise<void> {
    if (this.#settings.value.status === 'failed') this.#show({ status: 'loading' })
    try {
      const told = await this.useCase.load(this.#camera.value)
      const { data } = this.#settings.value
      if (data?.status === 'pending' && told.status === 'applied') void this.#refreshCamera()
      const isRefused = told.status === 'failed' && data !== undefined
      this.#refused = isRefused ? [...new Set([...this.#refused, ...data.onTheWay])] : []
      this.#show(ready(undefined))
    } catch (error) {
      // Without a network a request fails sooner than the phone has read what it kept.
      await this.#known
      // Looking again and again may fail now and then.
      if (this.#settings.value.status !== 'ready') this.#show(failed(AppFailure.from(error)))
    }
  }
}
