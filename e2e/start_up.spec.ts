/*
 * Starts the app under bad conditions: storage that fails or hangs, scripts that don't arrive, and
 * no network. Each test sets up its fault with an init script, a route or `cloud` before the load
 * that should suffer from it, and then checks that the user can still go on. Where a retry is
 * offered, the test removes the fault and uses it. Service workers are blocked where a cached copy
 * would hide a missing file.
 */
import { accounts, cloud, expect, openApp, openKit, signIn, test } from './app'
import { waitUntilStored } from './browser_storage'

test('opens the launch page', async ({ page }) => {
  await openApp(page)
  await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
})

test.describe('when storage is denied and the feature flag service is down', () => {
  // Matches any message that isn't empty, since both faults cause errors of several kinds.
  test.use({ expectedErrors: [/./] })

  test('opens the app and logs the reason', async ({ page }) => {
    await cloud.break({ match: '/flags/', status: 500 })
    const log: string[] = []
    // Listens before the app opens, because the reason is logged during the start.
    page.on('console', message => log.push(message.text()))
    await page.addInitScript(() => {
      // Throws from the call itself instead of reporting the error through an event, so code that
      // just listens for a failed request wouldn't catch it.
      indexedDB.open = () => {
        throw new DOMException('storage is refused', 'SecurityError')
      }
      // Firefox refuses this, too, if it blocks all cookies.
      globalThis.BroadcastChannel = class {
        constructor() {
          throw new DOMException('The operation is insecure.', 'SecurityError')
        }
      } as unknown as typeof BroadcastChannel
    })
    await openApp(page)
    await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
    expect(log.join('\n')).toContain('SecurityError: storage is refused')
  })
})

test.describe('when the storage never responds', () => {
  test.use({ expectedErrors: [/./] })

  test('lets the user sign in', async ({ page }) => {
    await page.addInitScript(() => {
      const open = indexedDB.open.bind(indexedDB)
      // The database really opens, but listeners added to the request are dropped. Neither success
      // nor failure is heard, so code that waits for them would hang without a time limit.
      indexedDB.open = (...request) => Object.assign(open(...request), { addEventListener: () => {} })
    })
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  })
})

test.describe('when only a part of the app’s files arrives', () => {
  // Blocks the service worker, which would provide the files that these tests make unavailable.
  test.use({ expectedErrors: [/dialogs can not be shown|page \/home/], serviceWorkers: 'block' })

  test('reports a dialog whose code is missing, and shows the next one', async ({ page }) => {
    // Uses a sample page, since it loads the code of the dialogs separately. The app loads this code together with
    // the home page.
    await page.route(/open_dialogs_and_sheets.*js/, request => request.abort())
    await openKit(page, 'dialogs')
    const open = page.getByRole('button', { name: 'Question', exact: true })
    await open.click()
    await expect(page.getByRole('status').filter({ hasText: 'went wrong' })).toBeVisible()
    // The second click has to load the code anew. If the app remembered the failed attempt, the
    // dialog would stay missing although the file is available again.
    await page.unroute(/open_dialogs_and_sheets.*js/)
    await open.click()
    await expect(page.getByRole('dialog')).toBeVisible()
    await page.goBack()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  test('offers a retry on the launch screen if the code of the home page is missing', async ({ page }) => {
    await signIn(page, accounts.cabin)
    // Blocked after the sign-in, which needs the home page itself. The reload then finds a valid
    // session but not the code to show it.
    await page.route(/home\.js/, request => request.abort())
    await page.reload()
    const tryAgain = page.getByRole('button', { name: 'Try again' })
    await tryAgain.waitFor()
    await page.unroute(/home\.js/)
    await tryAgain.click()
    await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  })
})

test.describe('when the app’s main script doesn’t arrive', () => {
  test.use({ serviceWorkers: 'block' })

  test('offers a retry', async ({ page }) => {
    await page.route(/app\.js/, request => request.abort())
    await page.goto('/')
    const tryAgain = page.getByRole('button', { name: 'Try again' })
    await tryAgain.click()
    // This attempt fails as well, since the script is still blocked. The button has to become
    // usable again, or the user would be stuck after one try.
    await expect(tryAgain).toBeEnabled()
    await page.unroute(/app\.js/)
    await tryAgain.click()
    await expect(page.getByTestId('login-button')).toBeVisible()
  })

  test('doesn’t reload the app if it opens during the retry', async ({ page }) => {
    let respond = () => {}
    // Keeps the second download open until the test calls `respond`, by which time the app from
    // the first one is running.
    const slowResponse = new Promise<void>(resolve => (respond = resolve))
    let requests = 0
    await page.route(/app\.js/, async route => {
      // The first request is the page's own; while it hangs, the handler taps "Try again" and then
      // lets it go on. The second request comes from that retry and waits.
      if (++requests > 1) await slowResponse
      else await page.getByRole('button', { name: 'Try again' }).click()
      await route.continue()
    })
    await page.addInitScript(() => {
      // The message usually appears after 30 seconds.
      const wait = setTimeout
      // Shortens just the wait of 30,000 ms to 0, so the message appears while the first request
      // is held. Other timers keep their time.
      window.setTimeout = ((run: () => void, ms: number) => wait(run, ms === 30_000 ? 0 : ms)) as typeof setTimeout
    })
    await page.goto('/')
    await page.getByTestId('login-button').click()
    // The text serves as a marker: a reload would empty the field.
    await page.getByLabel('Email').fill(accounts.cabin.email)
    const downloaded = page.waitForEvent('requestfinished', request => /app\.js/.test(request.url()))
    respond()
    await downloaded
    // A reload would follow shortly after the download, so the check waits half a second for it.
    await page.waitForTimeout(500)
    await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  })
})

test.describe('without a network', () => {
  test.use({ expectedErrors: [/./], cachesApp: true })

  test('opens the app with cached files and data', async ({ page, context }) => {
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await waitUntilStored(page, 'CamerasDB')
    // Waits until the app has cached its own files, which it does when it is idle.
    await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true)
    // Looks in all caches for the entry that marks the app's files as complete. Going offline
    // earlier could leave the new page without a script.
    await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/complete')))).toBe(true)
    // The map's files are large, so they are cached last.
    const cachedFiles = () =>
      page.evaluate(async () => {
        // Collects the addresses from all caches, because the map's files needn't be in the same
        // one as the app.
        const names = await caches.keys()
        const files = await Promise.all(names.map(async name => (await caches.open(name)).keys()))
        return files.flat().map(({ url }) => url)
      })
    await expect.poll(cachedFiles, { timeout: 90_000 }).toContainEqual(expect.stringMatching(/world.*tiles$/))
    // Closes the page while the network is still there. The new page shares the caches and the
    // database, but nothing in memory, so it shows what a real start without a network can do.
    await page.close()
    await context.setOffline(true)
    const newPage = await context.newPage()
    await newPage.goto('/')
    // The three cameras can come from `CamerasDB` alone now, which is why the test waited for it
    // above.
    await expect(newPage.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await newPage.getByTestId('gallery_tab').click()
    await expect(newPage.getByRole('heading', { name: 'Gallery' })).toBeVisible()
    // Opens pages that weren't visited online, so their code must come from the cache.
    await newPage.getByTestId('camera_map_tab').click()
    await expect(newPage.getByTestId('cameraMap_layers_btn')).toBeVisible()
  })
})
