import { BehaviorSubject } from 'rxjs'
import { provideWhileAppIsOpen } from '../kernel/scope'
import type { ObservableValue } from '../kernel/state'

/** Shows technical details for support. It is off again after the next start of the app. */
export class DebugMode {
  static readonly provided = provideWhileAppIsOpen(() => new DebugMode())

  readonly #isOn = new BehaviorSubject(false)

  get isOn(): ObservableValue<boolean> {
    return this.#isOn
  }

  set(isOn: boolean): void {
    if (isOn !== this.#isOn.value) this.#isOn.next(isOn)
  }
}
