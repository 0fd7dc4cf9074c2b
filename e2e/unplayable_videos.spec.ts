import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'

const player = (page: Page) => page.getByTestId('mediaDetails_video_player')
const secondOf = (video: Locator) => video.evaluate((each: HTMLVideoElement) => each.currentTime)

async function openVideo(page: Page): Promise<void> {
  const tile = page
    .getByTestId(/^gallery_page_media_item\|/)
    .filter({ has: page.getByTestId('gallery_video_playicon') })
  await tile.first().getByRole('button').first().tap()
}

/**
 * Opens a video in the format of an old camera, which browsers can't play. The local cloud has only one such file, so
 * this replaces the links of all videos with links to that file.
 */
async function openUnplayableVideo(page: Page): Promise<void> {
  await cloud.setFlag('cloudfront_shorten_media_url', true)
  await cloud.takePhotos(accounts.cabin, 1, 'video')
  await page.route(/file-manager\/images/, async route => {
    const response = await route.fetch()
    const body = (await response.text())
      .replace(/\w+_video_01(\/image\/[^"]+)\.webm/g, 'trail_video_01$1.avi')
      .replaceAll('"webm"', '"avi"')
    await route.fulfill({ response, body })
  })
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  await openVideo(page)
}

test('converts a video that browsers can’t play, without asking', async ({ page }) => {
  await openUnplayableVideo(page)
  await expect.poll(() => secondOf(player(page))).toBeGreaterThan(0.5)
  expect(await player(page).evaluate((each: HTMLVideoElement) => [each.videoWidth, each.videoHeight])).toEqual([
    512, 288,
  ])
})

test.describe('on a phone that can’t encode videos', () => {
  test.use({ expectedErrors: [/Failed to convert video/] })

  test('offers the original file', async ({ page }) => {
    await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'VideoEncoder'))
    await openUnplayableVideo(page)
    await expect(page.getByText('This phone can’t play the video.')).toBeVisible()
    const saved = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Share video' }).tap()
    expect((await saved).suggestedFilename()).toMatch(/\.avi$/)
  })
})

test.describe('without a network', () => {
  test.use({ expectedErrors: [/The video could not be opened|Failed to|image_not_loading_issue|picture ledger/] })

  test('shows that a video can’t play, and plays it when the network is back', async ({ page, context }) => {
    await cloud.takePhotos(accounts.cabin, 1, 'video')
    await cloud.takePhotos(accounts.cabin, 1)
    await signIn(page, accounts.cabin)
    await page.getByTestId('gallery_tab').click()
    // Opens a photo first, so that the code of its page is loaded before the phone goes offline.
    await page.locator('[data-testid^="gallery_page_media_item|"] button').first().tap()
    await page.getByTestId('mediaDetails_more').waitFor()
    await page.goBack()
    await context.setOffline(true)
    await openVideo(page)
    await expect(page.getByText('This video doesn’t play')).toBeVisible()
    await context.setOffline(false)
    await expect.poll(() => secondOf(player(page))).toBeGreaterThan(0.5)
  })
})
