import { BehaviorSubject } from 'rxjs'
import { provideInHomeScope } from '../../kernel/dependency_injection'
import type { ReadonlyValue } from '../../kernel/state'

/** The device to which the list of cameras scrolls when the user next sees the list. */
export class DeviceScrollTarget {
  static readonly provided = provideInHomeScope(() => new DeviceScrollTarget())

  readonly #deviceId = new BehaviorSubject<string | undefined>(undefined)

  get deviceId(): ReadonlyValue<string | undefined> {
    return this.#deviceId
  }

  scrollTo(id: string | undefined): void {
    this.#deviceId.next(id)
  }
}
