/*
 * Drives the device map in a browser, from placing and turning devices to parcels, map styles and
 * heat maps. Most tests enter through openMap, which signs in and waits until the map's buttons
 * exist. Pins are drawn on a canvas and have no elements to look up, so tapSomePin then taps a
 * grid of points until a device card opens. Outages and delays start with cloud.break, and a test
 * that needs the server again calls cloud.mend. The tests of slow GPS start the simulation before
 * openMap and decide themselves when the position arrives.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, signIn, test, expect as usualExpect } from './app'
import { finishGpsStart, simulateGpsStart } from './phone_location'
import { pinch } from './touch'

// A lower resolution keeps the map fast: the test browser renders it without a graphics chip.
test.use({ deviceScaleFactor: 1 })
// A single assertion may wait 30 seconds, which is Playwright's default limit for a whole test, so
// the test limit has to be much higher.
test.setTimeout(120_000)
/**
 * Playwright doesn't apply this timeout to toPass, which by default retries until the test's own
 * limit.
 */
const expect = usualExpect.configure({ timeout: 30_000 })

async function openMap(page: Page): Promise<void> {
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_device_card|Cabin Trail').waitFor()
  await page.getByTestId('camera_map_tab').click()
  await page.getByTestId('cameraMap_layers_btn').waitFor({ timeout: 30_000 })
}

/**
 * Which device opens depends on where the pins lie, so callers must not rely on a certain one.
 */
const tapSomePin = (page: Page) => tapUntil(page, page.getByRole('region', { name: 'Device on the map' }))

/** Taps all over the map until the element appears: the test doesn't know where things are on the canvas. */
async function tapUntil(page: Page, found: Locator): Promise<void> {
  // The pins may not be drawn yet during the first sweep. A sweep without a hit ends in the error
  // below, which makes toPass start another one, while the early return ends the search.
  await expect(async () => {
    // Rows run from y = 100 to 660 and columns from x = 20 to 260, so a sweep has at most 15 × 7 =
    // 105 clicks.
    for (let y = 100; y < 700; y += 40) {
      for (let x = 20; x < 300; x += 40) {
        await page.mouse.click(x, y)
        // isVisible answers at once instead of waiting, so a card that opens slowly is noticed
        // only after one of the next clicks.
        if (await found.isVisible()) return
        // Closes the sheet of a marker, which would intercept the next taps.
        if (await page.getByRole('button', { name: 'Edit', exact: true }).isVisible())
          await page.keyboard.press('Escape')
      }
    }
    throw new Error('no pin yet')
  }).toPass()
}

test.describe('when the server is down', () => {
  test.use({ expectedErrors: [/: 503/] })

  test('shows the cached devices, and opens the card of a tapped one', async ({ page }) => {
    await openMap(page)
    // The first visit, with a working server, gives the app something to cache. The map has to be
    // left before the outage, so that the tab opens it anew.
    await page.getByTestId('home_tab').click()
    await cloud.break({ match: '', status: 503 })
    await page.getByTestId('camera_map_tab').click()
    await tapSomePin(page)
    await page.goBack()
    await expect(page.getByRole('region', { name: 'Device on the map' })).toBeHidden()
    // Going back must close only the card. If it also left the map, the card would be hidden too,
    // but another tab would be current.
    await expect(page.getByTestId('camera_map_tab')).toHaveAttribute('aria-current', 'page')
  })
})

test('opens the map again with the user’s drawing if an iPhone has taken its graphics context away', async ({
  page,
}) => {
  await openMap(page)
  await page.getByTestId('cameraMap_tools_btn').tap()
  await page.getByTestId('map_tool|line').tap()
  await page.getByTestId('map_add_point').tap()
  await page.touchscreen.tap(120, 300)
  // The length depends on the drawn points, so it serves as a fingerprint of the drawing for the
  // comparison after the loss.
  const length = page.getByText(/^Length/).first()
  const lengthBefore = await length.innerText()
  const map = page.getByTestId('mapWidget').locator('canvas')
  await map.evaluate((canvas: HTMLCanvasElement) => {
    // Marks this very canvas element. Once the map has been built again on a new canvas, the mark
    // is gone, which is what the test waits for before it looks at the drawing.
    canvas.setAttribute('data-lost', '')
    canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext()
  })
  await expect(map).not.toHaveAttribute('data-lost')
  await expect(length).toHaveText(lengthBefore)
  await page.getByTestId('map_drawing_done').tap()
  await expect(page.getByLabel(/^Name/)).toBeVisible()
})

