import { accounts, cloud, expect, openApp, openKit, signIn, test } from './app'
import { waitUntilKept } from './stores'

test('the app opens on its first page', async ({ page }) => {
  await openApp(page)
  await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
})

test.describe('with the phone’s storage refused and the flag service down', () => {
  test.use({ expectedErrors: [/./] })

  test('the app still opens, and the log says why', async ({ page }) => {
    await cloud.break({ match: '/flags/', status: 500 })
    const log: string[] = []
    page.on('console', message => log.push(message.text()))
    await page.addInitScript(() => {
      indexedDB.open = () => {
        throw new DOMException('storage is refused', 'SecurityError')
      }
    })
    await openApp(page)
    await expect(page.getByTestId('initialScreen_logo')).toBeVisible()
    expect(log.join('\n')).toContain('SecurityError: storage is refused')
  })
})

test.describe('with a phone that never opens its storage', () => {
  test.use({ expectedErrors: [/./] })

  test('the user can still sign in', async ({ page }) => {
    await page.addInitScript(() => {
      const open = indexedDB.open.bind(indexedDB)
      indexedDB.open = (...request) => Object.assign(open(...request), { addEventListener: () => {} })
    })
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  })
})

test.describe('on a line that brings only half of the app', () => {
  // The worker would bring what the line doesn't.
  test.use({ expectedErrors: [/dialogs can not be shown|page \/home/], serviceWorkers: 'block' })

  test('a dialog that can’t be drawn says so, and the next one is shown', async ({ page }) => {
    // The home comes with what dialogs are made of; here they come by themselves.
    await page.route(/overlays.*js/, request => request.abort())
    await openKit(page, 'dialogs')
    const open = page.getByRole('button', { name: 'Question', exact: true })
    await open.click()
    await expect(page.getByRole('status').filter({ hasText: 'went wrong' })).toBeVisible()
    await page.unroute(/overlays.*js/)
    await open.click()
    await expect(page.getByRole('dialog')).toBeVisible()
    await page.goBack()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })

  test('a home whose code didn’t come offers another try, in front of the launch screen', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await page.route(/home\.js/, request => request.abort())
    await page.reload()
    const tryAgain = page.getByRole('button', { name: 'Try again' })
    await tryAgain.waitFor()
    await page.unroute(/home\.js/)
    await tryAgain.click()
    await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  })
})

test.describe('without any network', () => {
  test.use({ expectedErrors: [/./], keepsApp: true })

  test('the app starts with what it has kept', async ({ page, context }) => {
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await waitUntilKept(page, 'CamerasDB')
    // The app keeps its own files while nobody waits for anything.
    await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true)
    await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/complete')))).toBe(true)
    // The map is large, and comes last of all.
    const keptFiles = () =>
      page.evaluate(async () => {
        const names = await caches.keys()
        const files = await Promise.all(names.map(async name => (await caches.open(name)).keys()))
        return files.flat().map(({ url }) => url)
      })
    await expect.poll(keptFiles, { timeout: 90_000 }).toContainEqual(expect.stringMatching(/world.*tiles$/))
    await page.close()
    await context.setOffline(true)
    const later = await context.newPage()
    await later.goto('/')
    await expect(later.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await later.getByTestId('gallery_tab').click()
    await expect(later.getByRole('heading', { name: 'Gallery' })).toBeVisible()
    await later.getByTestId('camera_map_tab').click()
    await expect(later.getByTestId('cameraMap_layers_btn')).toBeVisible()
  })
})
