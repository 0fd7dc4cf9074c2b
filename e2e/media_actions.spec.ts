import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { atRest, drag } from './fingers'

const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/)
const title = (page: Page) => page.getByRole('heading', { level: 1 }).last()
/** Of the item on the screen; its neighbours have theirs beside it. */
const tool = (page: Page, name: string) => page.getByRole('toolbar').getByRole('button', { name })

async function openFirstPhoto(page: Page): Promise<void> {
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
  const photos = tiles(page).filter({ hasNot: page.getByTestId('gallery_video_playicon') })
  await photos.first().getByRole('button').first().tap()
  await expect(title(page)).toHaveText(/ of 600$/)
}

/** Swipes on until the item on the screen offers that. */
async function findOffer(page: Page, offer: Locator): Promise<void> {
  for (let swipes = 0; swipes < 60 && !(await offer.isVisible()); swipes++) {
    await page.keyboard.press('ArrowRight')
    // What the camera can still do is known with the item's details.
    await page.waitForTimeout(700)
  }
  await expect(offer).toBeVisible()
}

test.use({ expectedErrors: [/Failed to delete items|image_not_loading_issue/] })

test('a photo is made a favorite, asked for in its best version, and deleted', async ({ page }) => {
  await openFirstPhoto(page)
  const request = page.getByTestId('mediaDetails_hq|notRequested').filter({ hasText: 'photo' })
  await findOffer(page, request)
  const wasFavorite = (await tool(page, 'Favorite').getAttribute('aria-pressed')) === 'true'
  await tool(page, 'Favorite').tap()
  await expect(tool(page, 'Favorite')).toHaveAttribute('aria-pressed', String(!wasFavorite))

  await cloud.break({ match: 'hq/request', status: 400, code: 'HqPhotoSubscriptionLimit', times: 1 })
  await request.tap()
  await expect(page.getByRole('dialog')).toContainText('has used all photos of its plan')
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await request.tap()
  await page.getByTestId('mediaDetails_hq|pending').getByRole('button', { name: 'Cancel' }).tap()
  await request.tap()
  await expect(page.getByTestId('mediaDetails_hq|completed')).toBeVisible({ timeout: 40_000 })

  const before = await title(page).innerText()
  await cloud.break({ match: 'DELETE /api/v1/file-manager/images', status: 400, times: 1 })
  await tool(page, 'Delete').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(page.getByRole('status').filter({ hasText: /Try again/ })).toBeVisible()
  await expect(title(page)).toHaveText(before, { ignoreCase: true })
  await tool(page, 'Delete').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(title(page)).toHaveText(/ of 599$/)
})

test('a buck’s antlers are measured', async ({ page }) => {
  await openFirstPhoto(page)
  const offer = page.getByTestId('mediaDetails_buck_score|getScore')
  await findOffer(page, offer)
  await offer.tap()
  await page.getByRole('button', { name: 'OK' }).tap()
  const sheet = page.getByTestId('mediaDetails_buck_score_sheet')
  const roughly = page.getByRole('dialog').filter({ hasText: 'A rough estimate' })
  await expect(sheet.or(roughly)).toBeVisible({ timeout: 30_000 })
  if (await roughly.isVisible()) await page.getByRole('button', { name: 'OK' }).tap()
  await expect(sheet).toContainText(/Gross score/i)
})

test('a panorama is turned by finger, asked for anew, and looked at over the whole screen', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
  const panoramas = tiles(page).filter({ has: page.getByTestId('gallery_photo_180') })
  await expect(async () => {
    await drag(page, [195, 700], [0, -500])
    // It may glide past the first one.
    await atRest(page.getByTestId('gallery_scroller'))
    expect(await panoramas.count()).toBeGreaterThan(0)
  }).toPass()
  await panoramas.first().getByRole('button').first().tap()

  // It begins with the zone that set it off, in the middle.
  const shown = page.locator('[aria-hidden=false]')
  const strip = (part: number) => shown.getByTestId(`mediaDetails_panorama_strip|${part}`)
  await expect(strip(2)).toBeVisible()
  const middle = await strip(2).boundingBox()
  const y = (middle?.y ?? 0) + 50
  await page.touchscreen.tap(290, y)
  await expect(strip(3)).toBeVisible()
  await drag(page, [290, y], [-250, 0])
  await expect(strip(1)).toBeVisible()
  const place = await title(page).innerText()

  // Where the user looks, the camera is asked to look again.
  await page.getByTestId('mediaDetails_on_demand').tap()
  await page.getByRole('menuitem', { name: 'Photo of zone 1' }).tap()
  await expect(page.getByTestId('deviceList_onDemand_state')).toHaveText('Waiting for the camera')

  await cloud.expire('link')
  await page.setViewportSize({ width: 844, height: 390 })
  await page.getByTestId('mediaDetails_panorama_open').tap()
  const whole = page.getByTestId(/^panoramic_page/)
  await expect(whole).toBeFocused()
  const parts = whole.getByRole('img')
  await expect(parts).toHaveCount(3)
  const leftmost = () => parts.first().boundingBox()
  const before = (await leftmost())?.x ?? 0
  await drag(page, [600, 200], [-300, 0])
  await expect.poll(async () => (await leftmost())?.x).toBeLessThan(before - 200)
  await whole.getByRole('button', { name: 'Close' }).tap()
  await expect(title(page)).toHaveText(place, { ignoreCase: true })
})
