import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, password, signIn, signInHere, test } from './app'
import { findUserData } from './browser_storage'

const newPassword = 'Blackbuck#2'

async function openEntry(page: Page, account: { readonly email: string }, entry: string): Promise<void> {
  await signIn(page, account)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId(entry).tap()
}

test('shows the app’s version and its licenses', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('about_entry').tap()
  await expect(page.getByTestId('about_dialog')).toContainText(/\d+\.\d+\.\d+/)
  await page.getByRole('button', { name: 'View licenses' }).tap()
  await page.getByText('mediabunny').tap()
  await expect(page.getByText('Mozilla Public License')).toBeVisible()
})

test('changes a name and a phone number, and keeps the input after an error', async ({ page }) => {
  await openEntry(page, accounts.cabin, 'account_personal_info')
  const [firstName, phone] = [page.getByLabel('First name'), page.getByLabel('Phone number')]
  const save = page.getByRole('button', { name: 'Save', exact: true })
  await firstName.fill('Jörg ')
  await phone.fill('4155552671')
  await firstName.fill('')
  await firstName.blur()
  await save.tap()
  await expect(page.getByText('Fill this in.')).toBeVisible()
  await firstName.fill('Jörg ')
  await cloud.break({ match: 'PATCH /api/v1/user', status: 400 })
  // Pressing Enter on the on-screen keyboard saves the form, like the button.
  await phone.press('Enter')
  await expect(page.getByText('Your personal information wasn’t saved.')).toBeVisible()
  await cloud.mend()

  await page.getByRole('button', { name: 'Back', exact: true }).last().tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).tap()
  await expect(page.getByTestId('account_personal_info')).toContainText('Jörg Lindqvist')
  await page.getByTestId('account_personal_info').tap()
  await expect(phone).toHaveValue('(415) 555-2671')
  await expect(save).toBeDisabled()
})

test('accepts a new password although the response is lost', async ({ page }) => {
  await openEntry(page, accounts.cabin, 'account_personal_info')
  await page.getByTestId('account_change_password').tap()
  const [current, next, repeated] = ['Current password', 'New password', 'New password again'].map(label =>
    page.getByLabel(label, { exact: true }),
  )
  const change = page.getByRole('button', { name: 'Change password' }).last()
  await current?.fill('Wrong#123')
  await next?.fill(newPassword)
  await repeated?.fill(newPassword)
  await change.tap()
  await expect(page.getByText('That isn’t your current password.')).toBeVisible()
  await cloud.break({ match: 'password/change', line: 'lost', times: 1 })
  await current?.fill(password)
  await change.tap()
  await expect(page.getByText('Your password was changed.')).toBeVisible()

  // The session continues with the new password, although its tokens have expired.
  await cloud.expire('access')
  await cloud.expire('refresh')
  // Waits for a response instead of the cards, which the app also shows from its cache.
  const devices = page.waitForResponse(
    response => response.ok() && response.url().endsWith('/device-management/devices'),
  )
  await page.reload()
  await devices
})

test.describe('a deleted account', () => {
  test.use({ expectedErrors: [/./] })

  for (const line of ['lost', 'twice'] as const) {
    test(`leaves no data on the phone when the deletion request is hit by the fault “${line}”`, async ({ page }) => {
      await signIn(page, accounts.cabin)
      await page.getByTestId('profile_tab').click()
      await page.getByTestId('moreVertical').tap()
      await page.getByRole('menuitem', { name: 'Delete account' }).tap()
      const remove = page.getByRole('button', { name: 'Delete account' })
      await page.getByLabel('Password', { exact: true }).fill('Wrong#123')
      await remove.tap()
      await expect(page.getByText('Wrong password.')).toBeVisible()
      await cloud.break({ match: 'passwordconfirmation', line, times: 1 })
      await page.getByLabel('Password', { exact: true }).fill(password)
      await remove.tap()
      await page.getByTestId('login-button').waitFor()
      await expect(page.getByRole('progressbar')).toHaveCount(0)
      await expect.poll(() => findUserData(page)).toEqual([])

      await page.getByTestId('login-button').click()
      await expect(page.getByLabel('Email')).toHaveValue('')
      await page.getByLabel('Email').fill(accounts.cabin.email)
      await page.getByLabel('Password', { exact: true }).fill(password)
      await page.getByTestId('loginPageForm-login-button').click()
      await expect(page.getByText('Wrong email or password')).toBeVisible()
    })
  }
})

test.describe('notifications', () => {
  test.use({ permissions: ['notifications'] })

  test('are switched by device and by group', async ({ page }) => {
    await openEntry(page, accounts.ranch, 'account_notifications')
    const creek = page.getByRole('switch', { name: 'Creek Crossing' })
    await creek.tap()
    await expect(creek).not.toBeChecked()
    await page.getByRole('tab', { name: 'By group' }).tap()
    const [favorites, plots] = ['Favorites', 'Food Plots'].map(name => page.getByRole('switch', { name }))
    await expect(favorites ?? creek).not.toBeChecked()
    await favorites?.tap()
    await expect(favorites ?? creek).toBeChecked()
    await expect(plots ?? creek).toBeChecked()
    await plots?.tap()
    await expect(page.getByText('Some of these devices are in other groups, too.')).toBeVisible()
    await expect(favorites ?? creek).not.toBeChecked()
    await cloud.break({ match: 'device-notification/user', status: 400 })
    await page.getByTestId('notifications_push').tap()
    await expect(page.getByText('Your change wasn’t saved')).toBeVisible()
    await expect(page.getByTestId('notifications_push')).toBeChecked()
    // The error appears even if the user has left the page.
    await cloud.break({ match: 'device-notification/devices', status: 400, delayMs: 1500 })
    await page.getByRole('tab', { name: 'By device' }).tap()
    await creek.tap()
    await page.goBack()
    await expect(page.getByText('Your notifications weren’t changed')).toBeVisible()

    // The page shows a change that is still being sent, even if the user opens it again.
    await cloud.mend()
    await cloud.break({ match: 'device-notification', line: 'wait' })
    await page.getByTestId('account_notifications').tap()
    const wasOn = await creek.isChecked()
    await creek.tap()
    await page.getByTestId('notifications_push').tap()
    await page.goBack()
    await page.getByTestId('account_notifications').tap()
    await expect(page.getByTestId('notifications_push')).not.toBeChecked()
    await expect(creek).toBeChecked({ checked: !wasOn })
    await cloud.mend()
    await expect(page.getByTestId('notifications_push')).not.toBeChecked()
  })
})

