import { BehaviorSubject, merge } from 'rxjs'
import {
  type ActionPart,
  actionRanks,
  type ButtonPart,
  type CardContext,
  type CardPart,
  type StripPart,
  type TapPart,
} from '../../../domain/home/card_part'
import { Disposables } from '../../../kernel/disposables'
import { type Get, inHome } from '../../../kernel/scope'
import type { ReadonlyValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

const files = import.meta.glob<readonly CardPart[]>('../../*/card_parts.{ts,tsx}', { eager: true, import: 'cardParts' })

const rankOf = ({ rank }: ActionPart) => actionRanks.indexOf(rank)

/** The parts that are shown on a device's card. */
export interface ShownParts {
  readonly above: readonly StripPart[]
  readonly below: readonly StripPart[]
  readonly button: ButtonPart | undefined
  readonly actions: readonly ActionPart[]
  readonly tap: Pick<TapPart, 'label' | 'open' | 'load'> | undefined
}

/** Collects the parts that features add to the cards. Used by the cards, and by the list to calculate their heights. */
export class CardPartsBloc {
  static readonly provided = inHome(get => new CardPartsBloc(get, Object.values(files).flat()))

  readonly #version = new BehaviorSubject(0)
  readonly #opened = new Disposables()

  constructor(
    private readonly get: Get,
    private readonly parts: readonly CardPart[],
  ) {
    const changes = merge(...parts.flatMap(part => part.changes?.(get) ?? []))
    this.#opened.add(changes.subscribe(() => this.#version.next(this.#version.value + 1)))
  }

  /** A number that changes whenever `of` may return other parts, so that the cards have to be updated. */
  get version(): ReadonlyValue<number> {
    return this.#version
  }

  of(camera: AppCameraModel, context: Omit<CardContext, 'get'>): ShownParts {
    const moment = { get: this.get, ...context }
    const shown = this.parts.filter(part => part.isShown(camera, moment))
    const button = shown.find(part => part.place === 'button')
    return {
      above: shown.filter((part): part is StripPart => part.place === 'above'),
      below: shown.filter((part): part is StripPart => part.place === 'below'),
      button,
      actions: shown.filter(part => part.place === 'action').sort((a, b) => rankOf(a) - rankOf(b)),
      tap: button?.tap ?? shown.find(part => part.place === 'tap'),
    }
  }

  open(camera: AppCameraModel, { open }: Pick<TapPart, 'open'>): void {
    open(this.get, camera)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
