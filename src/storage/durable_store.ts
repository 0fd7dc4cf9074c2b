import type { DBSchema } from 'idb'
import * as z from 'zod/mini'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { openDatabase, reuseDatabaseConnection } from '../platform/reuse_database_connection'
import { isDeepEqual } from '../utils/is_deep_equal'

/** Typed key of a record in the `DurableStore`. A stored value that can't be parsed counts as the default. */
export interface DurableRecord<T> {
  readonly key: string
  readonly kind: z.ZodMiniType<T>
  readonly byDefault: NoInfer<T>
}

interface RecordsSchema extends DBSchema {
  records: { key: string; value: unknown }
}

/**
 * Stores the few records that must not be lost even if the phone ends the app a moment later: pending payments, the
 * name of the signed-in user's folder, and whether automatic purchases were switched off. (The browser's `localStorage`
 * only reaches the disk up to a minute late.) The records are independent of the signed-in user, and a sign-out doesn't
 * delete them. All windows of the app share them.
 */
export class DurableStore {
  static readonly provided = provideWhileAppIsOpen(() => new DurableStore())

  readonly #withDatabase = reuseDatabaseConnection(
    () => openDatabase<RecordsSchema>('durable', 1, db => void db.createObjectStore('records')),
    { isSmall: true },
  )

  /** Rejects if the browser can't open or read the database. */
  async check(): Promise<void> {
    await this.#withDatabase(db => db.count('records'))
  }

  /** Rejects if the browser can't read the database. */
  async read<T>(record: DurableRecord<T>): Promise<T> {
    return parse(record, await this.#withDatabase(db => db.get('records', record.key)))
  }

  /**
   * Updates a record in one transaction, so that simultaneous changes by two windows don't undo each other. Resolves to
   * the new value when it's on the disk. Rejects if it can't be stored, for example because the phone's storage is
   * full. If the new value is undefined, the record is deleted, which also works if the storage is full.
   */
  change<T>(record: DurableRecord<T>, update: (current: T) => T): Promise<T> {
    let written: { readonly value: T } | undefined
    return this.#withDatabase(async db => {
      const transaction = db.transaction('records', 'readwrite', { durability: 'strict' })
      const write = async () => {
        const stored: unknown = await transaction.store.get(record.key)
        // If the connection broke just after the change was stored, don't apply it twice.
        if (written && isDeepEqual(stored, written.value)) return written.value
        const value = update(parse(record, stored))
        written = { value }
        await (value === undefined ? transaction.store.delete(record.key) : transaction.store.put(value, record.key))
        return value
      }
      const [value] = await Promise.all([write(), transaction.done])
      return value
    })
  }

  set<T>(record: DurableRecord<T>, value: T): Promise<T> {
    return this.change(record, () => value)
  }
}

function parse<T>({ kind, byDefault }: DurableRecord<T>, stored: unknown): T {
  const parsed = stored === undefined ? undefined : z.safeParse(kind, stored)
  return parsed?.success ? parsed.data : byDefault
}
