import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'

const player = (page: Page) => page.getByTestId('mediaDetails_video_player')
const secondOf = (video: Locator) => video.evaluate((each: HTMLVideoElement) => each.currentTime)

async function openFilm(page: Page): Promise<void> {
  const tile = page
    .getByTestId(/^gallery_page_media_item\|/)
    .filter({ has: page.getByTestId('gallery_video_playicon') })
  await tile.first().getByRole('button').first().tap()
}

/** Opens a video that an old camera has filmed: the cloud has one, and here all of its videos are that one. */
async function openOldFilm(page: Page): Promise<void> {
  await cloud.setFlag('cloudfront_shorten_media_url', true)
  await page.route(/file-manager\/images/, async route => {
    const answer = await route.fetch()
    const body = (await answer.text())
      .replace(/\w+_video_01(\/image\/[^"]+)\.webm/g, 'trail_video_01$1.avi')
      .replaceAll('"webm"', '"avi"')
    await route.fulfill({ response: answer, body })
  })
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  await openFilm(page)
}

test('a film that no browser plays is made playable without a question', async ({ page }) => {
  await openOldFilm(page)
  await expect.poll(() => secondOf(player(page))).toBeGreaterThan(0.5)
  expect(await player(page).evaluate((each: HTMLVideoElement) => [each.videoWidth, each.videoHeight])).toEqual([
    512, 288,
  ])
})

test.describe('a phone that can’t write videos', () => {
  test.use({ expectedErrors: [/Failed to convert video/] })

  test('offers the file itself', async ({ page }) => {
    await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'VideoEncoder'))
    await openOldFilm(page)
    await expect(page.getByText('This phone can’t play the video.')).toBeVisible()
    const saved = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Share video' }).tap()
    expect((await saved).suggestedFilename()).toMatch(/\.avi$/)
  })
})

test.describe('without a signal', () => {
  test.use({ expectedErrors: [/The video could not be opened|Failed to|image_not_loading_issue|picture ledger/] })

  test('a video says so, and plays by itself when the signal is back', async ({ page, context }) => {
    await signIn(page, accounts.cabin)
    await page.getByTestId('gallery_tab').click()
    // The view's own code has come before.
    await page.locator('[data-testid^="gallery_page_media_item|"] button').first().tap()
    await page.getByTestId('mediaDetails_more').waitFor()
    await page.goBack()
    await context.setOffline(true)
    await openFilm(page)
    await expect(page.getByText('This video doesn’t play')).toBeVisible()
    await context.setOffline(false)
    await expect.poll(() => secondOf(player(page))).toBeGreaterThan(0.5)
  })
})
