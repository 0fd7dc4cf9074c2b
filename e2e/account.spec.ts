import { accounts, expect, signIn, test } from './app'

test('the app tells which version it is, and what it is made of', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('about_entry').tap()
  await expect(page.getByTestId('about_dialog')).toContainText(/\d+\.\d+\.\d+/)
  await page.getByRole('button', { name: 'View licenses' }).tap()
  await page.getByText('mediabunny').tap()
  await expect(page.getByText('Mozilla Public License')).toBeVisible()
})
