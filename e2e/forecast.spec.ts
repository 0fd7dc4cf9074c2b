import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, signIn, test } from './app'
import { drag, middleOf } from './touch'

// Allows the app to use the phone's location and compass, because people often set a camera's location while standing
// beside it. Permissions that aren't listed here are denied.
test.use({
  permissions: ['geolocation', 'accelerometer', 'gyroscope', 'magnetometer'],
  geolocation: { latitude: 46.09, longitude: -89.64 },
})

test('selects an hour of the forecast by swiping, and keeps the peak date if a change is refused', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await cloud.break({ match: 'deer-forecast', status: 503 })
  await page.getByTestId('deer_cast_tab').tap()
  await page.getByTestId('forecast_start').tap()
  await expect(page.getByText('The forecast didn’t load')).toBeVisible()
  await cloud.mend()
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(page.getByRole('article')).toHaveCount(3)

  await page.getByRole('tab', { name: 'By hour' }).tap()
  await page.getByRole('tab', { name: '3 days' }).tap()
  const selectedHour = page.getByRole('radiogroup', { name: 'Hours' }).getByRole('radio', { checked: true })
  const label = (await selectedHour.getAttribute('aria-label')) ?? ''
  await drag(page, await middleOf(page.getByText('Usual high')), [-150, 5])
  await expect(selectedHour).not.toHaveAttribute('aria-label', label)
  await page.getByTestId('deer_profile_banner').tap()
  await page.getByTestId('deer_add').waitFor()
  await page.goBack()

  const peak = page.getByTestId('forecast_peak_date')
  await peak.tap()
  await page.getByRole('button', { name: 'Edit' }).tap()
  await page.getByRole('slider', { name: 'Month' }).fill('10')
  await cloud.break({ match: 'estrous-date', status: 400 })
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByText('The peak date wasn’t saved')).toBeVisible()
  await cloud.mend()
  // Visiting another page hasn't reset the selection to the initial hour (`label`).
  await expect(selectedHour).not.toHaveAttribute('aria-label', label)
  await peak.tap()
  await expect(page.getByRole('dialog')).not.toContainText('November')
})

/**
 * Until the user sets a location, makes the server report the default one for all cameras. The app treats it as
 * missing.
 */
async function removeLocations(page: Page): Promise<void> {
  let hasLocation = false
  await page.route(/devices\/sync$/, route => {
    hasLocation ||= route.request().method() === 'PUT'
    return route.continue()
  })
  await page.route(/\/api\/v2\/device-management\/devices$/, async route => {
    if (hasLocation || route.request().method() !== 'POST') return route.continue()
    const response = await route.fetch()
    const devices: { name: string }[] = await response.json()
    const defaultLocation = { latitude: 32, longitude: -100 }
    await route.fulfill({ response, json: devices.map(each => ({ ...each, ...defaultLocation })) })
  })
}

test('sets the location and direction of a camera, then shows its forecast', async ({ page }) => {
  await removeLocations(page)
  await page.addInitScript(() => {
    const getUserMedia = async () => document.createElement('canvas').captureStream()
    Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia } })
    // Simulates a phone that is held upright and faces east.
    const east = { alpha: 270, beta: 90, gamma: 0, absolute: true }
    setInterval(() => dispatchEvent(new DeviceOrientationEvent('deviceorientationabsolute', east)), 100)
  })
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_device_card|Cabin Trail').waitFor()
  await page.getByTestId('deer_cast_tab').tap()
  await page.getByTestId('forecast_start').tap()
  await page.getByTestId('placing_start').tap()
  await page.getByRole('button', { name: 'Show on a map' }).tap()
  // Selects the camera's pin with the keyboard: the test can't find it on the map, which is a canvas.
  const pins = page.getByRole('list', { name: 'Cameras without a location' })
  await pins.getByRole('button', { name: 'Cabin Trail' }).press('Enter')
  await expectAccessible(page)
  await page.getByTestId('pickCamera_choose').tap()
  await page.getByRole('button', { name: 'I can’t stand there' }).tap()
  await expect(page.getByRole('progressbar', { name: 'Location of Cabin Trail' })).toHaveAttribute('value', /^0\.33/)
  await page.goBack()
  await page.getByTestId('placing_measure').tap()

  await page.getByLabel('Place or coordinates').fill('46.0935, -89.6412')
  await page.getByText('Go to 46.0935').tap()
  const save = page.getByTestId('editLocationConfirmButton')
  await save.tap()
  // The user points the phone east, at the camera. The camera faces the user, so it points west. The compass is 3° off
  // there, because it shows magnetic north.
  await expect(page.getByRole('slider', { name: 'Direction' })).toHaveValue('267')
  await save.tap()
  await expect(page.getByTestId('forecast_camera')).toContainText('Cabin Trail')
  await expect(page.getByRole('article')).toHaveCount(3)
})

test('the days, the hours and the peak of the rut are accessible', async ({ page }) => {
  test.slow()
  await signIn(page, accounts.ranch)
  await page.getByTestId('deer_cast_tab').tap()
  await page.getByTestId('forecast_start').waitFor()
  await expectAccessible(page)
  await page.getByTestId('forecast_start').tap()
  await expect(page.getByRole('article')).toHaveCount(3)
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'By hour' }).tap()
  await page.getByRole('radiogroup', { name: 'Hours' }).waitFor()
  await expectAccessible(page)
  await page.getByTestId('forecast_peak_date').tap()
  await page.getByRole('button', { name: 'Edit' }).tap()
  await expectAccessible(page)
})
