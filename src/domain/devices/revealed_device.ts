import { BehaviorSubject } from 'rxjs'
import { inHome } from '../../kernel/scope'

/** A device that the user has just got. The list leads to its card as soon as it has one. */
export class RevealedDevice {
  static readonly provided = inHome(() => new RevealedDevice())

  readonly id = new BehaviorSubject<string | undefined>(undefined)
}
