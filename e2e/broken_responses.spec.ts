import type { Page, Route } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { waitUntilStored } from './browser_storage'
import { drag } from './touch'

// Responses that are broken or missing: the app tells the user, keeps the existing data and recovers without a restart.

const headers = { 'access-control-allow-origin': '*' }
const page403 = { status: 403, contentType: 'text/html', body: '<html><title>Lodge</title>', headers }
const responses: Readonly<Record<string, (route: Route) => Promise<void>>> = {
  'a 500 error': route => route.fulfill({ status: 500, body: '{"errors":[{"code":"Oops"}]}', headers }),
  'a 403 error': route => route.fulfill({ status: 403, body: '{"errors":[{"code":"Forbidden"}]}', headers }),
  'the login page of a guest network': route => route.fulfill(page403),
  'an incomplete response': route => route.fulfill({ body: '[{"deviceId": 1, "physicalDev', headers }),
  'an empty response': route => route.fulfill({ body: '', headers }),
  'a broken connection': route => route.abort('connectionreset'),
}

const cards = (page: Page) => page.getByTestId(/deviceList_device_card/)

test.use({
  expectedErrors: [/Failed to|didn’t come|did not come|API failed|can't be read|left out/],
  serviceWorkers: 'block',
})

for (const [name, respond] of Object.entries(responses)) {
  test(`keeps the cameras after ${name}, and reloads them later`, async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(cards(page)).toHaveCount(3)
    await waitUntilStored(page, 'CamerasDB')
    const devices = /device-management\/devices$/
    await page.route(devices, respond)
    await page.reload()
    await expect(page.getByRole('status').getByText('couldn’t be refreshed')).toBeVisible()
    await expect(cards(page)).toHaveCount(3)
    await page.unroute(devices)
    const reloaded = page.waitForResponse(response => devices.test(response.url()) && response.ok())
    await drag(page, [200, 200], [0, 200])
    await reloaded
    await expect(cards(page)).toHaveCount(3)
  })
}

test('reloads the cameras when a very slow connection is back', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await expect(cards(page)).toHaveCount(3)
  await waitUntilStored(page, 'CamerasDB')
  await cloud.break({ match: 'GET /ping', delayMs: 2500 })
  const devices = /device-management\/devices$/
  await page.route(devices, route => route.abort('connectionreset'))
  await page.reload()
  const notice = page.getByRole('status').getByText('couldn’t be refreshed')
  await expect(notice).toBeVisible()
  await page.unroute(devices)
  await expect(notice).toBeHidden()
})

test('says only once during an outage that the cameras couldn’t be refreshed', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await expect(cards(page)).toHaveCount(3)
  await waitUntilStored(page, 'CamerasDB')
  await page.route(/device-management\/devices$/, route => route.abort('connectionreset'))
  await page.reload()
  const notice = page.getByRole('status').getByText('couldn’t be refreshed')
  await expect(notice).toBeVisible()
  await expect(notice).toBeHidden()
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('home_tab').tap()
  await expect(cards(page)).toHaveCount(3)
  await page.waitForTimeout(500)
  await expect(notice).toBeHidden()
})

test('ignores invalid records and fields, and shows the rest', async ({ page }) => {
  await page.route(/device-management\/devices$/, async route => {
    const response = await route.fetch()
    const [first, second, third] = await response.json()
    const brokenDevices = [
      { ...first, manufacturer: 7, sharedWith: 'nobody' },
      { ...second, physicalDeviceIdentifier: null },
      third,
    ]
    await route.fulfill({ response, json: brokenDevices })
  })
  await signIn(page, accounts.cabin)
  await expect(cards(page)).toHaveCount(2)
})

test.describe('in browsers that never retry a failed module', () => {
  test.use({ expectedErrors: [/page \/home|did not arrive/] })
  const code = /gallery_page.*js/
  const tile = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/).first()
  const tryAgain = (page: Page) => page.getByRole('button', { name: 'Try again' })

  // Removes an API that Firefox and Safari don't have, so that the app treats the test browser like them. After a
  // failed `import()`, those browsers don't try again until the page is reloaded.
  test.beforeEach(({ page }) => page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'userAgentData')))

  test('imports a module only after its files have loaded', async ({ page }) => {
    const failedTypes = new Set<string>()
    page.on('requestfailed', request => request.url().endsWith('.js') && failedTypes.add(request.resourceType()))
    await page.route(code, route => route.abort())
    await signIn(page, accounts.cabin)
    await page.getByTestId('gallery_tab').tap()
    await tryAgain(page).waitFor()
    expect([...failedTypes]).toEqual(['fetch'])
    await page.unroute(code)
    await tryAgain(page).tap()
    await expect(tile(page)).toBeVisible()
  })

  test('opens the home after its polyfill has failed to load', async ({ page }) => {
    await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'Temporal'))
    await signIn(page, accounts.cabin)
    const polyfill = /\/global\.esm.*js/
    const failedTypes = new Set<string>()
    page.on('requestfailed', request => polyfill.test(request.url()) && failedTypes.add(request.resourceType()))
    await page.route(polyfill, route => route.abort())
    await page.reload()
    await tryAgain(page).waitFor()
    expect([...failedTypes]).toEqual(['fetch'])
    await page.unroute(polyfill)
    await tryAgain(page).tap()
    await expect(cards(page)).toHaveCount(3)
  })

  test('reloads the app if the import of a module fails anyway', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await page.route(code, route => (route.request().resourceType() === 'script' ? route.abort() : route.continue()))
    await page.getByTestId('gallery_tab').tap()
    await tryAgain(page).waitFor()
    page.once('framenavigated', () => page.unroute(code))
    await tryAgain(page).tap()
    await expect(cards(page)).toHaveCount(3)
    await page.getByTestId('gallery_tab').tap()
    await expect(tile(page)).toBeVisible()
  })
})
