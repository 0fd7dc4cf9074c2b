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

/**
 * Entries that belong to the phone, not to a user: the log since the launch page opened, flags, news already shown, a
 * random value that changes with each deletion of a user's data, the app's files.
 */
const phoneEntries =
  /^secure\/(keys|texts\/first_app_open_date)|^logs\/|^(flags|weather_banner|lowest_app_version|last_news_day)$|last_deletion$|^app-/

/** Returns the names of all entries in the browser's storage that contain user data. */
export async function findUserData(page: Page): Promise<string[]> {
  const all = Object.entries(await readStores(page))
  return all
    .filter(([place, text]) => !phoneEntries.test(place) && !text.includes('"key":"owner"'))
    .map(([place]) => place)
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
