import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'

// Lines that die without a word, and answers that get lost: what the user reads is true, and nothing needs a restart.

test.use({ expectedErrors: [/./] })

const message = (page: Page) => page.getByRole('status')

async function openGroups(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  await page.getByLabel('New group').waitFor()
}

for (const line of ['lost', 'silent', 'twice'] as const) {
  test(`what was done counts, although its answer is ${line}`, async ({ page }) => {
    await signIn(page, accounts.cabin)
    await openGroups(page)
    await cloud.break({ match: 'POST /api/v1/device-management/group', line, times: 1 })
    await page.getByLabel('New group').fill('Creek')
    await page.getByRole('button', { name: 'Add', exact: true }).tap()
    await expect(message(page)).toContainText('“Creek” is now your last group')
    await cloud.break({ match: 'PATCH /api/v1/device-management/group', line, times: 1 })
    await page.getByRole('button', { name: 'Edit Creek' }).tap()
    await page.getByLabel('Group name').fill('Ridge')
    await page.getByRole('button', { name: 'Back' }).tap()
    await expect(page.getByRole('button', { name: 'Edit Ridge' })).toBeVisible()
    await cloud.break({ match: 'DELETE /api/v1/device-management/group', line, times: 1 })
    await page.getByRole('button', { name: 'Delete Ridge' }).tap()
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
    await expect(page.getByRole('button', { name: 'Edit Ridge' })).toHaveCount(0)
    await expect(message(page)).toBeEmpty()
  })
}

test('who has waited for long enough goes on, and hears how it has ended', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openGroups(page)
  await page.getByLabel('New group').fill('Creek')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()
  await page.getByRole('button', { name: 'Edit Creek' }).tap()
  await cloud.break({ match: 'PATCH /api/v1/device-management/group', line: 'wait' })
  await page.getByLabel('Group name').fill('Ridge')
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.getByRole('button', { name: 'Edit Creek' }).waitFor()
  await cloud.mend()
  await expect(message(page)).toContainText('The group is now called “Ridge”')
  await expect(page.getByRole('button', { name: 'Edit Ridge' })).toBeVisible()
})
