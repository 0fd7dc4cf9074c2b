import { BehaviorSubject, merge } from 'rxjs'
import {
  actionRanks,
  type CardActionPart,
  type CardButtonPart,
  type CardContext,
  type CardPart,
  type CardStripPart,
  type CardTapPart,
} from '../../../domain/home/card_part'
import { Disposables } from '../../../kernel/disposables'
import { type Get, inHome } from '../../../kernel/scope'
import type { ReadonlyValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

const files = import.meta.glob<readonly CardPart[]>('../../*/card_parts.{ts,tsx}', { eager: true, import: 'cardParts' })

const rankOf = ({ rank }: CardActionPart) => actionRanks.indexOf(rank)

/** The parts that are shown on a device's card. */
export interface VisibleCardParts {
  readonly above: readonly CardStripPart[]
  readonly below: readonly CardStripPart[]
  readonly button: CardButtonPart | undefined
  readonly actions: readonly CardActionPart[]
  readonly tap: Pick<CardTapPart, 'label' | 'open' | 'load'> | undefined
}

/**
 * Collects the parts that the app's features add to the device cards, such as buttons. Used by the cards, and by the
 * list to calculate the heights of the cards.
 */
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

  of(camera: AppCameraModel, context: Omit<CardContext, 'get'>): VisibleCardParts {
    const moment = { get: this.get, ...context }
    const shown = this.parts.filter(part => part.isShown(camera, moment))
    const button = shown.find(part => part.place === 'button')
    return {
      above: shown.filter((part): part is CardStripPart => part.place === 'above'),
      below: shown.filter((part): part is CardStripPart => part.place === 'below'),
      button,
      actions: shown.filter(part => part.place === 'action').sort((a, b) => rankOf(a) - rankOf(b)),
      tap: button?.tap ?? shown.find(part => part.place === 'tap'),
    }
  }

  open(camera: AppCameraModel, { open }: Pick<CardTapPart, 'open'>): void {
    open(this.get, camera)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
