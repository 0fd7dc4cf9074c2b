import { BehaviorSubject } from 'rxjs'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'

/** The device to which the list of cameras scrolls when the user sees it next. */
export class DeviceInSight {
  static readonly provided = inHome(() => new DeviceInSight())

  readonly #deviceId = new BehaviorSubject<string | undefined>(undefined)

  get wanted(): Value<string | undefined> {
    return this.#deviceId
  }

  want(id: string | undefined): void {
    this.#deviceId.next(id)
  }
}
