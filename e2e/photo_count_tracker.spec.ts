import type { Page, Request } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, signIn, test, expect as usualExpect } from './app'
import { drag, middleOf } from './touch'

// The test browser renders maps without a graphics chip, which is slow. So these tests use a lower resolution. They
// also don't wait until the map has loaded, so they ignore the error that the app may log about the map style.
test.use({ deviceScaleFactor: 1, expectedErrors: [/map style/] })
test.setTimeout(120_000)
const expect = usualExpect.configure({ timeout: 30_000 })

async function openTracker(page: Page): Promise<void> {
  await signIn(page, accounts.ranch)
  await page.getByTestId('camera_map_tab').tap()
  await page.getByTestId('cameraMap_tracker_btn').tap()
}

/** Finds an element of the visible period. The neighboring periods are already loaded, but inert. */
const shown = (page: Page, selector: string) => page.locator(`${selector}:not([inert] *)`)

test('has loaded earlier months when the user swipes to them, and keeps showing numbers instead of charts', async ({
  page,
}) => {
  // Make sure that there are photos to count, even on the first day of a month.
  await cloud.takePhotos(accounts.ranch, 5)
  await cloud.break({ match: 'tracker-groups', delayMs: 1200 })
  const exchanges: string[] = []
  const record = (kind: string, request: Request) =>
    /tracker-groups/.test(request.url()) && request.postDataJSON()?.granularity === 'd' && exchanges.push(kind)
  page.on('request', request => record('request', request))
  page.on('response', response => record('response', response.request()))
  await openTracker(page)
  await page.getByRole('radio', { name: 'Month', exact: true }).tap()
  await expect(page.getByText('Tap a chart to see its numbers.')).toBeVisible()
  // The earlier months don't delay the one that is shown.
  expect(exchanges.slice(0, 2)).toEqual(['request', 'response'])
  const chart = shown(page, '[role=slider][aria-label=Time]')
  await chart.tap()
  const numbers = shown(page, 'table[aria-label=Time]')
  // The heading, and one row for each week. A month has at least four.
  await expect(numbers.getByRole('row').nth(4)).toBeVisible()
  const middle = await middleOf(numbers)
  const month = page.getByRole('button', { name: /^\w+ \d{4}$/ })
  for (let swipes = 0; swipes < 3; swipes++) {
    await page.waitForTimeout(2000)
    const previousMonth = await month.innerText()
    await drag(page, middle, [150, 5])
    await expect(month).not.toHaveText(previousMonth)
    await expect(shown(page, '[role=progressbar]')).toHaveCount(0, { timeout: 1 })
    await expect(numbers).toBeVisible()
  }
  await expect(page.getByText('Tap a chart')).toBeHidden()
})

test('filters the tracker independently, and repeats a failed request', async ({ page }) => {
  await openTracker(page)
  const total = page.getByTestId('tracker_total')
  await page.getByRole('radio', { name: '3 months' }).tap()
  await expect(total).toHaveText(/^\d,\d+ photos$/)
  const all = await total.innerText()
  await page.getByRole('button', { name: 'Filter', exact: true }).tap()
  await cloud.break({ match: 'tracker-groups', status: 500 })
  await page.getByRole('button', { name: 'Beaver Dam' }).tap()
  await page.getByTestId('show_filtered').tap()
  await shown(page, 'main button').filter({ hasText: 'Try again' }).waitFor()
  await cloud.mend()
  await expect(total).toHaveText(/^\d+ photos$/)
  await page.getByRole('button', { name: 'Overview' }).tap()
  await expect(page.getByRole('definition')).toHaveCount(6)
  await page.goBack()
  await page.getByRole('group', { name: 'Filters' }).getByRole('button').tap()
  await expect(total).toHaveText(all)
})

test('shows the same count as the heat map it was opened from', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('camera_map_tab').tap()
  await page.getByTestId('cameraMap_heatmap_btn').tap()
  await page.getByText('Today').tap()
  await page.getByRole('radio', { name: '3 months' }).tap()
  await page.getByRole('button', { name: 'Show', exact: true }).tap()
  // Selects the camera with the keyboard: the test can't find it on the heat map, which is a canvas.
  await page.getByRole('button', { name: /^Cabin Trail: \d+ photo/ }).press('Enter')
  await page.getByRole('button', { name: 'Photo tracker for Cabin Trail' }).tap()
  const total = page.getByTestId('tracker_total')
  await expect(total).toHaveText(/^\d+ photos$/)
  const counted = await total.innerText()
  await page.goBack()
  await expect(page.getByRole('button', { name: `Cabin Trail: ${counted}` })).toBeAttached()
})

test('the charts, numbers and overview of the tracker are accessible', async ({ page }) => {
  test.slow()
  await openTracker(page)
  await shown(page, '[role=slider][aria-label=Time]').waitFor()
  await expectAccessible(page)
  await page.getByTestId('tracker_swap_perDay').first().tap()
  await page.getByTestId('tracker_swap_direction').first().tap()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Overview' }).tap()
  await page.getByRole('definition').first().waitFor()
  await expectAccessible(page)
})
