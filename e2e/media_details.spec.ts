/*
 * Checks how the page of a photo or video responds to touch, history and expired credentials.
 * Tests go from openGallery to a tile, then measure the result through small readers for the
 * title's position, a picture's width or a video's playback time. These readers return a momentary
 * value, so wherever the page animates or loads, they are polled until the value fits.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { simulateSafari } from './safari'
import { drag, type Point, pinch, waitUntilScrollEnds } from './touch'

/**
 * About the center of a viewport of 390 × 844 pixels.
 */
const middle: Point = [195, 420]
const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/)
const photos = (page: Page) => tiles(page).filter({ hasNot: page.getByTestId('gallery_video_playicon') })
const title = (page: Page) => page.getByRole('heading', { level: 1 }).last()
/**
 * Parses the number at the start of the title: "57 of 20,000" gives 57. Dropping the first comma
 * lets "1,234 of 20,000" give 1234 instead of 1.
 */
const positionOf = async (page: Page) => Number.parseInt((await title(page).innerText()).replace(',', ''), 10)
const widthOf = async (picture: Locator) => Math.round((await picture.boundingBox())?.width ?? 0)

async function openGallery(page: Page, account: { readonly email: string }): Promise<void> {
  await signIn(page, account)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
}

test('opens a photo from far down the gallery, zooms it, and returns to the same scroll position', async ({ page }) => {
  await openGallery(page, accounts.ranch)
  for (let screen = 0; screen < 4; screen++) await drag(page, [195, 700], [0, -550])
  // Tiles still move after the last drag, and a position measured too early couldn't be compared
  // at the end.
  await waitUntilScrollEnds(page.getByTestId('gallery_scroller'))
  // Considers only photos that start more than 300 pixels below the top edge, which leaves out
  // those already scrolled past.
  const names = await photos(page).evaluateAll(all =>
    all.filter(tile => tile.getBoundingClientRect().top > 300).map(tile => tile.getAttribute('data-testid')),
  )
  // Keeps what follows "id=", which the test ID of the opened picture contains as well.
  const guid = names[0]?.split('id=')[1]
  const photo = page.getByTestId(`gallery_page_media_item|id=${guid}`)
  const before = await photo.boundingBox()
  // Two fingers must not enlarge the page here: on the photo's own page, they couldn't shrink it again.
  await pinch(page, middle, 80, 200)
  expect(await page.evaluate(() => visualViewport?.scale)).toBe(1)
  await photo.getByRole('button').first().tap()
  await expect(title(page)).toHaveText(/^\d+ of 20,000$/)
  const openedPosition = await positionOf(page)
  await expect(page.getByTestId('mediaDetails_more')).toHaveText(/^More details: \w.+ \d\d\/\d\d\/\d{4}\s\d\d:\d\d/)

  await drag(page, middle, [-170, 5])
  await expect.poll(() => positionOf(page)).toBe(openedPosition + 1)
  await drag(page, middle, [170, 5])
  await expect.poll(() => positionOf(page)).toBe(openedPosition)

  const picture = page.getByTestId(`mediaDetails_media|${guid}`)
  await expect.poll(() => widthOf(picture)).toBe(390)
  await pinch(page, middle, 80, 200)
  // The fingers move from 80 to 200 pixels apart, a factor of 2.5, and 390 × 2.5 = 975.
  await expect.poll(() => widthOf(picture)).toBe(975)
  // The same swipe that changed the photo before must now only move the enlarged picture.
  await drag(page, middle, [-170, 5])
  expect(await positionOf(page)).toBe(openedPosition)
  // Two quick taps act as a double tap, which resets the zoom.
  await page.touchscreen.tap(...middle)
  await page.touchscreen.tap(...middle)
  await expect.poll(() => widthOf(picture)).toBe(390)

  const information = page.getByTestId('mediaDetails_information')
  await drag(page, [195, 700], [0, -300])
  await expect(information).toBeInViewport({ ratio: 0.8 })
  await page.setViewportSize({ width: 844, height: 390 })
  await expect(information).toBeHidden()
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByTestId('mediaDetails_more').tap()
  await expect(information).toBeInViewport({ ratio: 0.8 })

  // Going back first closes the information and stays on the photo. Only the second step returns
  // to the gallery, where the tile must have its old place and size.
  await page.goBack()
  await expect(information).not.toBeInViewport()
  expect(await positionOf(page)).toBe(openedPosition)
  await page.goBack()
  await expect.poll(() => photo.boundingBox()).toEqual(before)
})

const videoTiles = (page: Page) => tiles(page).filter({ has: page.getByTestId('gallery_video_playicon') })

async function openVideo(page: Page): Promise<Locator> {
  await videoTiles(page).first().getByRole('button').first().tap()
  return page.getByTestId('mediaDetails_video_player')
}

const secondOf = (video: Locator) => video.evaluate((each: HTMLVideoElement) => each.currentTime)

test('plays a video in Safari, which may require a tap and loads nothing before', async ({ page }) => {
  // Comes before signing in, so that the app runs under the simulated conditions from the start.
  await simulateSafari(page)
  await cloud.takePhotos(accounts.cabin, 1, 'video')
  await openGallery(page, accounts.cabin)
  const video = await openVideo(page)
  await page.getByRole('button', { name: 'Play', exact: true }).tap()
  // Playback time that advances proves that the video really runs, not just that a player
  // appeared.
  await expect.poll(() => secondOf(video)).toBeGreaterThan(0.5)
})

test.describe('with expired credentials', () => {
  test.use({ expectedErrors: [/image_not_loading_issue|The video could not be opened/] })

  for (const { name, hasShortLinks } of [
    { name: 'media token has', hasShortLinks: true },
    { name: 'signed links have', hasShortLinks: false },
  ]) {
    test(`plays a video although its ${name} expired`, async ({ page }) => {
      await cloud.setFlag('cloudfront_shorten_media_url', hasShortLinks)
      await cloud.takePhotos(accounts.cabin, 1, 'video')
      await openGallery(page, accounts.cabin)
      await videoTiles(page).first().scrollIntoViewIfNeeded()
      // Waits, because the app doesn't request another media token within a few seconds after the last one.
      if (hasShortLinks) await page.waitForTimeout(5000)
      // Expires both kinds after the gallery has loaded and before the video opens, so the player
      // starts with outdated credentials. Unlike in the Safari test, nothing taps Play here: the
      // video has to start by itself.
      await cloud.expire('media')
      await cloud.expire('link')
      const video = await openVideo(page)
      await expect.poll(() => secondOf(video)).toBeGreaterThan(0.5)
    })
  }
})