test('places a device by coordinates, sets its direction, and shows the saved result', async ({ page }) => {
  await openMap(page)
  await tapSomePin(page)
  // The label only begins with this text. Buttons inside an inert part of the page are left out,
  // because they can't be clicked.
  await page.locator('button[aria-label^="Change the location"]:not([inert] *)').click()
  // In landscape orientation, this height remains above the keyboard.
  const size = page.viewportSize()
  await page.setViewportSize({ width: 844, height: 190 })
  const place = page.getByLabel('Place or coordinates')
  await place.fill('46.0935, -89.6412')
  await expect(place).toBeInViewport({ ratio: 1 })
  await page.getByText('Go to 46.0935').click()
  // viewportSize returns null if the browser has no fixed viewport, and then there is no size to
  // return to.
  if (size) await page.setViewportSize(size)
  const save = page.getByTestId('editLocationConfirmButton')

  // The first save fails. The page must keep the chosen place, because the second click on the
  // same button has to save it without any new input.
  await cloud.break({ match: 'devices/sync', status: 400 })
  await save.click()
  await expect(page.getByText('wasn’t saved')).toBeVisible()
  await cloud.mend()
  await save.click()
  const dial = page.getByRole('slider', { name: 'Direction' })
  await dial.waitFor()
  // Going back from the direction leads to the place again, and saving there must lead forward to
  // the direction once more.
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByLabel('Place or coordinates')).toBeVisible()
  await save.click()
  await dial.fill('90')
  await save.click()
  await expect(page.getByText('Faces east', { exact: true })).toBeVisible()
  // Save was clicked four times in two steps. Only a lower bound is checked, so the test doesn't
  // depend on whether an unchanged place is sent again.
  const changes = (await cloud.requests()).filter(request => request.includes('devices/sync'))
  expect(changes.length).toBeGreaterThanOrEqual(2)
})

/** Opens the location of a device, and lets the app look for the phone, whose GPS isn't ready yet. */
async function openLocationEditorBeforeGps(page: Page): Promise<void> {
  // Must come before openMap, so that the simulated GPS is in place before the app asks for a
  // position.
  await simulateGpsStart(page, { latitude: 46.0935, longitude: -89.6412 })
  await openMap(page)
  await tapSomePin(page)
  await page.locator('button[aria-label^="Change the location"]:not([inert] *)').click()
  // Until the page has slid in, the map below it also has such a button.
  const editor = page.getByRole('main').filter({ hasText: 'Device location' })
  await editor.getByRole('button', { name: 'Show where I am' }).tap()
  // Callers rely on a search that is already running. Without this wait, their gestures could come
  // before it and would no longer test the overlap.
  await page.getByRole('button', { name: 'Finding your location' }).waitFor()
}

test('places a device where the phone is, although the user zooms the map before GPS is ready', async ({ page }) => {
  await openLocationEditorBeforeGps(page)
  // Neither the mouse wheel nor the fingers are at the center, so both also move the map.
  await page.mouse.move(100, 400)
  await page.mouse.wheel(0, -100)
  // Lets the zoom by wheel come to rest, so that it doesn't mix with the pinch.
  await page.waitForTimeout(1000)
  await pinch(page, [240, 560], 80, 200)
  const save = page.getByTestId('editLocationConfirmButton')
  await save.tap()
  // Saving this early must not finish the placement: the user stays on the map, with this
  // instruction now on the page twice.
  await expect(page.getByText('Move the map until the pin is where the device is.')).toHaveCount(2)
  await finishGpsStart(page)
  // The button has its first name again when the search is over. Saving sooner could still meet
  // the unfinished search.
  await expect(page.getByRole('button', { name: 'Show where I am' })).toBeVisible()
  // Starts listening before the tap, since a request that is sent right away would otherwise be
  // missed.
  const change = page.waitForRequest(request => request.url().endsWith('devices/sync'))
  await save.tap()
  // This is the latitude of the simulated GPS, so the zooming hasn't kept the map from moving to
  // the phone.
  expect((await change).postData()).toContain('46.0935')
})

