import type { Page } from '@playwright/test'

/**
 * What has happened to the app's databases when the user returns to the app:
 * - `once`: the next use of each open connection fails
 * - `closed`: all uses of the open connections fail, but new connections work
 * - `aborted`: running transactions are aborted, and the next one of each connection
 * - `refused`: the browser refuses new connections, too, until the page is reloaded
 */
export const databaseFaults = ['once', 'closed', 'aborted', 'refused'] as const
/** `silent`: the browser no longer responds to any use, until the page is reloaded */
type DatabaseFault = (typeof databaseFaults)[number] | 'silent'

interface Simulation {
  readonly goToBackground: () => void
  readonly returnWith: (fault: DatabaseFault) => void
}

/** Lets a test cut off the databases of this page, as iPhones do in the background. Call this before the app opens. */
export async function prepareLostDatabases(page: Page): Promise<void> {
  await page.addInitScript(installSimulation)
}

/** Puts the app into the background for a moment. Resolves when the user is back. */
export async function returnWithLostDatabases(page: Page, fault: DatabaseFault): Promise<void> {
  await page.evaluate('databaseSimulation.goToBackground()')
  await page.waitForTimeout(300)
  const isReloaded = fault === 'refused' ? page.waitForEvent('load') : undefined
  await page.evaluate(`databaseSimulation.returnWith('${fault}')`).catch(() => {})
  await isReloaded
}

/** Like `returnWithLostDatabases` with `refused`, for tests in which the app must not reload the page. */
export async function returnWithoutReload(page: Page): Promise<void> {
  await page.evaluate('databaseSimulation.goToBackground()')
  await page.evaluate("databaseSimulation.returnWith('refused')")
  // The app may take some seconds to decide whether to reload.
  await page.waitForTimeout(3000)
}

/** Cuts off all open connections again and again while the test goes on. */
export async function keepCuttingDatabases(page: Page): Promise<void> {
  await prepareLostDatabases(page)
  await page.addInitScript("setInterval(() => databaseSimulation.returnWith('closed'), 1500)")
}

/** Runs in the page. */
function installSimulation(): void {
  const opened = new Set<IDBDatabase>()
  const closed = new WeakSet<IDBDatabase>()
  const failingOnce = new Set<IDBDatabase>()
  const abortingOnce = new Set<IDBDatabase>()
  const running = new Set<IDBTransaction>()
  let isRefused = false
  let isSilent = false
  let isHidden = false

  const { addEventListener } = EventTarget.prototype
  for (const { prototype } of [IDBRequest, IDBTransaction])
    prototype.addEventListener = function (type: string, listener: EventListenerOrEventListenerObject) {
      if (!isSilent) addEventListener.call(this, type, listener)
    }

  const { open } = IDBFactory.prototype
  IDBFactory.prototype.open = function (...args) {
    // Browsers report the error with an event. For the app, an exception is the same.
    if (isRefused) throw new DOMException('Connection to Indexed Database server lost', 'UnknownError')
    const request = open.apply(this, args)
    request.addEventListener('success', () => opened.add(request.result))
    return request
  }

  const { transaction } = IDBDatabase.prototype
  IDBDatabase.prototype.transaction = function (...args) {
    if (failingOnce.delete(this) || closed.has(this)) {
      throw new DOMException('The database connection is closing.', 'InvalidStateError')
    }
    const result = transaction.apply(this, args)
    running.add(result)
    for (const end of ['complete', 'abort']) result.addEventListener(end, () => running.delete(result))
    if (abortingOnce.delete(this)) queueMicrotask(() => queueMicrotask(() => abort(result)))
    return result
  }
  const abort = (each: IDBTransaction) => {
    try {
      each.abort()
    } catch {
      // It has already ended.
    }
  }

  Object.defineProperty(Document.prototype, 'visibilityState', { get: () => (isHidden ? 'hidden' : 'visible') })
  Object.defineProperty(Document.prototype, 'hidden', { get: () => isHidden })
  const setHidden = (value: boolean) => {
    isHidden = value
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  }
  const databaseSimulation: Simulation = {
    goToBackground: () => setHidden(true),
    returnWith: fault => {
      for (const db of opened) {
        if (fault === 'once') failingOnce.add(db)
        else if (fault === 'aborted') abortingOnce.add(db)
        else if (fault !== 'silent') closed.add(db)
      }
      if (fault === 'aborted') running.forEach(abort)
      isRefused = fault === 'refused'
      isSilent = fault === 'silent'
      setHidden(false)
    },
  }
  Object.assign(globalThis, { databaseSimulation })
}
