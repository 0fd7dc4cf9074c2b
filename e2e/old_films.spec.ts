import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'

/** Opens a video that an old camera has filmed: the cloud has one, and here all of its videos are that one. */
async function openOldFilm(page: Page): Promise<void> {
  await cloud.setFlag('cloudfront_shorten_media_url', true)
  await page.route(/images-list|image-list|filter/i, async route => {
    const answer = await route.fetch()
    const body = (await answer.text())
      .replace(/\w+_video_01(\/image\/[^"]+)\.webm/g, 'trail_video_01$1.avi')
      .replaceAll('"webm"', '"avi"')
    await route.fulfill({ response: answer, body })
  })
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  const film = page.getByTestId(/^gallery_page_media_item/).filter({ has: page.getByTestId('gallery_video_playicon') })
  await film.first().getByRole('button').first().tap()
}

test('a film that no browser plays is made playable without a question', async ({ page }) => {
  await openOldFilm(page)
  const video = page.getByTestId('mediaDetails_video_player')
  await expect.poll(() => video.evaluate((each: HTMLVideoElement) => each.currentTime)).toBeGreaterThan(0.5)
  expect(await video.evaluate((each: HTMLVideoElement) => [each.videoWidth, each.videoHeight])).toEqual([512, 288])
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
