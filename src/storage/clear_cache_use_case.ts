import { deleteDB } from 'idb'
import { AppLogger } from '../diagnostics/app_logger'
import { type DependencyGetter, provideWhileAppIsOpen } from '../kernel/scope'
import { openPrivateFiles } from '../platform/private_files'
import { SecureStore } from '../platform/secure_store'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { findFolderOf, folderContent, nameInFolder } from './folder_names'
import { UserFolder } from './user_folder'

/** iPhones may cut off a storage while the app is in the background. The others are searched nevertheless. */
const responseTimeoutMs = 3000

const dependenciesOf = (get: DependencyGetter) => ({
  userFolder: get(UserFolder),
  secureStore: get(SecureStore),
  storage: get(SynchronousStorage),
})

/**
 * Deletes the folders that nobody uses any more: see `UserFolder`. This is only tidying up, after each sign-out and at
 * each start. If it fails or the phone ends the app, the next start continues.
 */
export class ClearCacheUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new ClearCacheUseCase(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Resolves when all unused folders are deleted. That may take until other windows are closed. Never rejects. */
  async clearAll(): Promise<void> {
    AppLogger.d('Cache: clear all')
    // This window's own locks would delay the deletion until it's closed.
    const others = [...(await this.#findFolders())].filter(name => !this.services.userFolder.isUsedByThisWindow(name))
    await Promise.all(others.map(name => this.#deleteIfUnused(name)))
  }

  async #findFolders(): Promise<ReadonlySet<string>> {
    const places = await Promise.all([
      this.services.storage.listKeys(),
      listWithinLimit(() => this.services.secureStore.listKeys()),
      // Firefox has had this function since version 126. In older versions, the other places tell the names.
      listWithinLimit(async () => (await indexedDB.databases()).map(({ name = '' }) => name)),
      listWithinLimit(() => caches.keys()),
      listWithinLimit(listPrivateFiles),
    ])
    return new Set(places.flat().flatMap(place => findFolderOf(place) ?? []))
  }

  async #deleteIfUnused(folder: string): Promise<void> {
    const work = async () => {
      if (await this.services.userFolder.isUnused(folder)) await this.#delete(folder)
    }
    try {
      // Windows that use the folder hold a shared lock with its name.
      await (navigator.locks ? navigator.locks.request(folder, work) : work())
    } catch (error) {
      AppLogger.w(`Cache: can not clear ${folder}: ${error}`)
    }
  }

  async #delete(folder: string): Promise<void> {
    const { secureStore, storage } = this.services
    const prefix = nameInFolder(folder, '')
    storage.clear(prefix)
    const { databases, caches: cacheNames, files } = folderContent
    const results: readonly PromiseSettledResult<unknown>[] = await Promise.allSettled([
      secureStore.clear(prefix),
      // These functions are `async`, because some browsers throw an error at once if they refuse access.
      ...databases.map(async name => deleteDB(nameInFolder(folder, name))),
      ...cacheNames.map(async name => globalThis.caches?.delete(nameInFolder(folder, name))),
      ...files.map(name => deletePrivateFiles(nameInFolder(folder, name))),
    ])
    const failure = results.find(result => result.status === 'rejected')
    if (!failure) return
    // Remember the name, so that the next start tries again.
    storage.set(prefix, '')
    throw failure.reason
  }
}

async function listWithinLimit(list: () => Promise<readonly string[]>): Promise<readonly string[]> {
  try {
    return (await waitForResultOrTimeout(list(), responseTimeoutMs)) ?? []
  } catch {
    return []
  }
}

async function listPrivateFiles(): Promise<readonly string[]> {
  const root = await openPrivateFiles()
  const names: string[] = []
  if (root) for await (const name of root.keys()) names.push(name)
  return names
}

async function deletePrivateFiles(name: string): Promise<void> {
  const root = await openPrivateFiles()
  for (let attempt = 1; root; attempt++) {
    try {
      return await root.removeEntry(name, { recursive: true })
    } catch (error) {
      if (error instanceof DOMException && error.name === 'NotFoundError') return
      // Browsers may need a moment to close the files of a closed window.
      if (attempt === 10) throw error
      await waitMilliseconds(500)
    }
  }
}
