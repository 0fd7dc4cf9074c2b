import type { Page, Route } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { drag } from './fingers'
import { waitUntilKept } from './stores'

// Whatever comes instead of an answer: the user is told the truth, keeps what they had and goes on without a restart.

const headers = { 'access-control-allow-origin': '*' }
const page403 = { status: 403, contentType: 'text/html', body: '<html><title>Lodge</title>', headers }
const answers: Readonly<Record<string, (route: Route) => Promise<void>>> = {
  'an error': route => route.fulfill({ status: 500, body: '{"errors":[{"code":"Oops"}]}', headers }),
  'a refusal': route => route.fulfill({ status: 403, body: '{"errors":[{"code":"Forbidden"}]}', headers }),
  'the login page of a guest network': route => route.fulfill(page403),
  'half an answer': route => route.fulfill({ body: '[{"deviceId": 1, "physicalDev', headers }),
  'an empty answer': route => route.fulfill({ body: '', headers }),
  'a cut line': route => route.abort('connectionreset'),
}

const cards = (page: Page) => page.getByTestId(/deviceList_device_card/)

test.use({
  expectedErrors: [/Failed to|didn’t come|did not come|API failed|can't be read|left out/],
  serviceWorkers: 'block',
})

for (const [name, answer] of Object.entries(answers)) {
  test(`the cameras stay, and come anew, after ${name}`, async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(cards(page)).toHaveCount(3)
    await waitUntilKept(page, 'CamerasDB')
    const devices = /device-management\/devices$/
    await page.route(devices, answer)
    await page.reload()
    await expect(page.getByRole('status').getByText('couldn’t be updated')).toBeVisible()
    await expect(cards(page)).toHaveCount(3)
    await page.unroute(devices)
    const renewed = page.waitForResponse(response => devices.test(response.url()) && response.ok())
    await drag(page, [200, 200], [0, 200])
    await renewed
    await expect(cards(page)).toHaveCount(3)
  })
}

test('a line that is back counts, however weak it is', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await expect(cards(page)).toHaveCount(3)
  await waitUntilKept(page, 'CamerasDB')
  await cloud.break({ match: 'GET /ping', delayMs: 2500 })
  const devices = /device-management\/devices$/
  await page.route(devices, route => route.abort('connectionreset'))
  await page.reload()
  const notice = page.getByRole('status').getByText('couldn’t be updated')
  await expect(notice).toBeVisible()
  await page.unroute(devices)
  await expect(notice).toBeHidden()
})

test('one record that makes no sense costs no other, and a field no record', async ({ page }) => {
  await page.route(/device-management\/devices$/, async route => {
    const response = await route.fetch()
    const [first, second, third] = await response.json()
    const told = [
      { ...first, manufacturer: 7, sharedWith: 'nobody' },
      { ...second, physicalDeviceIdentifier: null },
      third,
    ]
    await route.fulfill({ response, json: told })
  })
  await signIn(page, accounts.cabin)
  await expect(cards(page)).toHaveCount(2)
})

test.describe('where browsers never ask twice for a module', () => {
  test.use({ expectedErrors: [/page \/home\/gallery|did not arrive/] })
  const code = /gallery_page.*js/
  const tile = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/).first()
  const tryAgain = (page: Page) => page.getByRole('button', { name: 'Try again' })

  // As in Firefox and Safari.
  test.beforeEach(({ page }) => page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'userAgentData')))

  test('it is only asked for when its files are there', async ({ page }) => {
    const lost = new Set<string>()
    page.on('requestfailed', request => request.url().endsWith('.js') && lost.add(request.resourceType()))
    await page.route(code, route => route.abort())
    await signIn(page, accounts.cabin)
    await page.getByTestId('gallery_tab').tap()
    await tryAgain(page).waitFor()
    expect([...lost]).toEqual(['fetch'])
    await page.unroute(code)
    await tryAgain(page).tap()
    await expect(tile(page)).toBeVisible()
  })

  test('one that got lost all the same comes with a new start, as soon as it is asked for', async ({ page }) => {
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
