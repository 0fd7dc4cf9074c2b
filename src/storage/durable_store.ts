import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import * as z from 'zod/mini'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { detectLostConnection, reuseDatabaseConnection } from '../platform/reuse_database_connection'

/** Typed key of a record in the `DurableStore`. A stored value that can't be parsed counts as the default. */
export interface DurableRecord<T> {
  readonly key: string
  readonly kind: z.ZodMiniType<T>
  readonly byDefault: NoInfer<T>
}

/**
 * An old phone may need many seconds to open a database while the app starts. Without this one, the app wouldn't know
 * about payments, and about data that has to be deleted.
 */
const openingTimeoutMs = 15_000

interface RecordsSchema extends DBSchema {
  records: { key: string; value: unknown }
}

/**
 * Stores the few records that must not be lost even if the phone ends the app a moment later: pending payments, marks
 * for data that has to be deleted, and whether automatic purchases were switched off. (The browser's `localStorage`
 * only reaches the disk up to a minute late.) The records are independent of the signed-in user, and a sign-out doesn't
 * delete them. All windows of the app share them.
 */
export class DurableStore {
  static readonly provided = provideWhileAppIsOpen(() => new DurableStore())

  readonly #connect = reuseDatabaseConnection(openDatabase, openingTimeoutMs)

  /** Opens the database ahead of the first call. While the app starts, that saves time. */
  open(): void {
    // `read` reports the error. This only prevents an "unhandled rejection".
    this.#connect().catch(() => {})
  }

  /** Rejects if the browser can't open the database. */
  async read<T>(record: DurableRecord<T>): Promise<T> {
    const db = await this.#connect()
    return parse(record, await db.get('records', record.key))
  }

  /**
   * Updates a record in one transaction, so that simultaneous changes by two windows don't undo each other. Resolves to
   * the new value when it's on the disk. Rejects if it can't be stored, for example because the phone's storage is
   * full. If the new value is undefined, the record is deleted, which also works if the storage is full.
   */
  async change<T>(record: DurableRecord<T>, update: (current: T) => T): Promise<T> {
    const db = await this.#connect()
    const transaction = db.transaction('records', 'readwrite', { durability: 'strict' })
    const write = async () => {
      const value = update(parse(record, await transaction.store.get(record.key)))
      await (value === undefined ? transaction.store.delete(record.key) : transaction.store.put(value, record.key))
      return value
    }
    const [value] = await Promise.all([write(), transaction.done])
    return value
  }

  set<T>(record: DurableRecord<T>, value: T): Promise<T> {
    return this.change(record, () => value)
  }
}

function parse<T>({ kind, byDefault }: DurableRecord<T>, stored: unknown): T {
  const parsed = stored === undefined ? undefined : z.safeParse(kind, stored)
  return parsed?.success ? parsed.data : byDefault
}

const openDatabase = (onLost: () => void): Promise<IDBPDatabase<RecordsSchema>> =>
  openDB<RecordsSchema>('durable', 1, {
    upgrade(db) {
      db.createObjectStore('records')
    },
    ...detectLostConnection(onLost),
  })
