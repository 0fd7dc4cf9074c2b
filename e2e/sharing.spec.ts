import type { Browser, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { storageAfterNews } from './chromium'
import { choose, list, openSettings } from './device_settings'
import { shareDevice } from './other_phone'
import { middleOf, stopAnimations } from './touch'

test.use({ expectedErrors: [/The server refused 1 of 1 changes of device records/] })

/** Signs in another user on another phone with the same local cloud. */
async function signInElsewhere(browser: Browser, page: Page, account: { readonly email: string }): Promise<Page> {
  const app = process.env.APP_URL ?? ''
  const phone = { baseURL: app, viewport: page.viewportSize(), hasTouch: true, isMobile: true }
  const context = await browser.newContext({ ...phone, storageState: storageAfterNews(app) })
  const cloudOfPage = await page.evaluate(() => (globalThis as { localCloudOfPage?: unknown }).localCloudOfPage)
  await context.addInitScript(cloud => Object.assign(globalThis, { localCloudOfPage: cloud }), cloudOfPage)
  const other = await context.newPage()
  await signIn(other, account)
  return other
}

test('shares a camera, and updates each user’s view when the other one changes something', async ({
  page,
  browser,
}) => {
  await signIn(page, accounts.cabin)
  const other = await signInElsewhere(browser, page, accounts.ranch)
  await other.getByTestId('profile_tab').click()
  await other.getByTestId('account_shared_access').tap()
  await other.getByRole('tab', { name: 'Shared with me' }).tap()

  // Without any shares, the button opens the email field directly. The user's own address is refused, regardless of
  // case.
  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await page.getByTestId('deviceList_share|Cabin Trail').tap()
  const email = page.getByLabel('Email')
  await email.fill('Hannah@example.com')
  await expect(page.getByText('This is your own address.')).toBeVisible()
  await email.fill('Walt@Example.com')
  await page.getByTestId('settings_share').tap()
  await expect(page.getByTestId('deviceList_shared_with_count|1')).toBeVisible()

  const offer = other.getByTestId('deviceList_invite|Cabin Trail')
  await expect(offer).toBeVisible()
  await page.getByTestId('deviceList_share|Cabin Trail').tap()
  await expect(page.getByText('Hasn’t answered yet')).toBeVisible()
  await offer.getByRole('button', { name: 'Accept' }).tap()
  const shared = other.getByTestId('shared_with_me|Cabin Trail')
  await expect(shared).toContainText('Can view')

  // Changed rights are saved together, and the app asks before discarding them.
  await page.getByRole('button', { name: 'walt@example.com: Can view' }).tap()
  await page.getByRole('menuitemradio', { name: 'Can edit' }).tap()
  await page.goBack()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap()
  await page.getByRole('button', { name: 'Save' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).tap()
  await expect(shared).toContainText('Can edit')

  // The list of sixty devices scrolls to the shared device that the user has just accepted.
  await other.getByRole('button', { name: 'Back', exact: true }).last().tap()
  await other.getByTestId('home_tab').click()
  await expect(other.getByTestId('deviceList_device_card|Cabin Trail')).toBeInViewport()

  await other.getByTestId('profile_tab').click()
  await other.getByTestId('account_shared_access').tap()
  await other.getByRole('tab', { name: 'Shared with me' }).tap()
  await page.getByTestId('deviceList_share|Cabin Trail').tap()
  await page.getByRole('button', { name: 'Remove walt@example.com' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(page.getByText('Only you can see it').first()).toBeVisible()
  await expect(shared).toHaveCount(0)
  await other.context().close()
})

test('notices that a camera may only be viewed by now, or isn’t shared anymore', async ({ page, localCloud }) => {
  const share = (name: string) => shareDevice(localCloud.url, name, accounts.ranch, accounts.cabin)
  const [pond, stand, crossing] = [
    await share('Duck Pond'),
    await share('Big Oak Stand'),
    await share('Creek Crossing'),
  ]
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Duck Pond')
  await pond.setRights('ViewOnly')
  await choose(page, 'settings-photo-burst', '3 photos')
  await expect(page.getByText('You can view this camera, but not change it.')).toBeVisible()
  await page.goBack()

  await openSettings(page, 'Big Oak Stand')
  await stand.stopSharing()
  await page.getByTestId('settings_device_name').fill('OAK')
  // Saves the name.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await expect(page.getByText('Big Oak Stand isn’t shared with you anymore.')).toBeVisible()
  await expect(page.getByTestId('deviceList_device_card|Duck Pond')).toBeVisible()
  await expect(page.getByTestId('deviceList_device_card|Big Oak Stand')).toHaveCount(0)

  await openSettings(page, 'Creek Crossing')
  await page.getByTestId('settings_place_on_map').tap()
  const save = page.getByTestId('editLocationConfirmButton')
  await expect(save).toBeEnabled()
  await crossing.stopSharing()
  await save.tap()
  await expect(page.getByText('Creek Crossing isn’t shared with you anymore.')).toBeVisible()
  await expect(page.getByTestId('deviceList_device_card|Duck Pond')).toBeVisible()
})

test('scrolls to an accepted device in the list of cameras', async ({ page }) => {
  await signIn(page, accounts.ranch)
  const offer = page.getByTestId('deviceList_invite|Mercer Saltlick')
  await offer.getByRole('button', { name: 'Accept' }).tap()
  await expect(page.getByText('“Mercer Saltlick” is now one of your devices.')).toBeVisible()
  await expect(list(page).getByTestId('deviceList_device_card|Mercer Saltlick')).toBeInViewport()
})

test('lets the user leave while a camera is being shared, and reports the result later', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await page.getByTestId('deviceList_share|Cabin Trail').tap()
  await page.getByLabel('Email').fill('walt@example.com')
  await cloud.break({ match: 'share/access/rights', line: 'wait' })
  await page.getByTestId('settings_share').tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.getByRole('button', { name: 'Back', exact: true }).last().tap()
  await expect(page.getByTestId('deviceList_share|Cabin Trail')).toBeVisible()
  await cloud.mend()
  await expect(page.getByText('“Cabin Trail” is shared.')).toBeVisible()
})

test('shows a share offer as soon as its notification arrives', async ({ page }) => {
  await signIn(page, accounts.cabin)
  const hasRequestedOffers = async () => (await cloud.requests()).some(request => request.includes('share/awaited'))
  await expect.poll(hasRequestedOffers).toBe(true)
  await cloud.offer('Saddle Stand', accounts.cabin)
  // Sends the notification repeatedly, because the phone may still be registering with the push service.
  await expect(async () => {
    await cloud.notify(accounts.cabin, { title: 'Walt wants to share a camera' })
    await expect(page.getByTestId('deviceList_invite|Saddle Stand')).toBeVisible({ timeout: 1000 })
  }).toPass({ timeout: 30_000 })
})

test('ignores taps when a share offer has just appeared, and shows it at once at the next start', async ({ page }) => {
  // The offer appears without sliding in.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await cloud.break({ match: 'share/awaited', line: 'wait' })
  await signIn(page, accounts.ranch)
  await list(page).getByTestId('deviceList_device_card|Creek Crossing').waitFor()
  const continueAnimations = await stopAnimations(page)
  await cloud.mend()
  const offer = page.getByTestId('deviceList_invite|Mercer Saltlick')
  await page.touchscreen.tap(...(await middleOf(offer.getByRole('button', { name: 'Accept' }))))
  await continueAnimations()

  await cloud.break({ match: 'share/awaited', line: 'hang' })
  await page.reload()
  await expect(offer).toBeVisible()
  expect((await cloud.requests()).filter(request => request.includes('share/accept'))).toEqual([])
})

test('lets the owner end the sharing of a device whose plan is paused', async ({ page }) => {
  await cloud.pausePlan('Front Gate')
  await signIn(page, accounts.ranch)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('account_shared_access').tap()
  const device = page.getByTestId('share_my_device|Front Gate')
  await device.tap()
  await page.getByRole('button', { name: 'Remove dale@example.com' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(device).toHaveCount(0)
})

test('drops a changed right that the user takes back, also if another phone then changes it', async ({
  page,
  localCloud,
}) => {
  const gate = await shareDevice(localCloud.url, 'Front Gate', accounts.ranch, accounts.cabin)
  await signIn(page, accounts.ranch)
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('account_shared_access').tap()
  await page.getByTestId('share_my_device|Front Gate').tap()
  const hannah = page.getByRole('button', { name: 'hannah@example.com: Can' })
  const save = page.getByRole('button', { name: 'Save' })
  await hannah.tap()
  await page.getByRole('menuitemradio', { name: 'Can view' }).tap()
  await expect(save).toBeVisible()
  await hannah.tap()
  await page.getByRole('menuitemradio', { name: 'Can edit' }).tap()
  await expect(save).toHaveCount(0)
  await gate.setRights('ViewOnly')
  await expect(hannah).toHaveAccessibleName(/Can view/)
  await expect(save).toHaveCount(0)
})

test('hides the location from people with “Can view”, and closes a feeder’s page when it isn’t shared anymore', async ({
  page,
  localCloud,
}) => {
  const [feeder, station] = await Promise.all(
    ['Oak Flat Feeder', 'Windmill Weather'].map(name =>
      shareDevice(localCloud.url, name, accounts.ranch, accounts.cabin),
    ),
  )
  await station?.setRights('ViewOnly')
  await signIn(page, accounts.cabin)
  await page.getByRole('button', { name: 'Readings from Windmill Weather' }).tap()
  await expect(page.getByText(/^Measured/)).not.toContainText('-94.')
  await page.goBack()

  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await page.getByTestId('deviceList_feed_usage|Oak Flat Feeder').tap()
  await expect(page.getByText(/days left/)).toBeVisible()
  await feeder?.stopSharing()
  await page.getByRole('radio', { name: 'Month', exact: true }).dispatchEvent('click')
  await expect(page.getByText('Oak Flat Feeder isn’t shared with you anymore.')).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Feed usage' })).toHaveCount(0)
})