test('shows the VAT of a bill in Europe', async ({ page }) => {
  await openEntry(page, accounts.europe, 'account_billing_history')
  const bill = page.getByTestId(/billingHistory_transactionRow/).first()
  await expect(bill).toContainText(/€\d+\.\d\d.*incl\. €\d+\.\d\d VAT/)
  await bill.tap()
  await expect(page.getByText('Kirrung Eichenweg')).toBeVisible()
})

test.describe('with a poor connection', () => {
  // Any request that is interrupted logs an error.
  test.use({ expectedErrors: [/./] })

  test('sends a problem report despite lost responses, and shows the support page offline', async ({
    page,
    context,
  }) => {
    await openEntry(page, accounts.cabin, 'account_support')
    await page.getByTestId('support_bug_report').tap()
    await page.getByLabel('What went wrong?').fill(' The list jumps ')
    // If the user leaves while the report is being sent, the app asks for confirmation: the report would be lost.
    await cloud.break({ match: 'bugreport', line: 'wait', times: 1 })
    await page.getByRole('button', { name: 'Send' }).tap()
    await page.goBack()
    await page.getByRole('button', { name: 'Keep sending' }).tap()
    await cloud.mend()
    await expect(page.getByText('Your report has arrived')).toBeVisible()
    await page.getByRole('button', { name: 'Done' }).tap()
    await page.getByTestId('support_bug_report').tap()
    await page.getByLabel('What went wrong?').fill(' The list jumps ')
    await cloud.break({ match: 'bugreport', line: 'lost', times: 1 })
    await page.getByRole('button', { name: 'Send' }).tap()
    await expect(page.getByText('may have arrived already')).toBeVisible()
    // The app doesn't ask for a confirmation before it closes the page, since the report may have been sent already.
    await page.goBack()
    await page.getByTestId('support_bug_report').tap()
    await page.getByLabel('What went wrong?').fill(' The list jumps ')
    await page.getByRole('button', { name: 'Send' }).tap()
    await expect(page.getByText('Your report has arrived')).toBeVisible()
    const [report = ''] = await cloud.bugReports()
    for (const part of ['Volmar', 'The list jumps\r\n', 'Lindqvist', 'cameras number: 3', 'quarrow_log_1.txt']) {
      expect(report).toContain(part)
    }
    await page.getByRole('button', { name: 'Done' }).tap()
    await page.getByRole('button', { name: 'Back', exact: true }).last().tap()
    await context.setOffline(true)
    await page.getByTestId('account_support').tap()
    await expect(page.getByRole('link', { name: /800-555-0142/ })).toHaveAttribute('href', 'tel:+18005550142')
  })
})

test.describe('if the host of the help forbids to show it within other pages', () => {
  test.use({ expectedErrors: [/in a frame/] })

  test('opens it in the browser', async ({ page, context }) => {
    await context.route(/\/hc\//, async route => {
      const response = await route.fetch()
      await route.fulfill({ response, headers: { ...response.headers(), 'x-frame-options': 'DENY' } })
    })
    await openEntry(page, accounts.cabin, 'account_support')
    await page.getByTestId('support_faq').tap()
    const opened = context.waitForEvent('page')
    await page.getByRole('button', { name: 'Open in browser' }).tap()
    await expect((await opened).getByRole('heading', { name: 'How can we help?' })).toBeVisible()
  })
})

test('doesn’t apply a user’s app settings to the next user of the phone', async ({ page }) => {
  await openEntry(page, accounts.cabin, 'account_app_settings')
  const autoBuySwitch = page.getByRole('switch', { name: 'Buy videos without asking' })
  await autoBuySwitch.tap()
  await expect(autoBuySwitch).toBeChecked()
  await page.getByRole('button', { name: 'Back', exact: true }).last().tap()
  await page.getByTestId('accountLogOut').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click()
  await signInHere(page, accounts.ranch)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('account_app_settings').tap()
  await expect(autoBuySwitch).not.toBeChecked()
})

test('the pages of the account, bills, sharing and help are accessible', async ({ page }) => {
  test.slow()
  await signIn(page, accounts.ranch)
  await page.getByTestId('profile_tab').click()
  const pages = ['personal_info', 'billing_info', 'billing_history', 'shared_access', 'notifications', 'app_settings']
  for (const entry of [...pages, 'support']) {
    const row = page.getByTestId(`account_${entry}`)
    await row.tap()
    await expect(page.getByRole('button', { name: 'Back', exact: true })).toBeVisible()
    await expect(page.getByRole('progressbar')).toHaveCount(0)
    await expectAccessible(page)
    await page.goBack()
    await expect(row).toBeFocused()
  }
})
