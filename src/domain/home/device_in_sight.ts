import { BehaviorSubject } from 'rxjs'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'

/** A device that the list of cameras is to stand at when the user sees it next, also among sixty. */
export class DeviceInSight {
  static readonly provided = inHome(() => new DeviceInSight())

  readonly #wanted = new BehaviorSubject<string | undefined>(undefined)

  get wanted(): Value<string | undefined> {
    return this.#wanted
  }

  want(id: string | undefined): void {
    this.#wanted.next(id)
  }
}
