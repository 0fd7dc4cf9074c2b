import type { Page } from '@playwright/test'

/** Everything that the browser keeps for the app: what stands where, as text. */
export function readStores(page: Page): Promise<Record<string, string>> {
  return page.evaluate(async () => {
    const ended = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    const found: Record<string, string> = { ...localStorage }
    for (const name of await caches.keys()) found[name] = ''
    for (const { name = '' } of await indexedDB.databases()) {
      const db = await ended(indexedDB.open(name))
      for (const storeName of db.objectStoreNames) {
        const store = db.transaction(storeName).objectStore(storeName)
        const [keys, values] = await Promise.all([ended(store.getAllKeys()), ended(store.getAll())])
        keys.forEach((key, index) => {
          found[`${name}/${storeName}/${key}`] = JSON.stringify(values[index])
        })
      }
      db.close()
    }
    return found
  })
}

/** Ends when what the app is storing just now stands there: the browser lets us read only after that. */
export async function stored(page: Page): Promise<void> {
  await readStores(page)
}
