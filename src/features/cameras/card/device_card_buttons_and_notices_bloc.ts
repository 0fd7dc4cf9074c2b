import { BehaviorSubject, merge } from 'rxjs'
import {
  type DeviceCardAction,
  type DeviceCardButtonOrNotice,
  type DeviceCardExtraSection,
  type DeviceCardNextStepButton,
  type DeviceCardState,
  type DeviceCardTapHandler,
  deviceCardActionPositions,
} from '../../../domain/home/device_card_button_or_notice'
import { DisposableResources } from '../../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

const files = import.meta.glob<readonly DeviceCardButtonOrNotice[]>(
  '../../*/device_card_buttons_and_notices.{ts,tsx}',
  {
    eager: true,
    import: 'deviceCardButtonsAndNotices',
  },
)

const rankOf = ({ rank }: DeviceCardAction) => deviceCardActionPositions.indexOf(rank)

export interface ButtonsAndNoticesOnDeviceCard {
  readonly above: readonly DeviceCardExtraSection[]
  readonly below: readonly DeviceCardExtraSection[]
  readonly button: DeviceCardNextStepButton | undefined
  readonly actions: readonly DeviceCardAction[]
  readonly tap: Pick<DeviceCardTapHandler, 'label' | 'open' | 'load'> | undefined
}

/** Collects the buttons and notices that the app's features add to the device cards. */
export class DeviceCardButtonsAndNoticesBloc {
  static readonly provided = provideWhileSignedIn(
    get => new DeviceCardButtonsAndNoticesBloc(get, Object.values(files).flat()),
  )

  readonly #version = new BehaviorSubject(0)
  readonly #disposables = new DisposableResources()

  constructor(
    private readonly get: DependencyGetter,
    private readonly additions: readonly DeviceCardButtonOrNotice[],
  ) {
    const changes = merge(...additions.flatMap(addition => addition.changes?.(get) ?? []))
    this.#disposables.add(changes.subscribe(() => this.#version.next(this.#version.value + 1)))
  }

  /**
   * A number that changes whenever the buttons and notices on the device cards may have changed. Then the cards have to
   * be updated.
   */
  get version(): ObservableValue<number> {
    return this.#version
  }

  of(camera: AppCameraModel, context: Omit<DeviceCardState, 'get'>): ButtonsAndNoticesOnDeviceCard {
    const state = { get: this.get, ...context }
    const shown = this.additions.filter(addition => addition.isShown(camera, state))
    const button = shown.find(addition => addition.place === 'button')
    return {
      above: shown.filter((addition): addition is DeviceCardExtraSection => addition.place === 'above'),
      below: shown.filter((addition): addition is DeviceCardExtraSection => addition.place === 'below'),
      button,
      actions: shown.filter(addition => addition.place === 'action').sort((a, b) => rankOf(a) - rankOf(b)),
      tap: button?.tap ?? shown.find(addition => addition.place === 'tap'),
    }
  }

  open(camera: AppCameraModel, { open }: Pick<DeviceCardTapHandler, 'open'>): void {
    open(this.get, camera)
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}
