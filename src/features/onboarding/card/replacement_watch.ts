import { BehaviorSubject, map, merge, type Observable } from 'rxjs'
import * as z from 'zod/mini'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { Disposables } from '../../../kernel/disposables'
import { reportFault } from '../../../kernel/faults'
import { type Get, inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { type DeviceReplacementRecord, replacementNotice } from '../../../models/camera/device_replacement'
import { Choices, userChoice } from '../../../storage/choices'

const Dismissal = z.object({
  id: z.number(),
  newDevice: z.string(),
  oldDevice: z.string(),
  /** The cloud knows it too: nothing is to be copied any more. */
  isTold: z.boolean(),
})

/** Takeovers that their user doesn't want to hear of any more, the oldest first. */
export const dismissedReplacements = userChoice('dismissed_replacements', z.array(Dismissal), [])
const mostDismissed = 50

/** Knows how the takeovers of old devices get on, for the cards. What moves them on loads when there is one. */
export class ReplacementWatch {
  static readonly provided = inHome(get => new ReplacementWatch(get))

  readonly #records = new BehaviorSubject<ReadonlyMap<number, DeviceReplacementRecord>>(new Map())
  readonly #opened = new Disposables()
  #isMoving = false

  constructor(private readonly get: Get) {
    const { records } = get(LocalCamerasUseCase).cameras
    this.#opened.add(records.subscribe(cameras => this.#look(cameras ?? [])))
  }

  /** By their numbers. */
  get records(): Value<ReadonlyMap<number, DeviceReplacementRecord>> {
    return this.#records
  }

  get changes(): Observable<unknown> {
    return merge(
      this.#records,
      this.get(Choices)
        .of(dismissedReplacements)
        .pipe(map(() => undefined)),
    )
  }

  note(id: number, record: DeviceReplacementRecord): void {
    this.#records.next(new Map([...this.#records.value, [id, record]]))
  }

  noticeOf({ activeDeviceReplacement: known }: AppCameraModel): 'failed' | 'transferring' | undefined {
    const id = known?.deviceReplacementId
    if (id === undefined || this.isDismissed(id)) return undefined
    const record = this.#records.value.get(id)
    return replacementNotice(record ?? known ?? {}, record !== undefined)
  }

  isDismissed(id: number): boolean {
    return this.get(Choices)
      .of(dismissedReplacements)
      .value.some(each => each.id === id)
  }

  /** For good, also when the phone is offline now. */
  dismiss({ id: newDevice, activeDeviceReplacement: known }: AppCameraModel): void {
    const id = known?.deviceReplacementId
    if (id === undefined || this.isDismissed(id)) return
    const dismissal = { id, newDevice, oldDevice: known?.oldDevicePhysicalId ?? '', isTold: false }
    this.get(Choices).change(dismissedReplacements, all => [...all, dismissal].slice(-mostDismissed))
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #look(cameras: readonly AppCameraModel[]): void {
    const isUntold = this.get(Choices)
      .of(dismissedReplacements)
      .value.some(({ isTold }) => !isTold)
    if (this.#isMoving || !(isUntold || cameras.some(camera => camera.activeDeviceReplacement))) return
    this.#isMoving = true
    import('../replacement/replacement_transfers').then(
      ({ ReplacementTransfers }) => this.#opened.isClosed || this.get(ReplacementTransfers).begin(),
      error => {
        this.#isMoving = false
        reportFault('replacements', error)
      },
    )
  }
}
