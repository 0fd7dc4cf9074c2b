import type { DBSchema, IDBPDatabase, IDBPTransaction } from 'idb'
import { defer, distinctUntilChanged, filter, type Observable, Subject, startWith, switchMap } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { openDatabase, reuseDatabaseConnection } from '../platform/reuse_database_connection'

export type JsonObject = Readonly<Record<string, unknown>>

interface Entry {
  readonly box: string
  readonly key: string
  readonly valueJson: string
}

interface EntriesSchema extends DBSchema {
  entries: { key: number; value: Entry; indexes: { box: string; box_key: [string, string] } }
}

type Database = IDBPDatabase<EntriesSchema>
type Entries<Mode extends IDBTransactionMode> = IDBPTransaction<EntriesSchema, ['entries'], Mode>['store']

/**
 * The user's main database on the phone: JSON records, each with a key in a named box (table). Records that can't be
 * parsed are deleted when they are read. If the browser can't open the database, reads reject. Writes and deletions
 * never reject: if they fail, for example because the phone's storage is full, the stored records stay as they are.
 */
export class KeyValueStore {
  /** Emits what has changed: one record, or a whole box if `key` is missing. */
  readonly #changes = new Subject<{ box: string; key?: string }>()
  readonly #withDatabase: ReturnType<typeof reuseDatabaseConnection<Database>>
  readonly #prefetched = new Map<string, Promise<readonly Entry[]>>()

  constructor(name: string) {
    this.#withDatabase = reuseDatabaseConnection(() => openEntries(name))
    this.#changes.subscribe(({ box }) => this.#prefetched.delete(box))
  }

  /**
   * Prefetches all records of a box (table) for the next call of `getAll`. Otherwise, while the app starts, the
   * records would only arrive after the first page is rendered.
   */
  readAhead(box: string): void {
    const entries = this.#readBox(box)
    this.#prefetched.set(box, entries)
    // `getAll` reports the error. This only prevents an "unhandled rejection".
    entries.catch(() => {})
  }

  async getAll(box: string): Promise<JsonObject[]> {
    const prefetched = this.#prefetched.get(box)
    this.#prefetched.delete(box)
    const entries = await (prefetched ?? this.#readBox(box))
    const records: JsonObject[] = []
    const unreadable: string[] = []
    for (const entry of entries) {
      const record = decode(entry.valueJson)
      if (record) records.push(record)
      else unreadable.push(entry.key)
    }
    if (unreadable.length > 0) await this.deleteKeys(box, unreadable)
    return records
  }

  async get(box: string, key: string): Promise<JsonObject | undefined> {
    const entry = await this.#read(store => store.index('box_key').get([box, key]))
    if (!entry) return undefined
    const record = decode(entry.valueJson)
    if (!record) await this.delete(box, key)
    return record
  }

  /** Emits the record with this key, first its current state, then each change. */
  watch(box: string, key: string): Observable<JsonObject | undefined> {
    return defer(() =>
      this.#changes.pipe(
        filter(change => change.box === box && (change.key ?? key) === key),
        startWith(undefined),
        switchMap(() => this.get(box, key)),
        distinctUntilChanged((a, b) => a === undefined && b === undefined),
      ),
    )
  }

  count(box: string): Promise<number> {
    return this.#read(store => store.index('box').count(box))
  }

  /**
   * Resolves to false if the record couldn't be stored. For data that must not be lost, check this and tell the user.
   */
  put(box: string, key: string, value: JsonObject): Promise<boolean> {
    return this.putAll(box, { [key]: value })
  }

  async putAll(box: string, values: Readonly<Record<string, JsonObject>>): Promise<boolean> {
    return this.change(box, Object.fromEntries(Object.entries(values).map(([key, value]) => [key, () => value])))
  }

  /**
   * Updates records in one transaction. Each function gets the stored record and returns the new one, or undefined to
   * leave it unchanged. If two windows change the same record at the same time, neither change is lost.
   */
  async change(
    box: string,
    changes: Readonly<Record<string, (current: JsonObject | undefined) => JsonObject | undefined>>,
  ): Promise<boolean> {
    const keys = Object.keys(changes)
    if (keys.length === 0) return true
    const isWritten = await this.#write(async store => {
      const byKey = store.index('box_key')
      const ids = await Promise.all(keys.map(key => byKey.getKey([box, key])))
      const stored = await Promise.all(ids.map(id => (id === undefined ? undefined : store.get(id))))
      await Promise.all(
        keys.map((key, at) => {
          const entry = stored[at]
          const value = changes[key]?.(entry && decode(entry.valueJson))
          return value && store.put({ box, key, valueJson: JSON.stringify(value) }, ids[at])
        }),
      )
    })
    for (const key of keys) this.#changes.next({ box, key })
    return isWritten
  }

  /** Replaces all records of the box in one transaction, so that nobody reads an empty or incomplete box in between. */
  async replaceAll(box: string, values: Readonly<Record<string, JsonObject>>): Promise<boolean> {
    const entries = Object.entries(values).map(([key, value]) => ({ box, key, valueJson: JSON.stringify(value) }))
    const isWritten = await this.#write(async store => {
      const previousIds = await store.index('box').getAllKeys(box)
      await Promise.all([...previousIds.map(id => store.delete(id)), ...entries.map(entry => store.put(entry))])
    })
    this.#changes.next({ box })
    return isWritten
  }

  async delete(box: string, key: string): Promise<void> {
    await this.deleteKeys(box, [key])
  }

  async deleteKeys(box: string, keys: readonly string[]): Promise<void> {
    const validKeys = keys.filter(key => key !== '')
    if (validKeys.length === 0) return
    await this.#write(async store => {
      const ids = await Promise.all(validKeys.map(key => store.index('box_key').getKey([box, key])))
      await Promise.all(ids.map(id => id !== undefined && store.delete(id)))
    })
    for (const key of validKeys) this.#changes.next({ box, key })
  }

  async clearBox(box: string): Promise<void> {
    await this.replaceAll(box, {})
  }

  #readBox(box: string): Promise<readonly Entry[]> {
    return this.#read(store => store.index('box').getAll(box))
  }

  #read<T>(work: (store: Entries<'readonly'>) => Promise<T>): Promise<T> {
    return this.#withDatabase(db => work(db.transaction('entries').store))
  }

  /** Resolves to false if nothing was written or deleted. */
  async #write(work: (store: Entries<'readwrite'>) => Promise<void>): Promise<boolean> {
    try {
      await this.#withDatabase(async db => {
        const transaction = db.transaction('entries', 'readwrite')
        await Promise.all([work(transaction.store), transaction.done])
      })
      return true
    } catch (error) {
      AppLogger.w(`KeyValueStore: failed to write: ${error}`)
      return false
    }
  }
}

const openEntries = (name: string): Promise<Database> =>
  openDatabase<EntriesSchema>(name, 1, created => {
    const entries = created.createObjectStore('entries', { autoIncrement: true })
    entries.createIndex('box', 'box')
    entries.createIndex('box_key', ['box', 'key'], { unique: true })
  })

function decode(valueJson: string): JsonObject | undefined {
  try {
    const value: unknown = JSON.parse(valueJson)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : undefined
  } catch {
    return undefined
  }
}
