import { expect, type Page } from '@playwright/test'

/** Returns everything that the browser stores for the app. The keys say where it is stored. */
export function readStores(page: Page): Promise<Record<string, string>> {
  return page.evaluate(async () => {
    const resultOf = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    const entries: Record<string, string> = { ...localStorage }
    for (const name of await caches.keys()) entries[name] = ''
    for await (const name of (await navigator.storage.getDirectory()).keys()) entries[name] = ''
    for (const { name = '' } of await indexedDB.databases()) {
      const db = await resultOf(indexedDB.open(name))
      for (const storeName of db.objectStoreNames) {
        const store = db.transaction(storeName).objectStore(storeName)
        const [keys, values] = await Promise.all([resultOf(store.getAllKeys()), resultOf(store.getAll())])
        keys.forEach((key, index) => {
          entries[`${name}/${storeName}/${key}`] = JSON.stringify(values[index])
        })
      }
      db.close()
    }
    return entries
  })
}

/** Entries that belong to the phone, not to a user: flags, news already shown, the names of folders, the app's files. */
const phoneEntries =
  /^secure\/(keys|texts\/first_app_open_date)|^(durable\/records\/)?user_folder$|^(flags|weather_banner|lowest_app_version|last_news_day)$|^app-/

/** Returns where the browser has stored user data. The random names of folders are left out. */
export async function findUserData(page: Page): Promise<string[]> {
  const places = Object.keys(await readStores(page)).filter(place => !phoneEntries.test(place))
  return places.map(place => place.replace(/user\.[^.]+/, 'user'))
}

/**
 * Resolves when the app has stored data in the given box, which is a part of its database. The app shows new data
 * first, and stores it a moment later.
 */
export async function waitUntilStored(page: Page, box: string): Promise<void> {
  await expect
    .poll(async () => Object.values(await readStores(page)).some(text => text.includes(`"${box}"`)))
    .toBe(true)
}
