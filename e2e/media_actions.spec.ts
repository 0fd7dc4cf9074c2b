/*
 * Drives the page of a single photo through a touch browser, from opening a gallery tile to
 * favoriting, deleting, scoring and panning what it shows. Except for the panorama test, which
 * signs in to another account and picks its own tile, the tests enter through openFirstPhoto. The
 * imported cloud object holds the state they share with the backend: a test takes photos, breaks
 * requests or expires links there, then checks how the page reacts. The order matters, because a
 * failure must be set up before the tap that meets it.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { waitUntilStored } from './browser_storage'
import { drag } from './touch'

const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/)
/**
 * Takes the last level-1 heading in the document, because Playwright would reject a locator that
 * matches several.
 */
const title = (page: Page) => page.getByRole('heading', { level: 1 }).last()
/**
 * Finds a toolbar button of the current photo or video. The previous and next items also have toolbars, but `getByRole`
 * ignores them because they are hidden.
 */
const tool = (page: Page, name: string) => page.getByRole('toolbar').getByRole('button', { name })

/**
 * Signs in and opens the first tile without a video icon. The final check waits for the photo's
 * title and accepts totals from 600 to 609, so a test may take a photo beforehand: 600 and one
 * more give 601.
 */
async function openFirstPhoto(page: Page): Promise<void> {
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
  const photos = tiles(page).filter({ hasNot: page.getByTestId('gallery_video_playicon') })
  await photos.first().getByRole('button').first().tap()
  await expect(title(page)).toHaveText(/ of 60\d$/)
}

/**
 * Moves forward until the control shows up, at most 60 times. If it is already visible, no key is
 * pressed. The check in the loop returns at once instead of waiting, so it relies on the pause
 * after each key press.
 */
async function findItemWith(page: Page, control: Locator): Promise<void> {
  for (let swipes = 0; swipes < 60 && !(await control.isVisible()); swipes++) {
    await page.keyboard.press('ArrowRight')
    // Waits for the photo's details, which load later and tell whether the camera can still send a better version.
    await page.waitForTimeout(700)
  }
  // Turns a search that ran out of swipes into a failure here rather than in a later step.
  await expect(control).toBeVisible()
}

test.use({ expectedErrors: [/Failed to delete items|image_not_loading_issue/] })

test('marks a photo as favorite, requests its high-quality version and deletes it', async ({ page }) => {
  await openFirstPhoto(page)
  const request = page.getByTestId('mediaDetails_hq|notRequested').filter({ hasText: 'photo' })
  await findItemWith(page, request)
  // Reads the state first, so that the test works whether or not the photo already is a favorite.
  const wasFavorite = (await tool(page, 'Favorite').getAttribute('aria-pressed')) === 'true'
  await tool(page, 'Favorite').tap()
  await expect(tool(page, 'Favorite')).toHaveAttribute('aria-pressed', String(!wasFavorite))

  // Only one request is refused, so the same button works again after the dialog is closed. The
  // next request is cancelled while pending, and the third one runs to completion.
  await cloud.break({ match: 'hq/request', status: 400, code: 'HqPhotoSubscriptionLimit', times: 1 })
  await request.tap()
  await expect(page.getByRole('dialog')).toContainText('has used all photos of its plan')
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await request.tap()
  await page.getByTestId('mediaDetails_hq|pending').getByRole('button', { name: 'Cancel' }).tap()
  await request.tap()
  await expect(page.getByTestId('mediaDetails_hq|completed')).toBeVisible({ timeout: 40_000 })

  // This text has its CSS capitalization applied, while toHaveText compares the raw text. That is
  // why the later comparison ignores case.
  const before = await title(page).innerText()
  await tool(page, 'Delete').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap()
  // Set up after the cancelled dialog and limited to one failure: the first confirmed deletion
  // fails and must leave the same photo open, and the second one succeeds.
  await cloud.break({ match: 'DELETE /api/v1/file-manager/images', status: 400, times: 1 })
  await tool(page, 'Delete').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(page.getByRole('status').filter({ hasText: /Try again/ })).toBeVisible()
  await expect(title(page)).toHaveText(before, { ignoreCase: true })
  await tool(page, 'Delete').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(title(page)).toHaveText(/ of 599$/)
  // Screen readers announce this, because the focus returns to the button that now deletes the next photo.
  await expect(page.getByRole('status').filter({ hasText: 'Deleted' })).toBeAttached()
  await expect(tool(page, 'Delete')).toBeFocused()
})

