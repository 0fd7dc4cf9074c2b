// Takes the README's screenshots: the built app at phone size, with the data of the local cloud.
import { chromium, type Page } from '@playwright/test'
import { accounts, signIn } from '../e2e/app'
import { chromiumOptions, storageAfterNews } from '../e2e/chromium'
import serveApp from '../e2e/serve_app'
import { startCloud } from '../local_cloud/start_cloud'

const folder = process.argv[2] ?? 'screens'

/** The steps to each screen, starting from the previous one. */
const screens: Readonly<Record<string, (page: Page) => Promise<void>>> = {
  cameras: async page => {
    await signIn(page, accounts.ranch)
    await page.getByRole('button', { name: 'Decline' }).tap()
  },
  live_view: async page => {
    await page.getByTestId('deviceList_expand|Creek Crossing').tap()
    await page.getByRole('button', { name: 'Live view from Creek Crossing' }).tap()
    await page.locator('video[data-shown="true"]').waitFor()
  },
  photo: async page => {
    await page.getByRole('button', { name: 'End live view' }).tap()
    await page.getByTestId('gallery_tab').tap()
    // Filters the gallery by photos of bucks that were taken in the morning. All of these photos show the whole
    // animal, so any of them is suitable for the screenshot.
    await page.getByTestId('gallery_page_filter').tap()
    for (const name of ['Whitetail Buck', 'Morning']) await page.getByRole('button', { name, exact: true }).tap()
    await page.getByTestId('show_filtered').tap()
    await page
      .getByRole('button', { name: /^Photo,/ })
      .first()
      .tap()
  },
  map: async page => {
    await page.goBack()
    await page.getByTestId('camera_map_tab').tap()
    // Taps the group of cameras in the middle of the map until the card of a camera opens. The first taps may have no
    // effect, because the map hasn't drawn the cameras yet.
    const card = page.getByRole('region', { name: 'Device on the map' })
    while (!(await card.isVisible())) {
      await page.touchscreen.tap(195, 400)
      await page.waitForTimeout(8000)
    }
  },
  forecast: async page => {
    await page.goto('/')
    await page.getByTestId('deer_cast_tab').tap()
    await page.getByTestId('forecast_start').tap()
    await page.getByRole('tab', { name: 'By hour' }).tap()
  },
  feeder: async page => {
    await page.goto('/')
    await page.getByTestId('deviceList_view_mode').tap()
    await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
    await page.getByTestId('deviceList_group_chip|Feeders').tap()
    await page
      .getByRole('button', { name: /^Feeding for/ })
      .first()
      .tap()
  },
}

const [{ url, mediaUrl }, stopApp] = await Promise.all([startCloud(), serveApp()])
const browser = await chromium.launch(chromiumOptions)
const appUrl = process.env.APP_URL ?? ''
const context = await browser.newContext({
  baseURL: appUrl,
  storageState: storageAfterNews(appUrl),
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 1.5,
  hasTouch: true,
  isMobile: true,
})
await context.addInitScript(cloud => Object.assign(globalThis, { localCloudOfPage: cloud }), { url, mediaUrl })
const page = await context.newPage()
for (const [name, open] of Object.entries(screens)) {
  await open(page)
  // Images and the map need time to load, and short messages to disappear.
  await page.waitForTimeout(6000)
  await page.screenshot({ path: `${folder}/${name}.jpg`, quality: 80 })
  console.log(`${folder}/${name}.jpg`)
}
await browser.close()
await stopApp()
process.exit()
