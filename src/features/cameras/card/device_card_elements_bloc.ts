import { BehaviorSubject, merge } from 'rxjs'
import {
  type DeviceCardAction,
  type DeviceCardButton,
  type DeviceCardElement,
  type DeviceCardElementConditions,
  type DeviceCardSection,
  type DeviceCardTapHandler,
  deviceCardActionRanks,
} from '../../../domain/home/device_card_element'
import { DisposableResources } from '../../../kernel/disposables'
import { type DependencyGetter, provideInHomeScope } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

const files = import.meta.glob<readonly DeviceCardElement[]>('../../*/device_card_elements.{ts,tsx}', {
  eager: true,
  import: 'deviceCardElements',
})

const rankOf = ({ rank }: DeviceCardAction) => deviceCardActionRanks.indexOf(rank)

export interface VisibleDeviceCardElements {
  readonly above: readonly DeviceCardSection[]
  readonly below: readonly DeviceCardSection[]
  readonly button: DeviceCardButton | undefined
  readonly actions: readonly DeviceCardAction[]
  readonly tap: Pick<DeviceCardTapHandler, 'label' | 'open' | 'load'> | undefined
}

/**
 * Collects the elements that the app's features add to the device cards, such as buttons. Used by the cards, and by the
 * list to calculate the heights of the cards.
 */
export class DeviceCardElementsBloc {
  static readonly provided = provideInHomeScope(get => new DeviceCardElementsBloc(get, Object.values(files).flat()))

  readonly #version = new BehaviorSubject(0)
  readonly #opened = new DisposableResources()

  constructor(
    private readonly get: DependencyGetter,
    private readonly elements: readonly DeviceCardElement[],
  ) {
    const changes = merge(...elements.flatMap(element => element.changes?.(get) ?? []))
    this.#opened.add(changes.subscribe(() => this.#version.next(this.#version.value + 1)))
  }

  /**
   * A number that changes whenever the elements on the device cards may have changed. Then the cards have to be
   * updated.
   */
  get version(): ObservableValue<number> {
    return this.#version
  }

  of(camera: AppCameraModel, context: Omit<DeviceCardElementConditions, 'get'>): VisibleDeviceCardElements {
    const moment = { get: this.get, ...context }
    const shown = this.elements.filter(element => element.isShown(camera, moment))
    const button = shown.find(element => element.place === 'button')
    return {
      above: shown.filter((element): element is DeviceCardSection => element.place === 'above'),
      below: shown.filter((element): element is DeviceCardSection => element.place === 'below'),
      button,
      actions: shown.filter(element => element.place === 'action').sort((a, b) => rankOf(a) - rankOf(b)),
      tap: button?.tap ?? shown.find(element => element.place === 'tap'),
    }
  }

  open(camera: AppCameraModel, { open }: Pick<DeviceCardTapHandler, 'open'>): void {
    open(this.get, camera)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
