import { accounts, cloud, expect, leaveAndReturn, signIn, test } from './app'
import { otherPhone } from './other_phone'
import { endWorkers, simulateSafari } from './safari'
import { press } from './touch'

// Tests of an app that stays open for days: it must update its dates and data without a restart.

// When the clock jumps ahead, images that are still loading time out, and the app logs an error for each.
test.use({ expectedErrors: [/image_not_loading_issue/] })

test('updates the dates of the gallery and the feeder usage when a new day begins or the user returns', async ({
  page,
}) => {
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
  const previousWeek = await week.innerText()
  await page.clock.fastForward('24:00:00')
  await expect(week).not.toHaveText(previousWeek)
  const daysLeft = page.getByText(/^\d+ days? left$/)
  const previousDaysLeft = await daysLeft.innerText()
  await cloud.setFeeder('Oak Flat Feeder', { feedLevel: 10 })
  await leaveAndReturn(page)
  await expect(daysLeft).not.toHaveText(previousDaysLeft)
})

test('reloads today’s heat map when a new day begins', async ({ page }) => {
  await page.clock.install()
  await signIn(page, accounts.cabin)
  await page.getByTestId('camera_map_tab').tap()
  await page.getByTestId('cameraMap_heatmap_btn').tap()
  const day = page.getByTestId(/^cameraMap_heatmap_date_filter_widget/)
  await expect(day).toHaveText('Today')
  const heatMapRequest = page.waitForRequest(/tracker-groups/)
  await page.clock.fastForward('24:00:00')
  await heatMapRequest
  await expect(day).toHaveText('Today')
})

test('keeps an open photo that another phone has deleted, so that “Delete” never means the next one', async ({
  page,
  localCloud,
}) => {
  await page.clock.install()
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').tap()
  const tile = page.getByTestId(/^gallery_page_media_item\|/).first()
  const guid = (await tile.getAttribute('data-testid'))?.split('id=')[1] ?? ''
  await tile.getByRole('button').first().tap()
  const photo = page.getByTestId(`mediaDetails_media|${guid}`)
  await expect(photo).toBeInViewport()
  await expect(page.getByTestId('gallery_scroller')).toBeHidden()
  const phone = await otherPhone(localCloud.url, accounts.cabin)
  await phone('DELETE', '/api/v1/file-manager/images', [guid])
  await page.clock.fastForward('05:00')
  await leaveAndReturn(page)
  await page.waitForTimeout(1000)
  await expect(photo).toBeInViewport()
})

test('shows new and earlier photos after an iPhone has ended the workers in the background', async ({ page }) => {
  await simulateSafari(page)
  await signIn(page, accounts.ranch)
  await page.getByTestId('gallery_tab').tap()
  const tiles = page.getByTestId(/^gallery_page_media_item\|/)
  await tiles.first().waitFor()
  const expectPhotos = () =>
    expect
      .poll(() =>
        tiles.evaluateAll(all => {
          const visible = all.filter(tile => {
            const { top, bottom } = tile.getBoundingClientRect()
            return bottom > 0 && top < innerHeight
          })
          const isShown = (tile: Element) => [...tile.querySelectorAll('img')].some(image => image.naturalWidth > 0)
          return visible.length > 0 && visible.every(isShown)
        }),
      )
      .toBe(true)
  const scrollTo = (top: number) => page.getByTestId('gallery_scroller').evaluate((list, y) => list.scrollTo(0, y), top)
  await expectPhotos()
  await scrollTo(3000)
  await expectPhotos()
  await endWorkers(page)
  await scrollTo(0)
  await expectPhotos()
  await scrollTo(6000)
  await expectPhotos()
})

test.describe('without a service worker', () => {
  test.use({
    serviceWorkers: 'block',
    expectedErrors: [/Failed to fetch dynamically|did not arrive|page \/|addresses of pictures/],
  })

  test('loads the new version when a page of the old one is no longer on the server', async ({ page }) => {
    await signIn(page, accounts.cabin)
    let hasReloaded = false
    page.on('request', request => {
      hasReloaded ||= request.isNavigationRequest()
    })
    await page.route('**/assets/**', route =>
      hasReloaded ? route.continue() : route.fulfill({ status: 404, contentType: 'text/html', body: 'Not found' }),
    )
    await page.getByTestId('camera_map_tab').tap()
    await page.getByRole('button', { name: 'Try again' }).tap()
    await expect(page.getByTestId(/deviceList_device_card/)).toHaveCount(3)
    await page.getByTestId('camera_map_tab').tap()
    await expect(page.getByTestId('cameraMap_heatmap_btn')).toBeVisible()
  })
})