test.describe('without a connection', () => {
  // Replaces the list above for this group. The pattern matches any message that isn't blank,
  // since a cut connection can make many different requests fail.
  test.use({ expectedErrors: [/./] })

  test('opens a photo that can be changed as soon as the connection is back', async ({ page }) => {
    await openFirstPhoto(page)
    // The gallery must be in the browser's storage before the line is cut, or the reloaded page
    // would have no tiles to open.
    await waitUntilStored(page, 'GalleryFirstPageDB')
    await cloud.break({ match: '', line: 'cut' })
    await page.reload()
    await page.getByTestId('gallery_tab').click()
    const photos = tiles(page).filter({ hasNot: page.getByTestId('gallery_video_playicon') })
    await photos.first().getByRole('button').first().tap()
    const favorite = tool(page, 'Favorite')
    await expect(favorite).toBeDisabled()
    // While the photo still fades in, the gallery is visible, and would count the new photo as seen.
    await expect(tiles(page).first()).toBeHidden()
    // Taken while the line is still cut, so the app can only learn of this photo after the
    // connection is back.
    await cloud.takePhotos(accounts.cabin, 1)
    await cloud.mend()
    await expect(favorite).toBeEnabled()
    const wasFavorite = await favorite.getAttribute('aria-pressed')
    await favorite.tap()
    await expect(favorite).not.toHaveAttribute('aria-pressed', wasFavorite ?? '')
    await page.getByTestId('mediaDetails_more').tap()
    await expect(page.getByTestId('mediaDetails_add_tag')).toBeEnabled()
    // The first step back closes the details, the second one returns to the gallery, where the
    // indicator must announce the new photo.
    await page.goBack()
    await page.goBack()
    await expect(page.getByTestId('gallery_page_new_media_indicator|true')).toHaveCount(1)
  })
})

test('estimates the score of a buck’s antlers', async ({ page }) => {
  // Must come before the gallery opens, so that the new photo is the first tile.
  await cloud.takePhotos(accounts.cabin, 1, 'buck')
  await openFirstPhoto(page)
  await page.getByTestId('mediaDetails_buck_score|getScore').tap()
  await page.getByRole('button', { name: 'OK' }).tap()
  const sheet = page.getByTestId('mediaDetails_buck_score_sheet')
  const roughEstimate = page.getByRole('dialog').filter({ hasText: 'A rough estimate' })
  // Waits for either outcome, because isVisible below doesn't wait and would otherwise skip the
  // dialog that has to be confirmed.
  await expect(sheet.or(roughEstimate)).toBeVisible({ timeout: 30_000 })
  if (await roughEstimate.isVisible()) await page.getByRole('button', { name: 'OK' }).tap()
  await expect(sheet).toContainText(/Gross score/i)
})

test('turns a panorama by touch, requests a new photo of a zone and opens the full-screen view', async ({ page }) => {
  await cloud.takePhotos(accounts.ranch, 1, 'panorama')
  await signIn(page, accounts.ranch)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
  const panoramas = tiles(page).filter({ has: page.getByTestId('gallery_photo_180') })
  await panoramas.first().getByRole('button').first().tap()

  // A panorama opens at the zone whose motion sensor triggered the camera, here the second one.
  const shown = page.locator('[aria-hidden=false]')
  // Looks only inside the item that isn't hidden, as neighboring items may have strips too.
  const strip = (part: number) => shown.getByTestId(`mediaDetails_panorama_strip|${part}`)
  await expect(strip(2)).toBeVisible()
  const middle = await strip(2).boundingBox()
  const y = (middle?.y ?? 0) + 50
  await page.touchscreen.tap(290, y)
  await expect(strip(3)).toBeVisible()
  // Ends at x = 290 − 250 = 40, near the left edge, which brings up the first part.
  await drag(page, [290, y], [-250, 0])
  await expect(strip(1)).toBeVisible()
  const position = await title(page).innerText()

  // Request a new photo of the direction that this part of the panorama shows.
  await page.getByTestId('mediaDetails_on_demand').tap()
  await page.getByRole('menuitem', { name: 'Photo of zone 1' }).tap()
  await expect(page.getByTestId('deviceList_onDemand_state')).toHaveText('Waiting for the camera')

  await cloud.expire('link')
  // The drag below starts at x = 600 and needs this wider viewport.
  await page.setViewportSize({ width: 844, height: 390 })
  await page.getByTestId('mediaDetails_panorama_open').tap()
  const fullScreen = page.getByTestId(/^panoramic_page/)
  await expect(fullScreen).toBeFocused()
  const parts = fullScreen.getByRole('img')
  await expect(parts).toHaveCount(3)
  // A function, because the poll below has to measure the position anew each time.
  const leftmost = () => parts.first().boundingBox()
  const before = (await leftmost())?.x ?? 0
  await drag(page, [600, 200], [-300, 0])
  // Asks for more than 200 of the 300 dragged pixels, which leaves some tolerance. Starting at 0,
  // the picture must end up left of −200.
  await expect.poll(async () => (await leftmost())?.x).toBeLessThan(before - 200)
  await fullScreen.getByRole('button', { name: 'Close' }).tap()
  await expect(title(page)).toHaveText(position, { ignoreCase: true })
})
