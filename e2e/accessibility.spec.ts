import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, openApp, signIn, test } from './app'

// Accessibility of the app's first pages. Other features call `expectAccessible` in their own tests.

const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/)

// Allows these tests more time, because axe checks every element of every screen at two text sizes.
test.beforeEach(() => test.slow())

async function closeDialog(page: Page): Promise<void> {
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

test('the sign-in pages are accessible', async ({ page }) => {
  await openApp(page)
  await expectAccessible(page)
  await page.getByTestId('login-button').tap()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Forgot password?' }).tap()
  await page.getByRole('heading', { name: 'Forgot password' }).waitFor()
  await expectAccessible(page)
})

test('the cameras, their groups and settings are accessible', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_expand|Creek Crossing').tap()
  await expectAccessible(page)
  for (const mode of ['Large photos', 'List in groups']) {
    await page.getByTestId('deviceList_view_mode').tap()
    await page.getByRole('menuitemradio', { name: mode, exact: true }).waitFor()
    await expectAccessible(page)
    await page.getByRole('menuitemradio', { name: mode, exact: true }).tap()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await expectAccessible(page)
  }
  await page.getByTestId('deviceList_settings|Creek Crossing').tap()
  await page.getByTestId('settings_device_name').waitFor()
  await expectAccessible(page)
  await page.getByTestId('settings-time-format').tap()
  await expectAccessible(page)
  await closeDialog(page)
  await page.goBack()
  await page.getByRole('button', { name: 'Photos from Creek Crossing' }).tap()
  await tiles(page).first().waitFor()
  await expectAccessible(page)
})

test('the gallery, its filter, photos, videos and deleted photos are accessible', async ({ page }) => {
  await cloud.takePhotos(accounts.cabin, 1, 'video')
  await cloud.setFlag('deleted_media', true)
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').tap()
  await tiles(page).first().waitFor()
  await expectAccessible(page)
  await page.getByTestId('gallery_page_filter').tap()
  await page.getByTestId('show_filtered').waitFor()
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Saved' }).tap()
  await expectAccessible(page)
  await page.goBack()
  for (const [kind, reducedMotion] of [
    ['hasNot', 'no-preference'],
    ['has', 'reduce'],
  ] as const) {
    await page.emulateMedia({ reducedMotion })
    const matchingTiles = tiles(page).filter({ [kind]: page.getByTestId('gallery_video_playicon') })
    await matchingTiles.first().getByRole('button').first().tap()
    await page.getByTestId('mediaDetails_more').waitFor()
    // The gallery below must be hidden, or screen readers would read all of it first.
    await expect(page.getByRole('heading', { name: 'Gallery' })).toHaveCount(0)
    await expectAccessible(page)
    await page.getByTestId('mediaDetails_more').tap()
    await expect(page.getByTestId('mediaDetails_information')).toBeInViewport()
    await expectAccessible(page)
    await page.goBack()
    await page.goBack()
    await expect(page.getByTestId('mediaDetails_more')).toHaveCount(0)
  }
  const menu = page.getByRole('button', { name: 'More' })
  await menu.tap()
  await page.getByRole('menuitem', { name: 'Select photos' }).waitFor()
  await expectAccessible(page)
  await page.getByRole('menuitem', { name: 'Select photos' }).tap()
  await tiles(page).first().getByRole('button').first().tap()
  await expectAccessible(page)
  await page.goBack()
  await menu.tap()
  await page.getByRole('menuitem', { name: 'Deleted photos' }).tap()
  await expectAccessible(page)
})

test('the map and the account are accessible', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('camera_map_tab').tap()
  await page.getByTestId('cameraMap_layers_btn').waitFor()
  await expectAccessible(page)
  await page.getByTestId('cameraMap_layers_btn').tap()
  await page.getByRole('dialog').waitFor()
  await expectAccessible(page)
  await closeDialog(page)
  await page.getByTestId('profile_tab').tap()
  await expectAccessible(page)
  await page.getByTestId('accountLogOut').tap()
  await page.getByRole('dialog').waitFor()
  await expectAccessible(page)
})

for (const cardStep of ['first', 'last']) {
  test(`the plans and the receipt are accessible when the card is requested ${cardStep}`, async ({ page }) => {
    const isCardFirst = cardStep === 'first'
    await cloud.setFlag('new_subscription_onboarding_flow', !isCardFirst)
    await cloud.setWallet(accounts.ranch, ['4471'])
    await signIn(page, accounts.ranch)
    await page.getByTestId('profile_tab').tap()
    await page.getByTestId('account_plans').tap()
    await page.getByTestId('plans_Creek Crossing').waitFor()
    await expectAccessible(page)
    await page.getByTestId('plans_Creek Crossing').tap()
    const change = page.getByRole('button', { name: 'Change plan' })
    await change.waitFor()
    await expectAccessible(page)
    await change.tap()
    await page.getByRole('radio', { checked: false }).first().check()
    await expectAccessible(page)
    if (isCardFirst) {
      await page.getByRole('button', { name: 'What this plan includes' }).tap()
      await page.getByRole('definition').first().waitFor()
      await expectAccessible(page)
      await page.goBack()
    }
    await page.getByRole('button', { name: 'Next' }).tap()
    await expect(page.getByTestId('subscriptionReceipt_confirmSubscription')).toBeEnabled()
    await expectAccessible(page)
  })
}
