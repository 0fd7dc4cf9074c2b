import { accounts, cloud, expect, signIn, test } from './app'
import { press } from './fingers'

// People leave the app open for days.

/** The same day as where the cameras and feeders stand. */
test.use({ timezoneId: 'America/Chicago' })

test('what was today is yesterday on the next morning', async ({ page }) => {
  await page.clock.install()
  await signIn(page, accounts.ranch)
  await cloud.takePhotos(accounts.ranch, 1)
  await page.getByTestId('gallery_tab').tap()
  const newestDay = page.getByTestId(/^gallery_page_date_header/).first()
  await expect(newestDay).toHaveText('Today')
  await page.clock.fastForward('24:00:00')
  await expect(newestDay).toHaveText(/^\d\d \w+/)

  await page.getByTestId('home_tab').tap()
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await press(page, 'Feed usage')
  await page.getByRole('radio', { name: 'Week' }).tap()
  const week = page.getByRole('button', { name: /^\d\d \w+ \d{4} - / })
  const known = await week.innerText()
  await page.clock.fastForward('24:00:00')
  await expect(week).not.toHaveText(known)
})

test('the heat map of today goes on with the next day', async ({ page }) => {
  await page.clock.install()
  await signIn(page, accounts.cabin)
  await page.getByTestId('camera_map_tab').tap()
  await page.getByTestId('cameraMap_heatmap_btn').tap()
  const day = page.getByTestId(/^cameraMap_heatmap_date_filter_widget/)
  await expect(day).toHaveText('Today')
  const counted = page.waitForRequest(/tracker-groups/)
  await page.clock.fastForward('24:00:00')
  await counted
  await expect(day).toHaveText('Today')
})

test.describe('where no worker keeps the app’s files', () => {
  test.use({
    serviceWorkers: 'block',
    expectedErrors: [/Failed to fetch dynamically|did not arrive|page \/|addresses of pictures/],
  })

  test('who opens a page that went with its version gets the new one', async ({ page }) => {
    await signIn(page, accounts.cabin)
    let isNewThere = false
    page.on('request', request => {
      isNewThere ||= request.isNavigationRequest()
    })
    await page.route('**/assets/**', route =>
      isNewThere ? route.continue() : route.fulfill({ status: 404, contentType: 'text/html', body: 'Not found' }),
    )
    await page.getByTestId('camera_map_tab').tap()
    await page.getByRole('button', { name: 'Try again' }).tap()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await page.getByTestId('camera_map_tab').tap()
    await expect(page.getByTestId('cameraMap_heatmap_btn')).toBeVisible()
  })
})
