import { accounts, cloud, expect, openApp, signIn, signInAsGuest, signInHere, signOut, test } from './app'
import { findUserData } from './browser_storage'
import { databaseFaults, prepareLostDatabases, returnWithLostDatabases, returnWithoutReload } from './lost_databases'

// iPhones cut off the app's databases while it's in the background.

test.use({ expectedErrors: [/secure store|picture cache|KeyValueStore|Cache: can not clear|database/i] })

for (const fault of databaseFaults) {
  test(`signs out and in for good after databases were lost (${fault})`, async ({ page }) => {
    await prepareLostDatabases(page)
    await signIn(page, accounts.cabin)
    await returnWithLostDatabases(page, fault)
    await signOut(page)
    await openApp(page)
    await page.getByTestId('login-button').waitFor()
    await expect.poll(() => findUserData(page)).toEqual(['secure/texts/user.email'])

    await returnWithLostDatabases(page, fault)
    await signInHere(page, accounts.cabin)
    // The token has expired in the background.
    await cloud.expire('access')
    await returnWithLostDatabases(page, fault)
    await page.getByTestId('gallery_tab').tap()
    await expect(page.getByTestId('home_tab')).toBeVisible()
    await openApp(page)
    await expect(page.getByTestId('home_tab')).toBeVisible()
  })

  test(`charges a bill once if databases are lost during the payment (${fault})`, async ({ page }) => {
    await prepareLostDatabases(page)
    await cloud.setWallet(accounts.cabin, ['4471'], 8)
    await cloud.pauseBank()
    await signIn(page, accounts.cabin)
    await returnWithLostDatabases(page, fault)
    await page.getByRole('button', { name: 'Pay $8' }).tap()
    await expect.poll(cloud.requests).toContain('POST /api/v4/subscription-management/repay-arrears')
    await openApp(page)
    await expect(page.getByRole('heading', { name: 'Paying your bill…' })).toBeVisible()
    await returnWithLostDatabases(page, fault)
    await cloud.resumeBank()
    await expect(page.getByText('Your bill is paid')).toBeVisible()
    expect(await cloud.charges()).toHaveLength(1)
  })
}

test('signs out although the databases don’t respond, and warns that changes may be lost', async ({ page }) => {
  await prepareLostDatabases(page)
  await signIn(page, accounts.cabin)
  await returnWithLostDatabases(page, 'silent')
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('accountLogOut').click()
  const question = page.getByRole('dialog', { name: 'Log out?' })
  await expect(question).toContainText('may not have been sent')
  await question.getByRole('button', { name: 'Log out' }).click()
  await page.getByTestId('login-button').waitFor()
  await openApp(page)
  await page.getByTestId('login-button').waitFor()
})

test('keeps a guest signed in although databases were lost', async ({ page }) => {
  await prepareLostDatabases(page)
  await signInAsGuest(page, accounts.cabin)
  await returnWithoutReload(page)
  await expect(page.getByTestId('home_tab')).toBeVisible()
})

test('keeps a half-written problem report although databases were lost', async ({ page }) => {
  await prepareLostDatabases(page)
  await signIn(page, accounts.cabin)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_support').tap()
  await page.getByTestId('support_bug_report').tap()
  const text = page.getByLabel('What went wrong?')
  await text.fill('The list jumps')
  await returnWithoutReload(page)
  await expect(text).toHaveValue('The list jumps')
  await page.getByRole('button', { name: 'Send' }).tap()
  await expect(page.getByText('Your report has arrived')).toBeVisible()
  // Nothing is lost any more, so the next return brings the databases back.
  await returnWithLostDatabases(page, 'refused')
  await expect(page.getByTestId('home_tab')).toBeVisible()
})

test('keeps the card form open while the user confirms the card in their bank’s app', async ({ page }) => {
  await prepareLostDatabases(page)
  await signIn(page, accounts.cabin)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_billing_info').tap()
  await page.getByRole('button', { name: 'Add card' }).tap()
  const form = page.frameLocator('iframe')
  await form.getByLabel('Card number').fill('4000 0000 0000 0005')
  await form.getByLabel('Expires').fill('09/32')
  await form.getByLabel('CVC').fill('123')
  await form.getByRole('button', { name: 'Save card' }).tap()
  const confirm = form.getByRole('button', { name: 'It’s me' })
  await confirm.waitFor()
  await returnWithoutReload(page)
  await confirm.tap()
  await expect(page.getByTestId('billingInfo_card')).toContainText('0005')
})

test.describe('without a service worker', () => {
  test.use({ serviceWorkers: 'block', expectedErrors: [/./] })

  test('stays open offline although databases were lost, and recovers at the next return with a connection', async ({
    page,
    context,
  }) => {
    await prepareLostDatabases(page)
    await signIn(page, accounts.cabin)
    await context.setOffline(true)
    await returnWithoutReload(page)
    await expect(page.getByTestId('home_tab')).toBeVisible()
    await context.setOffline(false)
    await returnWithLostDatabases(page, 'refused')
    await expect(page.getByTestId('home_tab')).toBeVisible()
  })
})
