import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { detectLostConnection, reuseDatabaseConnection } from '../../platform/reuse_database_connection'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'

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
  static readonly provided = provideWhileAppIsOpen(get => {
    const files = new LiveViewDebugLogFiles()
    get(ClearCacheUseCase).register('live-view logs', () => files.clear())
    return files
  })

  readonly #open = reuseDatabaseConnection(openFiles)

  async write(name: string, content: Blob): Promise<void> {
    const db = await this.#open()
    await db.put('files', { name, content, modifiedAt: Date.now() }, name)
  }

  async delete(names: readonly string[]): Promise<void> {
    const db = await this.#open()
    await Promise.all(names.map(name => db.delete('files', name)))
  }

  async deleteOld(now = Date.now()): Promise<void> {
    const db = await this.#open()
    const old = (await db.getAll('files')).filter(({ modifiedAt }) => now - modifiedAt > maxAgeMs)
    await this.delete(old.map(({ name }) => name))
  }

  /** The newest files, for a bug report. Empty if they can't be read. */
  async latestLogFiles(): Promise<File[]> {
    try {
      const db = await this.#open()
      const files = (await db.getAll('files')).filter(({ content }) => content.size > 0)
      files.sort((one, other) => other.modifiedAt - one.modifiedAt)
      return files
        .slice(0, maxFilesInReport)
        .map(({ name, content, modifiedAt }) => new File([content], name, { lastModified: modifiedAt }))
    } catch (error) {
      AppLogger.e('LiveView: Failed to get log files', error)
      return []
    }
  }

  async clear(): Promise<void> {
    await (await this.#open()).clear('files')
  }
}

const openFiles = (onLost: () => void): Promise<IDBPDatabase<FilesSchema>> =>
  openDB<FilesSchema>('live_view_logs', 1, {
    upgrade(db) {
      db.createObjectStore('files')
    },
    ...detectLostConnection(onLost),
  })
