import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, password, signIn, signOut, test } from './app'
import { findTraces, waitUntilKept } from './stores'

test('signing in lasts, and leaves no trace when it ends', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await expect(page.getByText('Back Porch').or(page.getByTestId(/deviceList_device_card/).first())).toBeVisible()
  await page.reload()
  await page.getByTestId('home_tab').waitFor()

  // The app is closed meanwhile: an open one would ask for a token of its own.
  await page.goto('about:blank')
  await cloud.expire('access')
  await openApp(page)
  await page.getByTestId('home_tab').waitFor()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  expect((await cloud.requests()).filter(request => request.includes('refresh-token')).length).toBeLessThanOrEqual(1)
  const ownCards = await page.getByTestId(/deviceList_device_card/).allTextContents()

  await signOut(page)
  expect(await findTraces(page)).toEqual(['secure/texts/email'])

  await page.getByTestId('login-button').click()
  await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  await page.getByLabel('Email').fill(accounts.europe.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').click()
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  for (const card of ownCards) await expect(page.getByText(card, { exact: true })).toHaveCount(0)
})

const endings = {
  'a log-out': async (page: Page) => {
    await signIn(page, accounts.cabin)
    return async () => {
      await page.getByTestId('profile_tab').click()
      await page.getByTestId('accountLogOut').click()
      await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
    }
  },
  'a deleted account': async (page: Page) => {
    await signIn(page, accounts.cabin)
    return async () => {
      await page.getByTestId('profile_tab').click()
      await page.getByTestId('moreVertical').tap()
      await page.getByRole('menuitem', { name: 'Delete account' }).tap()
      await page.getByLabel('Password', { exact: true }).fill(password)
      const isAsked = page.waitForRequest(/passwordconfirmation/)
      await page.getByRole('button', { name: 'Delete account' }).tap()
      await isAsked
    }
  },
  'a revoked session': async (page: Page) => {
    await signIn(page, accounts.cabin)
    return () => cloud.revoke()
  },
  'a guest': async (page: Page) => {
    await openApp(page)
    await page.getByTestId('login-button').click()
    await page.getByRole('checkbox', { name: 'Remember me' }).click()
    await page.getByLabel('Email').fill(accounts.cabin.email)
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByTestId('loginPageForm-login-button').click()
    return async () => {}
  },
} as const

test.describe('nothing stays on the phone, also when the app is closed at once, after', () => {
  test.use({ expectedErrors: [/: 40[13]$/] })

  for (const [who, begin] of Object.entries(endings))
    test(who, async ({ page, context }) => {
      const end = await begin(page)
      await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
      await waitUntilKept(page, 'CamerasDB')
      await expect.poll(async () => (await findTraces(page)).some(place => place.startsWith('pictures'))).toBe(true)
      await end()
      await page.close()
      const next = await context.newPage()
      await openApp(next)
      await next.getByTestId('login-button').waitFor()
      await expect.poll(async () => (await findTraces(next)).filter(place => !place.endsWith('/email'))).toEqual([])
    })
})

