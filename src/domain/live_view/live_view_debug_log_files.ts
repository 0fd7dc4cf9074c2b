/*
 * Keeps log files as blobs in an IndexedDB store and hands the newest ones out as `File` objects.
 * Each operation goes through the one connection helper made in the constructor. Nothing here
 * removes old files on its own: they stay until a caller runs `deleteOld` or `delete`.
 */
import type { DBSchema, IDBPDatabase } from 'idb'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import { openDatabase, reuseDatabaseConnection } from '../../platform/reuse_database_connection'
import { Folder } from '../../storage/folder'

interface StoredFile {
  readonly name: string
  readonly modifiedAt: number
  readonly content: Blob
}

interface FilesSchema extends DBSchema {
  files: { key: string; value: StoredFile }
}

const maxAgeMs = 14 * 24 * 3_600_000
const maxFilesInReport = 3

/** Logs of live views, stored for bug reports. */
export class LiveViewDebugLogFiles {
  static readonly provided = provideWhileSignedIn(
    get => new LiveViewDebugLogFiles(get(Folder).nameOf('live_view_logs')),
  )

  readonly #withDatabase: ReturnType<typeof reuseDatabaseConnection<IDBPDatabase<FilesSchema>>>

  constructor(databaseName: string) {
    this.#withDatabase = reuseDatabaseConnection(() =>
      openDatabase<FilesSchema>(databaseName, 1, db => void db.createObjectStore('files')),
    )
  }

  async write(name: string, content: Blob): Promise<void> {
    // The object store has no key path, so the name is passed separately as the key. Writing a
    // name again replaces its content and renews its age.
    await this.#withDatabase(db => db.put('files', { name, content, modifiedAt: Date.now() }, name))
  }

  async delete(names: readonly string[]): Promise<void> {
    await this.#withDatabase(db => Promise.all(names.map(name => db.delete('files', name))))
  }

  async deleteOld(now = Date.now()): Promise<void> {
    const files = await this.#withDatabase(db => db.getAll('files'))
    // A file that is exactly 14 days old is kept, because only a greater age counts.
    await this.delete(files.filter(({ modifiedAt }) => now - modifiedAt > maxAgeMs).map(({ name }) => name))
  }

  /** The newest files, for a bug report. Empty if they can't be read. */
  async latestLogFiles(): Promise<File[]> {
    try {
      const stored = await this.#withDatabase(db => db.getAll('files'))
      // Empty files are dropped before the list is cut to three, so they can't take the place of a
      // useful one.
      const files = stored.filter(({ content }) => content.size > 0)
      files.sort((one, other) => other.modifiedAt - one.modifiedAt)
      return files
        .slice(0, maxFilesInReport)
        .map(({ name, content, modifiedAt }) => new File([content], name, { lastModified: modifiedAt }))
    } catch (error) {
      AppLogger.e('LiveView: Failed to get log files', error)
      return []
    }
  }
}
