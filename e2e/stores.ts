import { expect, type Page } from '@playwright/test'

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

/** The phone's own things: the log of this launch page, flags, news that were told, the app's files. */
const ofPhone =
  /^secure\/(keys|texts\/first_app_open_date)|^logs\/|^(flags|weather_banner|lowest_app_version|last_news_day)$|^app-/

/** Where something of a user stands. */
export async function findTraces(page: Page): Promise<string[]> {
  const all = Object.entries(await readStores(page))
  return all.filter(([place, text]) => !ofPhone.test(place) && !text.includes('"key":"owner"')).map(([place]) => place)
}

/** The phone writes down what it shows a moment later. */
export async function waitUntilKept(page: Page, box: string): Promise<void> {
  await expect
    .poll(async () => Object.values(await readStores(page)).some(text => text.includes(`"${box}"`)))
    .toBe(true)
}
