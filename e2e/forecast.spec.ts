import { accounts, cloud, expect, signIn, test } from './app'
import { drag, middleOf } from './fingers'

test('the forecast goes by the hour under the finger, and a refused peak date leaves the old one', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await cloud.break({ match: 'deer-forecast', status: 503 })
  await page.getByTestId('deer_cast_tab').tap()
  await expect(page.getByText('The forecast didn’t load')).toBeVisible()
  await cloud.mend()
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(page.getByRole('article')).toHaveCount(3)

  await page.getByRole('tab', { name: 'By hour' }).tap()
  await page.getByRole('tab', { name: '3 days' }).tap()
  const chosen = page.getByRole('radiogroup', { name: 'Hours' }).getByRole('radio', { checked: true })
  const label = (await chosen.getAttribute('aria-label')) ?? ''
  await drag(page, await middleOf(page.getByText('Usual high')), [-150, 5])
  await expect(chosen).not.toHaveAttribute('aria-label', label)

  const peak = page.getByTestId('forecast_peak_date')
  await peak.tap()
  await page.getByRole('button', { name: 'Edit' }).tap()
  await page.getByRole('slider', { name: 'Month' }).fill('10')
  await cloud.break({ match: 'estrous-date', status: 400 })
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByText('The old one still counts')).toBeVisible()
  await cloud.mend()
  await peak.tap()
  await expect(page.getByRole('dialog')).not.toContainText('November')
})
