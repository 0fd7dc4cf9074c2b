import * as z from 'zod/mini'
import { ageMs } from '../../../kernel/clock'
import { inHome } from '../../../kernel/scope'
import { Choices, userChoice } from '../../../storage/choices'

/** Who comes back later may have put another memory card in meanwhile. */
const heldForMs = 60 * 60_000

/** When each was, by its id. Phones close apps while a SIM card takes its minutes. */
const preparedDevices = userChoice('prepared_devices', z.record(z.string(), z.number()), {})

/** Devices whose hands' part is done: their user has them ready, and has agreed to what their start erases. */
export class PreparedDevices {
  static readonly provided = inHome(get => new PreparedDevices(get(Choices)))

  constructor(private readonly choices: Choices) {}

  add(id: string): void {
    this.choices.change(preparedDevices, others => ({ ...others, [id]: Date.now() }))
  }

  has(id: string): boolean {
    return ageMs(this.choices.of(preparedDevices).value[id] ?? 0) < heldForMs
  }

  /** It works: that is used up. What a next start erases is asked anew. */
  forget(id: string): void {
    const { [id]: known, ...others } = this.choices.of(preparedDevices).value
    if (known !== undefined) this.choices.set(preparedDevices, others)
  }
}