test('saves the place to which the user has moved the map with two fingers', async ({ page }) => {
  await openLocationEditorBeforeGps(page)
  // Unlike the pinch in the test above, this one also shifts the fingers by 160 pixels. That
  // counts as choosing a place, so saving must work while GPS is still starting.
  await pinch(page, [200, 350], 100, 140, [0, 160])
  const change = page.waitForRequest(request => request.url().endsWith('devices/sync'))
  await page.getByTestId('editLocationConfirmButton').tap()
  await change
  await finishGpsStart(page)
})

test('zooms with two fingers while the map turns with the phone', async ({ context, page }) => {
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 46.0935, longitude: -89.6412 })
  await openMap(page)
  await page.getByRole('button', { name: 'Show where I am' }).tap()
  await page.getByRole('button', { name: 'Turn the map with the phone' }).tap()
  const firstDistance = page.getByText(/^\d+ yd$/).first()
  // parseInt stops at the first character that isn't a digit, so "200 yd" gives 200.
  const yards = async () => Number.parseInt(await firstDistance.innerText(), 10)
  const yardsBefore = await yards()
  let alpha = 0
  const turnPhone = async () => {
    alpha += 15
    // The function runs in the page, which can't see the test's variables, so the angle is passed
    // as an argument.
    await page.evaluate(
      alpha => dispatchEvent(new DeviceOrientationEvent('deviceorientationabsolute', { alpha, absolute: true })),
      alpha,
    )
    // The map ignores turns that follow sooner.
    await page.waitForTimeout(350)
  }
  // The fingers end four times as far apart as they began, 240 instead of 60. The distance on the
  // map should shrink to about a quarter, and the limit of one half leaves room for rounded
  // labels: 200 yd must become less than 100 yd.
  await pinch(page, [195, 350], 60, 240, [0, 0], turnPhone)
  expect(await yards()).toBeLessThan(yardsBefore / 2)
})

test('shows the owner of a tapped parcel, unless the user has left the map meanwhile', async ({ page }) => {
  await openMap(page)
  await page.getByTestId('cameraMap_layers_btn').click()
  await page.getByTestId('cameraMap_style_private').click()
  await page.keyboard.press('Escape')
  const sheet = page.getByRole('dialog', { name: 'Private land' })
  const tapParcel = () => page.mouse.click(60, 270)
  // A tap does nothing useful until the parcels are drawn, so it is repeated, with up to five
  // seconds for the sheet to open each time.
  await expect(async () => {
    await tapParcel()
    await sheet.waitFor({ timeout: 5000 })
  }).toPass()
  // Label and value are separate elements without a space between them, so their joined text looks
  // like "Size12.34 ac".
  await expect(sheet).toContainText(/Size\d+\.\d\d ac/)
  await page.keyboard.press('Escape')
  await expect(sheet).toBeHidden()

  // The delay must be shorter than the two-second wait below. toBeHidden passes as soon as the
  // sheet is hidden, so without that wait it would succeed before the late answer arrives.
  await cloud.break({ match: 'parcel_tessend', delayMs: 1500 })
  await tapParcel()
  // Leaves the map while the owner of the parcel is still loading. The sheet with the owner must not open on another
  // page.
  await page.getByTestId('home_tab').evaluate((tab: HTMLElement) => tab.click())
  await page.getByTestId('deviceList_device_card|Cabin Trail').waitFor()
  await page.waitForTimeout(2000)
  await expect(sheet).toBeHidden()
})

test('restores the selected map style after a restart', async ({ page }) => {
  await openMap(page)
  await page.getByTestId('cameraMap_layers_btn').click()
  await page.getByTestId('cameraMap_style_hunting').click()
  // Reloading discards everything the app holds in memory, so only a stored choice can still be
  // selected afterwards.
  await page.reload()
  await page.getByTestId('camera_map_tab').click()
  await page.getByTestId('cameraMap_layers_btn').click()
  await expect(page.getByTestId('cameraMap_style_hunting')).toHaveAttribute('aria-checked', 'true')
})

