import type { DBSchema, IDBPDatabase, IDBPTransaction } from 'idb'
import { defer, distinctUntilChanged, filter, type Observable, Subject, startWith, switchMap } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { openDatabase, reuseDatabaseConnection } from '../platform/reuse_database_connection'
import { ClearCacheUseCase } from './clear_cache_use_case'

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
 * Box (table) and key of an entry that tells whether the database still belongs to the same user. Each `clear` writes
 * a new random value, so that other windows notice that the database was cleared. The entry is missing until the
 * first `clear`.
 */
const ownerPlace: [string, string] = ['', 'owner']
const unread = 'unread'
/** Replaces the owner after a failed `clear`. It never matches the stored owner. */
const notCleared = 'not cleared'

/**
 * The app's main database on the phone: JSON records, each with a key in a named box (table). Records that can't be
 * parsed are deleted when they are read. If the browser can't open the database, reads reject. Writes and deletions
 * never reject, except `clear`: if they fail, for example because the phone's storage is full, the stored records stay
 * as they are. After another window has cleared the database, this window no longer uses it, since it may contain
 * another user's data.
 */
export class KeyValueStore {
  static readonly provided = provideWhileAppIsOpen(get => {
    const keyValueStore = new KeyValueStore()
    get(ClearCacheUseCase).register('local database', () => keyValueStore.clear())
    return keyValueStore
  })

  /**
   * Emits what has changed: one record, a whole box if `key` is missing, or the whole database if `box` is missing,
   * too.
   */
  readonly #changes = new Subject<{ box?: string; key?: string }>()
  readonly #withDatabase = reuseDatabaseConnection(() => this.#open())
  #owner: string | undefined = unread
  readonly #prefetched = new Map<string, Promise<readonly Entry[] | undefined>>()

  constructor() {
    this.#changes.subscribe(({ box }) => (box === undefined ? this.#prefetched.clear() : this.#prefetched.delete(box)))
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
    for (const entry of entries ?? []) {
      const record = decode(entry.valueJson)
      if (record) records.push(record)
      else unreadable.push(entry.key)
    }
    if (unreadable.length > 0) await this.deleteKeys(box, unreadable)
    return records
  }

  async get(box: string, key: string): Promise<JsonObject | undefined> {
    const entry = await this.#read(async store => store.index('box_key').get([box, key]))
    if (!entry) return undefined
    const record = decode(entry.valueJson)
    if (!record) await this.delete(box, key)
    return record
  }

  /** Emits the record with this key, first its current state, then each change. */
  watch(box: string, key: string): Observable<JsonObject | undefined> {
    return defer(() =>
      this.#changes.pipe(
        filter(change => (change.box ?? box) === box && (change.key ?? key) === key),
        startWith(undefined),
        switchMap(() => this.get(box, key)),
        distinctUntilChanged((a, b) => a === undefined && b === undefined),
      ),
    )
  }

  async count(box: string): Promise<number> {
    return (await this.#read(async store => store.index('box').count(box))) ?? 0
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

  /**
   * Deletes all records. Other open windows of the app can't use the database afterwards, since they may still show the
   * previous user's data. Rejects if the records can't be deleted. Until another call has deleted them, the database
   * can't be used then, since the next user must not see them.
   */
  async clear(): Promise<void> {
    const owner = String(Math.random())
    const isReplaced = await this.#write(async store => {
      await store.clear()
      await store.put(ownerEntry(owner))
    }, 'anyOwner')
    // If the phone's storage is full, the browser can't store the new owner. It then also undoes the deletion, which
    // works on its own.
    const isCleared = isReplaced || (await this.#write(store => store.clear(), 'anyOwner'))
    this.#owner = isReplaced ? owner : isCleared ? undefined : notCleared
    this.#changes.next({})
    if (!isCleared) throw new Error('The database can’t be cleared')
  }

  #readBox(box: string): Promise<readonly Entry[] | undefined> {
    return this.#read(async store => store.index('box').getAll(box))
  }

  #read<T>(work: (store: Entries<'readonly'>) => Promise<T>): Promise<T | undefined> {
    return this.#withDatabase(async db => {
      const { store } = db.transaction('entries')
      return (await this.#isStillOwner(store)) ? work(store) : undefined
    })
  }

  /** Resolves to false if nothing was written or deleted. */
  async #write(
    work: (store: Entries<'readwrite'>) => Promise<void>,
    allowed: 'currentOwner' | 'anyOwner' = 'currentOwner',
  ): Promise<boolean> {
    try {
      return await this.#withDatabase(async db => {
        const transaction = db.transaction('entries', 'readwrite')
        if (allowed === 'currentOwner' && !(await this.#isStillOwner(transaction.store))) {
          AppLogger.d('KeyValueStore: skipping write - it belongs to another user by now')
          return false
        }
        await Promise.all([work(transaction.store), transaction.done])
        return true
      })
    } catch (error) {
      AppLogger.w(`KeyValueStore: failed to write: ${error}`)
      return false
    }
  }

  async #isStillOwner(store: Entries<'readonly'> | Entries<'readwrite'>): Promise<boolean> {
    return (await ownerOf(store)) === this.#owner
  }

  async #open(): Promise<Database> {
    const db = await openDatabase<EntriesSchema>('default', 1, created => {
      const entries = created.createObjectStore('entries', { autoIncrement: true })
      entries.createIndex('box', 'box')
      entries.createIndex('box_key', ['box', 'key'], { unique: true })
    })
    if (this.#owner === unread) this.#owner = await ownerOf(db.transaction('entries').store)
    return db
  }
}

async function ownerOf(store: Entries<'readonly'> | Entries<'readwrite'>): Promise<string | undefined> {
  return (await store.index('box_key').get(ownerPlace))?.valueJson
}

const ownerEntry = (owner: string): Entry => ({ box: ownerPlace[0], key: ownerPlace[1], valueJson: owner })

function decode(valueJson: string): JsonObject | undefined {
  try {
    const value: unknown = JSON.parse(valueJson)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : undefined
  } catch {
    return undefined
  }
}
