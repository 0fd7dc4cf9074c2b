import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { defer, distinctUntilChanged, filter, type Observable, Subject, startWith, switchMap } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'

export type JsonRecord = Readonly<Record<string, unknown>>

/** The devices as they were last seen. Named here for who only wants to count them. */
export const camerasBox = 'CamerasDB'

interface Entry {
  readonly box: string
  readonly key: string
  readonly valueJson: string
}

interface EntriesSchema extends DBSchema {
  entries: { key: number; value: Entry; indexes: { box: string; box_key: [string, string] } }
}

const openLimitMs = 3000

type Database = IDBPDatabase<EntriesSchema>

/**
 * The app's one local database: JSON records under a key in a named box. Values that can't be read any more are
 * deleted when they are met. Without a database reads fail, and writes are skipped: a cache is not worth an error.
 */
export class KeyValueStore {
  /** Without a key the whole box has changed, without a box everything. */
  readonly #changes = new Subject<{ box?: string; key?: string }>()
  #db: Database | undefined
  #opening: Promise<void> | undefined

  get isAvailable(): boolean {
    return this.#db !== undefined
  }

  /** Whoever reads or writes meanwhile waits for it; an opening that another window holds up is given up. */
  open(): Promise<void> {
    this.#opening ??= Promise.race([this.#openDatabase(), giveUp()]).catch(error => {
      this.#opening = undefined
      throw error
    })
    return this.#opening
  }

  close(): void {
    this.#db?.close()
    this.#forget()
  }

  async getAll(box: string): Promise<JsonRecord[]> {
    const read = (await this.#database()).transaction('entries').store.index('box')
    const records: JsonRecord[] = []
    const unreadable: string[] = []
    for (const entry of await read.getAll(box)) {
      const record = decode(entry.valueJson)
      if (record) records.push(record)
      else unreadable.push(entry.key)
    }
    if (unreadable.length > 0) await this.deleteKeys(box, unreadable)
    return records
  }

  async get(box: string, key: string): Promise<JsonRecord | undefined> {
    const entry = await (await this.#database()).getFromIndex('entries', 'box_key', [box, key])
    if (!entry) return undefined
    const record = decode(entry.valueJson)
    if (!record) await this.delete(box, key)
    return record
  }

  /** The record under the key, at once and after each change. */
  watch(box: string, key: string): Observable<JsonRecord | undefined> {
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
    return (await this.#database()).countFromIndex('entries', 'box', box)
  }

  /** Says whether it wrote: what must not be lost has to tell the user when there is no database. */
  put(box: string, key: string, value: JsonRecord): Promise<boolean> {
    return this.putAll(box, { [key]: value })
  }

  async putAll(box: string, values: Readonly<Record<string, JsonRecord>>): Promise<boolean> {
    const texts = Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)] as const)
    if (texts.length === 0) return true
    return this.#write(box, texts)
  }

  /** The box holds exactly these values afterwards; it is never seen empty or half full in between. */
  async replaceAll(box: string, values: Readonly<Record<string, JsonRecord>>): Promise<boolean> {
    const texts = Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)] as const)
    return this.#write(box, texts, { clearFirst: true })
  }

  async delete(box: string, key: string): Promise<void> {
    await this.deleteKeys(box, [key])
  }

  async deleteKeys(box: string, keys: readonly string[]): Promise<void> {
    const wanted = keys.filter(key => key !== '')
    if (wanted.length === 0) return
    await this.#guardedWrite(async db => {
      const write = db.transaction('entries', 'readwrite')
      for (const key of wanted) {
        const id = await write.store.index('box_key').getKey([box, key])
        if (id !== undefined) await write.store.delete(id)
      }
      await write.done
    })
    for (const key of wanted) this.#changes.next({ box, key })
  }

  async clearBox(box: string): Promise<void> {
    await this.#write(box, [], { clearFirst: true })
  }

  /** All boxes: whatever this user has brought into them. */
  async clear(): Promise<void> {
    await this.#guardedWrite(db => db.clear('entries'))
    this.#changes.next({})
  }

  async #write(box: string, texts: readonly (readonly [string, string])[], { clearFirst = false } = {}) {
    const isWritten = await this.#guardedWrite(async db => {
      const write = db.transaction('entries', 'readwrite')
      const { store } = write
      const former = clearFirst ? await store.index('box').getAllKeys(box) : []
      const ids = clearFirst ? [] : await Promise.all(texts.map(([key]) => store.index('box_key').getKey([box, key])))
      await Promise.all([
        ...former.map(id => store.delete(id)),
        ...texts.map(([key, valueJson], place) => store.put({ box, key, valueJson }, ids[place])),
        write.done,
      ])
    })
    if (clearFirst) this.#changes.next({ box })
    else for (const [key] of texts) this.#changes.next({ box, key })
    return isWritten
  }

  async #guardedWrite(work: (db: Database) => Promise<void>): Promise<boolean> {
    await this.#opening?.catch(() => {})
    const db = this.#db
    if (!db) {
      AppLogger.d('KeyValueStore: skipping write - DB unavailable')
      return false
    }
    try {
      await work(db)
      return true
    } catch (error) {
      if (this.isAvailable) throw error
      AppLogger.d('KeyValueStore: write failed - DB closed during execution')
      return false
    }
  }

  async #database(): Promise<Database> {
    await this.#opening?.catch(() => {})
    if (!this.#db) throw new Error('The local database is not available')
    return this.#db
  }

  async #openDatabase(): Promise<void> {
    const db = await openDB<EntriesSchema>('default', 1, {
      upgrade(db) {
        const entries = db.createObjectStore('entries', { autoIncrement: true })
        entries.createIndex('box', 'box')
        entries.createIndex('box_key', ['box', 'key'], { unique: true })
      },
      // Browsers drop a connection now and then, for example when the phone is short of memory.
      terminated: () => {
        this.#forget()
        this.open().catch(error => AppLogger.e('Failed to open the local database again', error))
      },
    })
    // A newer version of the app in another window must be able to upgrade.
    db.addEventListener('versionchange', () => this.close())
    this.#db = db
  }

  #forget(): void {
    this.#db = undefined
    this.#opening = undefined
  }
}

function giveUp(): Promise<never> {
  return new Promise((_, reject) => {
    setTimeout(() => reject(new Error('The local database does not open')), openLimitMs)
  })
}

function decode(valueJson: string): JsonRecord | undefined {
  try {
    const value: unknown = JSON.parse(valueJson)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonRecord) : undefined
  } catch {
    return undefined
  }
}
