import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import type { Value } from '../../kernel/state'
import type { KeyValueStore } from '../../storage/key_value_store'

const closedGroupsBox = 'CamerasViewDB'
const key = 'expand_groups'

/** Which groups of the list the user has folded up. All are open at first. */
export class ClosedGroups {
  readonly #ids = new BehaviorSubject<ReadonlySet<number>>(new Set())

  /** Ends when the last choice is known, so that no group folds up before the user's eyes. */
  readonly restored: Promise<void>

  constructor(private readonly store: KeyValueStore) {
    this.restored = this.#restore()
  }

  get ids(): Value<ReadonlySet<number>> {
    return this.#ids
  }

  toggle(id: number): void {
    const ids = new Set(this.#ids.value)
    if (!ids.delete(id)) ids.add(id)
    this.#ids.next(ids)
    const isOpen = Object.fromEntries([...ids].map(closed => [closed, false]))
    this.store.put(closedGroupsBox, key, isOpen).catch(error => AppLogger.e('Failed to persist expand state', error))
  }

  async #restore(): Promise<void> {
    try {
      const isOpen = (await this.store.get(closedGroupsBox, key)) ?? {}
      this.#ids.next(new Set(Object.keys(isOpen).flatMap(id => (isOpen[id] === false ? Number(id) : []))))
    } catch (error) {
      AppLogger.e('The folded groups are unknown', error)
    }
  }
}
