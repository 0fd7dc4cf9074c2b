import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { tapTwice } from './touch'

const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

async function requestMedia(page: Page, kind: 'Photo' | 'Video', name: string): Promise<void> {
  await page.getByTestId(`deviceList_expand|${name}`).tap()
  await page.getByTestId(`deviceList_onDemand|${name}`).tap()
  await page.getByRole('menuitem', { name: kind }).tap()
}

test('announces a requested photo on any page, and adds it to the card and the gallery', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').tap()
  await expect(page.getByText('600')).toBeVisible()
  await page.getByTestId('home_tab').tap()
  await cloud.setPace(200)
  await requestMedia(page, 'Photo', 'Cabin Trail')
  await expect(card(page, 'Cabin Trail')).toContainText('Waiting for the camera')
  await page.getByTestId('profile_tab').tap()
  await expect(page.getByText('Photo from Cabin Trail has arrived.')).toBeVisible({ timeout: 40_000 })
  await expect(page.getByTestId('gallery_tab').getByRole('img', { name: 'new photos' })).toBeVisible()
  await page.getByTestId('home_tab').tap()
  await expect(card(page, 'Cabin Trail').getByRole('img', { name: /1 new photo|[2-9] new photos/ })).toBeVisible()
  await page.getByTestId('gallery_tab').tap()
  await expect(page.getByTestId('gallery_page_snapshot_count|601 photos and videos')).toBeVisible()
  await expect(page.getByTestId('gallery_tab').getByRole('img', { name: 'new photos' })).toBeHidden()
})

test('shows a requested photo that arrived while the app was closed', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await requestMedia(page, 'Photo', 'Beaver Pond')
  await expect(card(page, 'Beaver Pond')).toContainText('Waiting for the camera')
  const newPhotos = card(page, 'Beaver Pond').getByRole('img', { name: /new photo/ })
  await expect(newPhotos).toBeHidden()
  await page.goto('about:blank')
  await cloud.setPace(100)
  await openApp(page)
  await expect(page.getByText('Photo from Beaver Pond has arrived.')).toBeVisible({ timeout: 40_000 })
  await expect(newPhotos).toBeVisible()
  await expect(card(page, 'Beaver Pond')).not.toContainText('Waiting')
})

test('hides the previous photos on the open list of cameras when new ones load slowly', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List', exact: true }).tap()
  const newPhotos = card(page, 'Beaver Pond').getByRole('img', { name: /new photo/ })
  const photo = card(page, 'Beaver Pond').locator('img')
  await expect(card(page, 'Beaver Pond')).toContainText('Synced')
  await expect(photo).toBeVisible()
  await expect(newPhotos).toBeHidden()
  await cloud.takePhotos(accounts.cabin, 3)
  await cloud.break({ match: 'GET /media', line: 'wait' })
  // Sends the notification repeatedly, because the phone may still be registering with the push service.
  await expect(async () => {
    await cloud.notify(accounts.cabin, { title: 'New photo' })
    await expect(newPhotos).toBeVisible({ timeout: 1000 })
  }).toPass({ timeout: 30_000 })
  await expect(photo).toHaveCount(0)
  await cloud.mend()
  await expect(photo).toBeVisible()
})

test('offers a larger plan when a camera has no photos left, and erases an unwritable memory card', async ({
  page,
}) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
  await page.getByTestId('deviceList_group_chip|North Ridge').tap()
  await requestMedia(page, 'Photo', 'Bear Den')
  await expect(page.getByText('Bear Den has used all photos of its plan.')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap()

  await cloud.letReport('Saddle Stand', ['SdCardNotWritable'])
  await page.reload()
  await expect(page.getByText('Saddle Stand can’t write to its')).toBeVisible()
  await page.getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByText('Every photo and video on it is deleted')).toBeVisible()
  await page.getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await cloud.requests()).toContainEqual(expect.stringMatching(/sd-card-format$/))
})

test('enables a camera’s card as soon as its setup is complete', async ({ page }) => {
  await cloud.setBeingActivated('Pine Hollow', true)
  await signIn(page, accounts.cabin)
  await expect(card(page, 'Pine Hollow')).toContainText('Being set up')
  await expect(page.getByTestId('deviceList_expand|Pine Hollow')).toHaveCount(0)
  await cloud.setBeingActivated('Pine Hollow', false)
  await expect(card(page, 'Pine Hollow')).toContainText('Battery nearly empty')
  await expect(page.getByTestId('deviceList_expand|Pine Hollow')).toBeVisible()
})