test('reports a heat map that isn’t ready, and later shows one with the counted photos', async ({ page }) => {
  await openMap(page)
  const heatMap = page.getByTestId('cameraMap_heatmap_btn')
  await cloud.break({ match: 'tracker-groups-perdevice', status: 400, code: 'HeatMapUserCacheIsNotReady' })
  await heatMap.click()
  await expect(page.getByText('still being prepared')).toBeVisible()
  // No heat map is on display after the failure, so the button must not look switched on.
  await expect(heatMap).toHaveAttribute('aria-pressed', 'false')
  await tapSomePin(page)
  await cloud.mend()
  await heatMap.click()
  await page.getByText('Today').click()
  await page.getByRole('radio', { name: 'Month', exact: true }).click()
  await page.getByRole('button', { name: 'Show', exact: true }).click()
  await expect(page.getByText('Today')).toBeHidden()
  await expect(heatMap).toHaveAttribute('aria-pressed', 'true')

  const photos = page.getByRole('dialog').getByRole('button', { name: /^Photos from/ })
  // Pressing Enter needs only the focus. A click could land on another marker that covers this
  // one.
  await page.getByRole('button', { name: /^Cabin Trail: \d+ photo/ }).press('Enter')
  await photos.click()
  // The gallery opens with a filter, so that it shows exactly the photos that the heat map has counted.
  await expect(page.getByRole('group', { name: 'Filters' }).getByRole('button')).toHaveCount(1)

  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: /^Filter/ }).click()
  await page.getByRole('button', { name: 'Pine Hollow', exact: true }).click()
  await page.getByTestId('show_filtered').click()
  await expect(page.getByRole('dialog')).toContainText('Pine Hollow')
})

test('changes only a device’s location or direction from its settings, and nothing on cancel', async ({ page }) => {
  await signIn(page, accounts.cabin)
  const settings = page.getByTestId('deviceList_settings|Cabin Trail')
  await page.getByTestId('deviceList_device_card|Cabin Trail').waitFor()
  // The settings button may be hidden until the card is expanded. isVisible doesn't wait, which is
  // why the card is awaited first.
  if (!(await settings.isVisible())) await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await settings.tap()
  const changes = async () => (await cloud.requests()).filter(request => request.includes('devices/sync')).length
  await page.getByTestId('settings_place_on_map').tap()
  await page.getByLabel('Place or coordinates').fill('46.0935, -89.6412')
  await page.getByText('Go to 46.0935').click()
  await page.getByRole('button', { name: 'Cancel' }).tap()

  await page.getByTestId('settings_turn_on_map').tap()
  await page.getByRole('slider', { name: 'Direction' }).waitFor()
  // The cancelled place must not have been sent, and opening the direction must not send anything
  // either.
  expect(await changes()).toBe(0)
  // Repeats the compass reading, because a single event could fire before the app listens for it.
  const north = setInterval(() => {
    // Alpha grows counterclockwise, so 338 means a heading of 360 − 338 = 22°. The correction of
    // 3° turns it into the expected 19°.
    const sendDirection = () =>
      dispatchEvent(new DeviceOrientationEvent('deviceorientationabsolute', { alpha: 338, absolute: true }))
    // An evaluation fails if the page closes meanwhile. Without the catch, that would be an
    // unhandled rejection.
    void page.evaluate(sendDirection).catch(() => {})
  }, 100)
  await page.getByRole('button', { name: 'Use the phone’s compass' }).tap()
  // The compass is 3° off there, because it shows magnetic north.
  await expect(page.getByText('19° NNE')).toBeVisible()
  clearInterval(north)
  await page.getByTestId('editLocationConfirmButton').tap()
  await expect(page.getByTestId('settings_direction')).toHaveValue('19')
  await expect(page.getByTestId('settings_latitude')).not.toHaveValue('46.0935')
  // One request for the direction, and none for the place that was cancelled.
  expect(await changes()).toBe(1)
})
