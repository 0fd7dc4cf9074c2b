import { BehaviorSubject } from 'rxjs'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'

/** The cards that show what their device can do. They stay open while the user is elsewhere in the app. */
export class OpenedCards {
  static readonly provided = inHome(() => new OpenedCards())

  readonly #ids = new BehaviorSubject<ReadonlySet<string>>(new Set())

  get ids(): Value<ReadonlySet<string>> {
    return this.#ids
  }

  toggle(id: string): void {
    const ids = new Set(this.#ids.value)
    if (!ids.delete(id)) ids.add(id)
    this.#ids.next(ids)
  }
}
