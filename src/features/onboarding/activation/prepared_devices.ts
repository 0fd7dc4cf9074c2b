import { inHome } from '../../../kernel/scope'

/** Who comes back later may have put another memory card in meanwhile. */
const heldForMs = 60 * 60_000

/** Devices whose hands' part is done: their user has them ready, and has agreed to what their start erases. */
export class PreparedDevices {
  static readonly provided = inHome(() => new PreparedDevices())

  readonly #preparedAt = new Map<string, number>()

  add(id: string): void {
    this.#preparedAt.set(id, Date.now())
  }

  has(id: string): boolean {
    return Date.now() - (this.#preparedAt.get(id) ?? 0) < heldForMs
  }
}