test('keeps the height of an expanded card while its plan and status load', async ({ page }) => {
  for (const match of ['subscription-management', 'devices/status']) await cloud.break({ match, line: 'wait' })
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_expand|Pine Hollow').tap()
  const liveView = page.getByTestId('deviceList_live_view|Pine Hollow')
  await expect(liveView).toBeDisabled()
  const heightOf = async () => (await card(page, 'Pine Hollow').boundingBox())?.height
  const initialHeight = await heightOf()
  await cloud.mend()
  await expect(liveView).toBeEnabled()
  await expect(card(page, 'Pine Hollow').getByTestId('deviceList_signal_Pine Hollow|Good')).toBeVisible()
  expect(await heightOf()).toBe(initialHeight)
})

test('warns once about each camera that is running out of photos', async ({ page }) => {
  await cloud.runOutOfPhotos('Cabin Trail')
  await cloud.runOutOfPhotos('Pine Hollow')
  await signIn(page, accounts.cabin)
  await expect(page.getByText('12 photos left for Cabin Trail')).toBeVisible()
  // The plan ends at midnight in UTC, which is still the previous evening in America.
  const [year, month, day] = new Date((await cloud.plan('Cabin Trail')).expiresAt).toISOString().split(/[-T]/)
  await expect(page.getByText(`It gets more on ${month}/${day}/${year}.`)).toBeVisible()
  await page.getByRole('button', { name: 'Got it' }).tap()
  await expect(page.getByText('12 photos left for Pine Hollow')).toBeVisible()
  // The warning can also be closed if the connection is dead, so that the app can't look for another camera.
  await cloud.break({ match: 'low-number-of-remaining-photos', line: 'hang' })
  await page.goBack()
  await expect(card(page, 'Pine Hollow')).toBeVisible({ timeout: 8000 })
  await cloud.mend()
  await page.reload()
  await expect(card(page, 'Pine Hollow')).toBeVisible()
  await expect(page.getByText('photos left for')).toBeHidden()
})

test('treats an accidental double tap as one tap', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await tapTwice(page, page.getByTestId('deviceList_expand|Beaver Pond'))
  await tapTwice(page, page.getByTestId('deviceList_expand|Pine Hollow'))
  await tapTwice(page, page.getByTestId('deviceList_onDemand|Pine Hollow'))
  // The second tap must not reach the settings button, which is behind this menu item.
  await tapTwice(page, page.getByRole('menuitem', { name: 'Photo' }))
  await expect(card(page, 'Pine Hollow')).toContainText('Waiting for the camera')
  await tapTwice(page, page.getByTestId('deviceList_settings|Pine Hollow'))
  await tapTwice(page, page.getByRole('button', { name: 'Back' }))
  await expect(card(page, 'Pine Hollow')).toBeVisible()
  await page.waitForTimeout(500)
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('makes room for cards that are higher than estimated, and restores the scroll position', async ({ page }) => {
  await signIn(page, accounts.ranch)
  // Waits for the share offer, which loads last and moves the list down.
  await expect(page.getByRole('button', { name: 'Accept' })).toBeVisible()
  await page.addStyleTag({ content: 'article h2 { padding-block: 30px }' })
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const list = page.getByTestId('camerasPage-list-container')
  /** Top and bottom of the visible cards, including content that doesn't fit into them. */
  const edges = () =>
    list.getByRole('article').evaluateAll(cards =>
      cards
        .map(card => ({ top: card.getBoundingClientRect().top, px: card.scrollHeight }))
        .filter(({ top, px }) => top + px > 0 && top < innerHeight)
        .sort((one, other) => one.top - other.top)
        .map(({ top, px }) => [Math.round(top), Math.round(top + px)] as const),
    )
  for (const offset of [500, 1000, 1500]) {
    await list.evaluate((element, offset) => element.scrollTo(0, offset), offset)
    await expect.poll(async () => (await edges()).length).toBeGreaterThan(4)
  }
  const before = await edges()
  for (const [at, [top]] of before.entries())
    expect(top).toBeGreaterThan(before[at - 1]?.[1] ?? Number.NEGATIVE_INFINITY)
  await page.getByTestId('gallery_tab').click()
  await expect(list).toBeHidden()
  await page.getByTestId('home_tab').click()
  await expect.poll(edges).toEqual(before)
})
