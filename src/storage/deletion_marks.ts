import * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { generateUuid } from '../utils/generate_uuid'
import { type DurableRecord, DurableStore } from './durable_store'

/**
 * - `clear_due`: why stored data has to be deleted at the next start
 * - `account_deletion`: the ID of a user whose account is being deleted, until their data on the phone is deleted, too
 */
type DeletionMark = 'clear_due' | 'account_deletion'

const recordOf = (key: string): DurableRecord<string | undefined> => ({
  key,
  kind: z.optional(z.string()),
  byDefault: undefined,
})

/**
 * A random value that changes with each deletion of a user's data. It's stored both in the database and in
 * `localStorage`. If the two differ, `localStorage` is older than the last deletion.
 */
const lastDeletionKey = 'last_deletion'

/**
 * Remembers what has to be deleted, even if the phone ends the app a moment later or its storage is full. Never
 * rejects: marks that the database can't store are written to `localStorage`, which has a quota of its own.
 */
export class DeletionMarks {
  static readonly provided = provideWhileAppIsOpen(get => new DeletionMarks(get(DurableStore), get(SynchronousStorage)))

  constructor(
    private readonly durableStore: Pick<DurableStore, 'read' | 'set'>,
    private readonly storage: SynchronousStorage,
  ) {}

  /** Returns the value of a mark, or undefined if it isn't set. */
  async read(mark: DeletionMark): Promise<string | undefined> {
    const [stored, isLocalOutdated] = await Promise.all([this.#readDurable(mark), this.isLocalStorageOutdated()])
    return stored ?? (isLocalOutdated ? undefined : this.storage.get(mark))
  }

  /** Sets a mark, or removes it if `value` is undefined. Resolves when the change is on the disk. */
  async write(mark: DeletionMark, value: string | undefined): Promise<void> {
    try {
      await this.durableStore.set(recordOf(mark), value)
      this.storage.set(mark, undefined)
    } catch (error) {
      AppLogger.w(`The mark ${mark} can only be stored in localStorage: ${error}`)
      this.storage.set(mark, value)
    }
  }

  /**
   * Call this after a user's data was deleted from `localStorage`. That deletion only reaches the disk up to a minute
   * later: see `isLocalStorageOutdated`.
   */
  async recordDeletion(): Promise<void> {
    const record = recordOf(lastDeletionKey)
    // If the phone's storage is full, the database can still delete the previous value, which is a change as well.
    const value = await this.durableStore
      .set(record, generateUuid())
      .catch(() => this.durableStore.set(record, undefined))
      // The database still contains the previous value. With a different one in `localStorage`, the next start would
      // delete the data of the next user.
      .catch(() => this.storage.get(lastDeletionKey))
    this.storage.set(lastDeletionKey, value)
  }

  /**
   * Whether `localStorage` contains data that was already deleted, because the phone ended the app before the deletion
   * had reached the disk.
   */
  async isLocalStorageOutdated(): Promise<boolean> {
    try {
      return (await this.durableStore.read(recordOf(lastDeletionKey))) !== this.storage.get(lastDeletionKey)
    } catch {
      return false
    }
  }

  /** Call this when the outdated data in `localStorage` was deleted again. */
  async updateLocalStorage(): Promise<void> {
    for (const mark of ['clear_due', 'account_deletion'] as const) this.storage.set(mark, undefined)
    this.storage.set(lastDeletionKey, await this.#readDurable(lastDeletionKey))
  }

  #readDurable(key: string): Promise<string | undefined> {
    return this.durableStore.read(recordOf(key)).catch(() => undefined)
  }
}
