import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, signIn, test, expect as usualExpect } from './app'
import { drag, middleOf } from './touch'

// A lower resolution keeps the map fast: the test browser renders it without a graphics chip.
test.use({ deviceScaleFactor: 1 })
test.setTimeout(120_000)
const expect = usualExpect.configure({ timeout: 30_000 })

async function openMap(page: Page): Promise<void> {
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_device_card|Cabin Trail').waitFor()
  await page.getByTestId('camera_map_tab').click()
  await page.getByTestId('cameraMap_layers_btn').waitFor()
}

test('keeps the cached weather while the server fails, and offers a retry', async ({ page }) => {
  await openMap(page)
  const chip = page.getByTestId('cameraMap_weather_widget')
  await expect(chip).toContainText('°F')
  // Waits until the weather has loaded completely: three requests, and one for the previous hour.
  await expect
    .poll(async () => (await cloud.requests()).filter(each => each.includes('weather-gateway')))
    .toHaveLength(4)
  await cloud.break({ match: 'weather-gateway', status: 503 })
  await chip.tap()
  const sheet = page.getByRole('dialog', { name: 'Weather' })
  await expect(sheet.getByText('The weather didn’t load.')).toBeVisible()
  await expect(sheet.getByRole('heading', { name: 'By the hour' })).toBeVisible()
  await cloud.mend()
  await sheet.getByRole('button', { name: 'Try again' }).tap()
  await expect(sheet.getByText('The weather didn’t load.')).toBeHidden()
  await sheet.getByRole('tab', { name: 'Tomorrow' }).tap()
  // Tomorrow usually has 24 hours, but 23 when daylight saving time begins.
  await expect(sheet.getByRole('columnheader').nth(22)).toBeAttached()
  // The rows must fit the screen: the end of a wider row couldn't be reached.
  const isWithinScreen = (row: Element) => row.getBoundingClientRect().right <= innerWidth
  expect(await sheet.getByRole('tablist').evaluate(isWithinScreen)).toBe(true)
  expect(await sheet.getByRole('tabpanel').evaluate(isWithinScreen)).toBe(true)
})

test('loads the weather only for the hour where a swipe ends', async ({ page }) => {
  await openMap(page)
  await page.getByTestId('cameraMap_layers_btn').tap()
  await page.getByRole('switch', { name: 'Rain radar' }).tap()
  await page.goBack()
  await page.getByTestId('cameraMap_weather_time').tap()
  const hours = page.getByRole('radiogroup', { name: 'Hours' })
  await expect(hours.getByRole('radio', { name: 'Now' })).toBeChecked()
  const requestedHours = async () =>
    (await cloud.requests()).flatMap(request => /\/weather\/.*\/(\w*.*)\.png/.exec(request)?.[1] ?? [])
  await expect.poll(requestedHours).toContain('current')
  const middle = await middleOf(hours)
  for (let times = 0; times < 3; times += 1) await drag(page, middle, [-180, 0])
  await expect.poll(async () => new Set(await requestedHours()).size).toBe(2)
})

async function openStation(page: Page): Promise<void> {
  await signIn(page, accounts.ranch)
  const station = page.getByRole('button', { name: 'Readings from Windmill Weather' })
  const list = page.getByTestId('camerasPage-list-container')
  await expect(async () => {
    await list.evaluate(each => each.scrollTo(0, each.scrollHeight))
    await station.waitFor({ state: 'attached', timeout: 1000 })
  }).toPass()
  await station.tap()
  await expect(page.getByRole('heading', { name: 'Temperature' }).first()).toBeVisible()
}

test('shows all map buttons above the wind on a small phone with large text', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 })
  await openMap(page)
  await page.evaluate(() => {
    document.documentElement.style.fontSize = '150%'
  })
  await page.getByTestId('cameraMap_wind_direction_btn').tap()
  await expect(page.getByRole('radiogroup', { name: 'Hours' })).toBeVisible()
  for (const button of ['heatmap', 'location'])
    await expect(page.getByTestId(`cameraMap_${button}_btn`)).toBeInViewport({ ratio: 1 })
})

test('the weather and the hours of the wind are accessible', async ({ page }) => {
  await openMap(page)
  const chip = page.getByTestId('cameraMap_weather_widget')
  await expect(chip).toContainText('°F')
  await chip.tap()
  await expect(page.getByRole('heading', { name: 'By the hour' })).toBeVisible()
  await expectAccessible(page)
  await page.goBack()
  await page.getByTestId('cameraMap_wind_direction_btn').tap()
  await expect(page.getByRole('radiogroup', { name: 'Hours' })).toBeVisible()
  await expectAccessible(page)
})

test('the readings of a weather station are accessible', async ({ page }) => {
  await openStation(page)
  await page.getByRole('radio', { name: 'Week', exact: true }).tap()
  await page.locator('[role=slider]:not([inert] *)').first().waitFor()
  await expectAccessible(page)
})

test('shows the readings of a weather station for longer periods, and repeats a failed request', async ({ page }) => {
  await openStation(page)

  await cloud.break({ match: 'pws/status/aggregation', status: 500 })
  await page.getByRole('radio', { name: 'Month', exact: true }).tap()
  await expect(page.getByText('These readings didn’t load')).toBeVisible()
  await cloud.mend()
  await expect(page.getByText('Each point is the average of a day.').first()).toBeVisible()
})

test('says how old the readings of a weather station are if its plan is paused', async ({ page }) => {
  await cloud.pausePlan('Windmill Weather')
  await openStation(page)
  await page.goBack()
  const card = page.getByTestId('deviceList_device_card|Windmill Weather')
  await expect(card).toContainText(/Plan is paused · Synced .+\sago/)
})

test('the hourly weather is accessible', async ({ page }) => {
  test.slow()
  await openMap(page)
  await page.getByTestId('cameraMap_weather_widget').tap()
  await page.getByRole('dialog', { name: 'Weather' }).getByRole('columnheader').first().waitFor()
  await expectAccessible(page)
})
