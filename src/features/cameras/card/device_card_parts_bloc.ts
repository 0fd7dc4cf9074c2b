import { BehaviorSubject, merge } from 'rxjs'
import {
  type DeviceCardAction,
  type DeviceCardButton,
  type DeviceCardContext,
  type DeviceCardPart,
  type DeviceCardStrip,
  type DeviceCardTapTarget,
  deviceCardActionOrder,
} from '../../../domain/home/device_card_part'
import { type GetInstance, provideInHomeScope } from '../../../kernel/dependency_injection'
import { Disposables } from '../../../kernel/disposables'
import type { ReadonlyValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

const files = import.meta.glob<readonly DeviceCardPart[]>('../../*/device_card_parts.{ts,tsx}', {
  eager: true,
  import: 'deviceCardParts',
})

const rankOf = ({ rank }: DeviceCardAction) => deviceCardActionOrder.indexOf(rank)

/** The parts that are shown on a device's card. */
export interface VisibleDeviceCardParts {
  readonly above: readonly DeviceCardStrip[]
  readonly below: readonly DeviceCardStrip[]
  readonly button: DeviceCardButton | undefined
  readonly actions: readonly DeviceCardAction[]
  readonly tap: Pick<DeviceCardTapTarget, 'label' | 'open' | 'load'> | undefined
}

/**
 * Collects the parts that the app's features add to the device cards, such as buttons. Used by the cards, and by the
 * list to calculate the heights of the cards.
 */
export class DeviceCardPartsBloc {
  static readonly provided = provideInHomeScope(get => new DeviceCardPartsBloc(get, Object.values(files).flat()))

  readonly #version = new BehaviorSubject(0)
  readonly #opened = new Disposables()

  constructor(
    private readonly get: GetInstance,
    private readonly parts: readonly DeviceCardPart[],
  ) {
    const changes = merge(...parts.flatMap(part => part.changes?.(get) ?? []))
    this.#opened.add(changes.subscribe(() => this.#version.next(this.#version.value + 1)))
  }

  /** A number that changes whenever `of` may return other parts, so that the cards have to be updated. */
  get version(): ReadonlyValue<number> {
    return this.#version
  }

  of(camera: AppCameraModel, context: Omit<DeviceCardContext, 'get'>): VisibleDeviceCardParts {
    const moment = { get: this.get, ...context }
    const shown = this.parts.filter(part => part.isShown(camera, moment))
    const button = shown.find(part => part.place === 'button')
    return {
      above: shown.filter((part): part is DeviceCardStrip => part.place === 'above'),
      below: shown.filter((part): part is DeviceCardStrip => part.place === 'below'),
      button,
      actions: shown.filter(part => part.place === 'action').sort((a, b) => rankOf(a) - rankOf(b)),
      tap: button?.tap ?? shown.find(part => part.place === 'tap'),
    }
  }

  open(camera: AppCameraModel, { open }: Pick<DeviceCardTapTarget, 'open'>): void {
    open(this.get, camera)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
