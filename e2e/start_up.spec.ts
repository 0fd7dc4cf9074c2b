import { accounts, cloud, expect, openApp, signIn, test } from './app'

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
    expect(log.join('\n')).toContain('Failed to open the local database. SecurityError: storage is refused')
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
  test.use({ expectedErrors: [/messages can not be shown/] })

  test('a message that can’t be drawn doesn’t take the page with it, and the next one is shown', async ({ page }) => {
    await page.route(/feedback_overlay.*js/, request => request.abort())
    await openApp(page)
    await page.getByTestId('login-button').click()
    await page.getByLabel('E-mail').fill(accounts.cabin.email)
    await page.getByLabel('Password', { exact: true }).fill('Wrong#12')
    const logIn = page.getByTestId('loginPageForm-login-button')
    const failing = page.waitForEvent('requestfailed', request => request.url().includes('feedback_overlay'))
    await logIn.click()
    await failing
    await expect(logIn).toBeEnabled()
    await page.unroute(/feedback_overlay.*js/)
    await logIn.click()
    await expect(page.locator('[role=status][data-type]')).toBeVisible()
  })
})
