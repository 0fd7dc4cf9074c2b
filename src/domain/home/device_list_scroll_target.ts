import { BehaviorSubject } from 'rxjs'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'

/** The device to which the list of cameras scrolls when the user next sees the list. */
export class DeviceListScrollTarget {
  static readonly provided = provideWhileSignedIn(() => new DeviceListScrollTarget())

  readonly #deviceId = new BehaviorSubject<string | undefined>(undefined)

  get deviceId(): ObservableValue<string | undefined> {
    return this.#deviceId
  }

  scrollTo(id: string | undefined): void {
    this.#deviceId.next(id)
  }
}