test('signing out closes the home in every window', async ({ page, context }) => {
  await signIn(page, accounts.cabin)
  const other = await context.newPage()
  await openApp(other)
  await expect(other.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  await page.bringToFront()
  await signOut(page)
  await other.getByTestId('login-button').waitFor()
})

test('each way to fail has its own words, and the form keeps what was typed', async ({ page, context }) => {
  await openApp(page)
  await page.getByTestId('login-button').click()
  const login = async (email: string, typed: string) => {
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill(typed)
    await page.getByTestId('loginPageForm-login-button').click()
  }
  const message = page.getByRole('status')

  await login(accounts.cabin.email, 'wrong')
  await expect(page.getByText('Wrong email or password')).toBeVisible()
  await login(accounts.locked.email, password)
  await expect(message).toContainText('locked for a while')
  await login(accounts.lockedByAdmin.email, password)
  await expect(message).toContainText('Contact Support')
  await cloud.break({ match: 'location-lookup/login', status: 500 })
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('didn’t work')
  await cloud.mend()
  await cloud.break({ match: 'location-lookup/login', line: 'cut' })
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('No answer came')
  await context.setOffline(true)
  await login(accounts.cabin.email, password)
  await expect(message).toContainText('offline')

  await expect(page.getByLabel('Email')).toHaveValue(accounts.cabin.email)
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue(password)
})

test.describe('an outage', () => {
  test.use({ expectedErrors: [/./] })

  test('at the start leaves the user at home with what is kept', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await waitUntilKept(page, 'CamerasDB')
    await cloud.break({ match: '/api/', status: 503 })
    // By tomorrow the access token has run out.
    await page.clock.install({ time: Date.now() + 24 * 60 * 60_000 })
    await page.reload()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await expect(page.getByRole('status').getByText('couldn’t be updated')).toBeVisible()
    await cloud.mend()
    await page.reload()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
  })
})

test('a session that the cloud ends while the home is open already leads to the launch page', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await cloud.break({ match: 'refresh-token', status: 403, delayMs: 3000 })
  await page.clock.install({ time: Date.now() + 24 * 60 * 60_000 })
  await page.reload()
  await page.getByTestId('home_tab').waitFor()
  await page.getByTestId('login-button').waitFor()
  await expect(page.getByRole('status')).toContainText('logged out')
})

test('the demo opens without a request to the cloud', async ({ page }) => {
  await openApp(page)
  const before = (await cloud.requests()).length
  await page.getByTestId('login-demo').click()
  await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(2)
  const asked = (await cloud.requests()).slice(before).filter(request => !/flags|versions\/all/.test(request))
  expect(asked).toEqual([])
  await page.getByRole('button', { name: 'Leave demo' }).click()
  await page.getByTestId('login-button').waitFor()
})

test.describe('with a cloud that refuses this version', () => {
  // The flags are asked for at the same time, and refused.
  test.use({ expectedErrors: [/401/] })

  test('a version that the cloud no longer speaks with can only be updated', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await cloud.setOldestAppVersion('99.0.0')
    const before = (await cloud.requests()).length
    await page.reload()
    await expect(page.getByRole('button', { name: 'Update' })).toBeVisible()
    expect((await cloud.requests()).slice(before).filter(request => request.includes('refresh-token'))).toEqual([])
  })
})

test('a forgotten password', async ({ page }) => {
  await openApp(page)
  await page.getByTestId('login-button').click()
  await page.getByLabel('Email').fill('nobody@example.com')
  await page.getByRole('button', { name: 'No account yet?' }).click()
  await expect(page.getByLabel('Email', { exact: true })).toHaveValue('nobody@example.com')
  await page.goBack()
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  const form = page.locator('form', { hasText: 'Send link' })
  await expect(form.getByLabel('Email')).toHaveValue('nobody@example.com')
  await form.getByRole('button', { name: 'Send link' }).click()
  await expect(page.getByText('If nobody@example.com has an account')).toBeVisible()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect(page.getByTestId('loginPageForm-login-button')).toBeVisible()
})

test('what stands at a page’s foot stays above a keyboard that lies over the page, as on iPhones', async ({ page }) => {
  await openApp(page)
  const app = page.locator('#app')
  const press = (height: number, offsetTop: number) =>
    page.evaluate(
      values => {
        const view = window.visualViewport as VisualViewport
        for (const [name, value] of Object.entries(values)) {
          Object.defineProperty(view, name, { value, configurable: true })
        }
        view.dispatchEvent(new Event('resize'))
      },
      { height, offsetTop },
    )
  await press(480, 40)
  expect(await app.boundingBox()).toMatchObject({ y: 40, height: 480 })
  await press(844, 0)
  expect(await app.boundingBox()).toMatchObject({ y: 0, height: 844 })
})
