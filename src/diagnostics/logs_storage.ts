import type { DBSchema, IDBPDatabase } from 'idb'
import { openDatabase, reuseDatabaseConnection } from '../platform/reuse_database_connection'

type FileNumber = 1 | 2

interface LogFile {
  readonly size: number
  readonly modifiedAt: number
}

interface LogsSchema extends DBSchema {
  files: { key: FileNumber; value: LogFile }
  chunks: { key: number; value: { file: FileNumber; text: string }; indexes: { file: FileNumber } }
}

type Database = IDBPDatabase<LogsSchema>

const maxFileBytes = 5 * 1024 * 1024 - 1
const flushAfterMs = 1000
/** Limits the entries that are kept in memory while the phone's storage is full. */
const maxPendingCharacters = 200_000

/**
 * Stores the log in two files. When one file is full, the other is cleared, and new entries are written there. So the
 * latest five to ten megabytes are available for a bug report. If the phone's storage is full, and while nobody is signed
 * in, the latest entries stay in memory.
 */
export class LogsStorage {
  #pending: string[] = []
  #timer: ReturnType<typeof setTimeout> | undefined
  #writing: Promise<void> = Promise.resolve()
  readonly #withDatabase = reuseDatabaseConnection(() => openLogs(this.databaseName ?? ''))

  /** Without the name of a database, the log is only kept in memory. */
  constructor(
    private readonly databaseName?: string,
    private readonly hadUser = databaseName !== undefined,
  ) {}

  /**
   * Returns the log of the next user. It begins with what was logged since the start, unless that may be about a previous
   * user.
   */
  startNext(databaseName: string | undefined): LogsStorage {
    const next = new LogsStorage(databaseName, this.hadUser || databaseName !== undefined)
    if (!this.hadUser) for (const entry of this.#pending) next.append(entry)
    clearTimeout(this.#timer)
    this.#pending = []
    return next
  }

  append(text: string): void {
    this.#pending.push(text)
    this.#timer ??= setTimeout(() => void this.flush(), flushAfterMs)
  }

  /** Writes pending entries at once. Call this when the page may be closed. */
  flush(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (this.databaseName === undefined) {
      this.#pending = takeLatest(this.#pending)
      return this.#writing
    }
    const entries = this.#pending.splice(0)
    if (entries.length > 0) {
      this.#writing = this.#writing
        .then(() => this.#withDatabase(db => writeEntries(db, entries)))
        .catch(() => {
          this.#pending = takeLatest([...entries, ...this.#pending])
        })
    }
    return this.#writing
  }

  /** Returns the log files, without empty ones. Entries that can't be written are at the end of the newer file. */
  async getLogFiles(): Promise<File[]> {
    await this.flush()
    const pending = [...this.#pending]
    const stored = this.databaseName === undefined ? Promise.resolve([]) : this.#withDatabase(readFiles)
    const files = await stored.catch(error => {
      if (pending.length === 0) throw error
      return []
    })
    if (pending.length === 0) return files
    if (files.length === 0) return [createLogFile(1, pending, Date.now())]
    const newest = Math.max(...files.map(({ lastModified }) => lastModified))
    return files.map(file =>
      file.lastModified === newest
        ? new File([file, ...pending], file.name, { type: file.type, lastModified: newest })
        : file,
    )
  }
}

function takeLatest(entries: readonly string[]): string[] {
  let characters = 0
  const first = entries.findLastIndex(entry => {
    characters += entry.length
    return characters > maxPendingCharacters
  })
  return entries.slice(first + 1)
}

const createLogFile = (number: FileNumber, texts: string[], lastModified: number): File =>
  new File(texts, `quarrow_log_${number}.txt`, { type: 'text/plain', lastModified })

async function readFiles(db: Database): Promise<File[]> {
  const files: File[] = []
  for (const number of [1, 2] as const) {
    const file = await db.get('files', number)
    if (!file || file.size === 0) continue
    const chunks = await db.getAllFromIndex('chunks', 'file', number)
    const texts = chunks.map(({ text }) => text)
    files.push(createLogFile(number, texts, file.modifiedAt))
  }
  return files
}

async function writeEntries(db: Database, entries: readonly string[]): Promise<void> {
  const write = db.transaction(['files', 'chunks'], 'readwrite')
  const files = write.objectStore('files')
  const chunks = write.objectStore('chunks')
  const stored = { 1: await files.get(1), 2: await files.get(2) }
  let current: FileNumber = (stored[2]?.modifiedAt ?? 0) > (stored[1]?.modifiedAt ?? 0) ? 2 : 1
  let size = stored[current]?.size ?? 0
  let text = ''
  // Always increases, even if the phone's clock was set back: the file written last has to be the newer one.
  let modifiedAt = Math.max(Date.now(), (stored[1]?.modifiedAt ?? 0) + 1, (stored[2]?.modifiedAt ?? 0) + 1)
  const save = async () => {
    if (text) await chunks.add({ file: current, text })
    await files.put({ size, modifiedAt: modifiedAt++ }, current)
    text = ''
  }
  for (const entry of entries) {
    const bytes = new TextEncoder().encode(entry).length
    if (size + bytes > maxFileBytes) {
      await save()
      current = current === 1 ? 2 : 1
      for (const key of await chunks.index('file').getAllKeys(current)) await chunks.delete(key)
      size = 0
    }
    text += entry
    size += bytes
  }
  await save()
  await write.done
}

const openLogs = (name: string): Promise<Database> =>
  openDatabase<LogsSchema>(name, 1, db => {
    db.createObjectStore('files')
    db.createObjectStore('chunks', { autoIncrement: true }).createIndex('file', 'file')
  })
