import { BehaviorSubject, map, merge, type Observable } from 'rxjs'
import * as z from 'zod/mini'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DisposableResources } from '../../../kernel/disposables'
import { reportError } from '../../../kernel/error_reporting'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type DeviceReplacementRecord, getDeviceReplacementNoticeType } from '../../../models/camera/device_replacement'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'

const Dismissal = z.object({
  id: z.number(),
  newDevice: z.string(),
  oldDevice: z.string(),
  /**
   * Whether the server knows that the user has dismissed the notice. If so, the user's phones no longer copy data to
   * the new device.
   */
  isTold: z.boolean(),
})

/** Device replacements whose progress notice the user has dismissed, oldest first. */
export const dismissedDeviceReplacementNotices = defineUserPreference('dismissed_replacements', z.array(Dismissal), [])
const maxDismissed = 50

/**
 * Provides the progress of device replacements to the device cards. The code that copies the data to the new device is
 * only loaded when it's needed.
 */
export class DeviceReplacementProgressStore {
  static readonly provided = provideWhileSignedIn(
    get =>
      new DeviceReplacementProgressStore(get(LocalCamerasUseCase), get(PreferenceStore), async () => {
        const { DeviceReplacementDataCopier } = await import('../replacement/device_replacement_data_copier')
        return () => get(DeviceReplacementDataCopier).begin()
      }),
  )

  readonly #records = new BehaviorSubject<ReadonlyMap<number, DeviceReplacementRecord>>(new Map())
  readonly #disposables = new DisposableResources()
  #isLoaded = false

  /** `loadDataCopier` loads the code that copies the data, and resolves to a function that starts it. */
  constructor(
    devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'change'>,
    private readonly loadDataCopier: () => Promise<() => void>,
  ) {
    this.#disposables.add(devices.cameras.records.subscribe(cameras => this.#loadTransfersIfNeeded(cameras ?? [])))
  }

  /** The server's records of device replacements, by replacement ID. */
  get records(): ObservableValue<ReadonlyMap<number, DeviceReplacementRecord>> {
    return this.#records
  }

  get changes(): Observable<unknown> {
    return merge(this.#records, this.preferences.of(dismissedDeviceReplacementNotices).pipe(map(() => undefined)))
  }

  setRecord(id: number, record: DeviceReplacementRecord): void {
    this.#records.next(new Map([...this.#records.value, [id, record]]))
  }

  noticeOf({ activeDeviceReplacement: replacement }: AppCameraModel): 'failed' | 'transferring' | undefined {
    const id = replacement?.deviceReplacementId
    if (id === undefined || this.isDismissed(id)) return undefined
    const record = this.#records.value.get(id)
    return getDeviceReplacementNoticeType(record ?? replacement ?? {}, record !== undefined)
  }

  isDismissed(id: number): boolean {
    return this.preferences.of(dismissedDeviceReplacementNotices).value.some(each => each.id === id)
  }

  /** Permanently hides the notice about a device replacement. Also works offline. */
  dismiss({ id: newDevice, activeDeviceReplacement: replacement }: AppCameraModel): void {
    const id = replacement?.deviceReplacementId
    if (id === undefined || this.isDismissed(id)) return
    const dismissal = { id, newDevice, oldDevice: replacement?.oldDevicePhysicalId ?? '', isTold: false }
    this.preferences.change(dismissedDeviceReplacementNotices, all => [...all, dismissal].slice(-maxDismissed))
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #loadTransfersIfNeeded(cameras: readonly AppCameraModel[]): void {
    const hasUnsent = this.preferences.of(dismissedDeviceReplacementNotices).value.some(({ isTold }) => !isTold)
    if (this.#isLoaded || !(hasUnsent || cameras.some(camera => camera.activeDeviceReplacement))) return
    this.#isLoaded = true
    this.loadDataCopier().then(
      begin => this.#disposables.isClosed || begin(),
      error => {
        this.#isLoaded = false
        reportError('replacements', error)
      },
    )
  }
}
