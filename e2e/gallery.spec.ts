/*
 * Drives the photo gallery end to end: long scrolling, the arrival of new photos, the photos of
 * one camera, and failing requests. The tests act on two sides: on the page, by clicks and drags,
 * and on `cloud`, which takes photos, sends notifications and breaks or mends requests. A photo is
 * recognised in the page by its GUID, which `takePhotos` returns. Faults have to be in place
 * before the step that sends the request, and `cloud.mend()` has to come before the retry that
 * should succeed.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { readStores } from './browser_storage'
import { drag } from './touch'

/**
 * The escaped `|` ends the fixed part of the test id, so longer ids that merely start the same way
 * don't match.
 */
const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/)
const dates = (page: Page) => page.getByTestId(/^gallery_page_date_header/)
const scroller = (page: Page) => page.getByTestId('gallery_scroller')
/**
 * Reads the position once, without waiting. Callers poll it wherever the list may still be moving.
 */
const scrollTopOf = (page: Page) => scroller(page).evaluate(list => list.scrollTop)
/** The first fully visible tile below the app bar and the date. */
const firstVisible = (page: Page) =>
  tiles(page).evaluateAll(all => {
    // Takes the first tile in DOM order whose top is below 96 px. With tops at 90 and 210, the
    // second is chosen. If that tile reaches down to 780 px or further, or if there is no such
    // tile, the result is null; no later tile is tried.
    const tile = all.find(each => each.getBoundingClientRect().top > 96)
    return tile && tile.getBoundingClientRect().bottom < 780 ? tile.getAttribute('data-testid') : null
  })

async function openGallery(page: Page, account: { readonly email: string }): Promise<void> {
  await signIn(page, account)
  await page.getByTestId('gallery_tab').click()
  // `evaluateAll` and `allInnerTexts` don't wait for elements, so a tile has to exist before the
  // tests read the list.
  await tiles(page).first().waitFor()
}

test('scrolls back for weeks with few DOM elements, and keeps the scroll position', async ({ page }) => {
  await openGallery(page, accounts.ranch)
  await expect(page.getByText('20,000 photos and videos')).toBeVisible()
  // Five swipes of 600 px make up to 3000 px, so the limit of 2000 tolerates some loss. The
  // position is polled because the list can still move after the last swipe.
  for (let count = 0; count < 5; count++) await drag(page, [195, 700], [0, -600])
  await expect.poll(() => scrollTopOf(page)).toBeGreaterThan(2000)

  // A set, because the same date header can be on the page after several scroll steps and must
  // count once.
  const visibleDates = new Set<string>()
  const scrollFar = async () => {
    await scroller(page).evaluate(list => list.scrollBy(0, 12_000))
    // After a jump of 12,000 px the tiles there may not be rendered yet. Without this wait, the
    // dates would be read from a list that is still changing.
    await expect.poll(() => firstVisible(page)).not.toBeNull()
    for (const date of await dates(page).allInnerTexts()) visibleDates.add(date)
  }
  while (visibleDates.size < 25) await scrollFar()
  // Counts all elements of the page, not just tiles. After 25 dates, the limit holds only if tiles
  // that were scrolled past are removed again.
  expect(await page.locator('*').count()).toBeLessThan(800)

  const top = await scrollTopOf(page)
  await page.getByTestId('profile_tab').click()
  await expect(scroller(page)).toBeHidden()
  await page.getByTestId('gallery_tab').click()
  await expect.poll(() => scrollTopOf(page)).toBe(top)

  const first = (await firstVisible(page)) ?? ''
  // Larger tiles move the photos to other offsets, so the test looks for the same photo instead of
  // the same scroll position.
  await page.getByRole('button', { name: 'Large photos' }).click()
  await expect(page.getByTestId(first)).toBeInViewport()

  // The gallery is already open this time, so the click scrolls to the top. The same click after
  // visiting the profile restored the old position.
  await page.getByTestId('gallery_tab').click()
  await expect.poll(() => scrollTopOf(page)).toBe(0)
})

test.describe('with a clock that jumps ahead', () => {
  // When the clock jumps, images that are still loading time out, and the app logs an error for each.
  test.use({ expectedErrors: [/image_not_loading_issue/], permissions: ['notifications'] })

  test('announces new photos to a user who has scrolled down, and scrolls to them', async ({ page }) => {
    await cloud.setFlag('gallery_caching_with_new_media_bubble', true)
    // The fake clock has to be installed before the app starts its timers, otherwise `fastForward`
    // wouldn't reach them.
    await page.clock.install()
    await openGallery(page, accounts.ranch)
    // One step of 4000 px isn't enough for 6000, so this takes at least two attempts, and more
    // while the list is too short to scroll that far.
    await expect(async () => {
      await scroller(page).evaluate(list => list.scrollBy(0, 4000))
      expect(await scrollTopOf(page)).toBeGreaterThan(6000)
    }).toPass()
    const bubble = page.getByRole('button', { name: 'New photos', exact: true })
    const countRequests = async () =>
      (await cloud.requests()).filter(request => request.includes('images/count')).length
    // Taken before the photos are, so that any higher number later shows that the app has asked
    // for the count again.
    const before = await countRequests()
    await cloud.takePhotos(accounts.ranch, 2)
    // The gallery then loads these photos, but the user doesn't see them further down.
    await cloud.notify(accounts.ranch, { title: 'New photo', body: 'Creek Crossing' })
    const hasNews = page.getByTestId('gallery_tab').getByRole('img', { name: 'new photos' })
    await expect(hasNews).toBeVisible()
    await page.clock.fastForward(21_000)
    await expect(hasNews).toBeHidden()
    // Has to come before the check of the bubble: until the app has asked for the count, a hidden
    // bubble would prove nothing.
    await expect.poll(countRequests).toBeGreaterThan(before)
    await expect(bubble).toBeHidden()
    // No notification is sent for this photo, so the app has to find it by itself once the clock
    // has moved on.
    const [guid] = await cloud.takePhotos(accounts.ranch, 1)
    await page.clock.fastForward(21_000)
    await expect(bubble).toBeVisible()
    await page.getByRole('button', { name: 'Select photos' }).click()
    await expect(bubble).toBeHidden()
    // Closing the selection has to bring the bubble back, because the next click waits for it.
    await page.getByTestId('gallery_page_close').click()
    await bubble.click()
    await expect(page.locator(`[data-guid="${guid}"]`)).toBeInViewport()
  })
})

test('loads new photos when the gallery is pulled down', async ({ page }) => {
  await openGallery(page, accounts.cabin)
  const [guid] = await cloud.takePhotos(accounts.cabin, 1)
  const newest = page.locator(`[data-guid="${guid}"]`)
  // A pull of 60 px is too short to load anything; the one of 300 px below has to be enough.
  await drag(page, [195, 300], [0, 60])
  await expect(newest).toBeHidden()
  await drag(page, [195, 300], [0, 300])
  await expect(newest).toBeInViewport()
})

test.describe('with notifications', () => {
  test.use({ permissions: ['notifications'] })

  test('loads an announced photo, but only after the user has selected others', async ({ page }) => {
    await openGallery(page, accounts.cabin)
    await page.getByRole('button', { name: 'Select photos' }).click()
    await tiles(page).first().click()
    const [guid] = await cloud.takePhotos(accounts.cabin, 1)
    const announced = page.locator(`[data-guid="${guid}"]`)
    await cloud.notify(accounts.cabin, { title: 'New photo', body: 'Cabin Trail' })
    // Shows that the notification has reached the app. Only then does the pause below say anything
    // about photos being held back.
    await expect(page.getByTestId('gallery_tab').getByRole('img', { name: 'new photos' })).toBeVisible()
    // Longer than the gallery usually waits before it loads new photos.
    await page.waitForTimeout(3000)
    await expect(announced).toHaveCount(0)
    await page.getByTestId('gallery_page_close').click()
    await expect(announced).toBeInViewport()
  })
})

test('opens a camera’s photos from its card', async ({ page }) => {
  await signIn(page, accounts.cabin)
  const card = page.getByTestId(/^deviceList_device_card/).first()
  const name = await card.getByRole('heading').innerText()
  await card.getByRole('button').first().click()
  // Checks the last heading, because the list of cameras stays in the page below the gallery and has a heading, too.
  await expect(page.getByRole('heading', { level: 1 }).last()).toContainText(name)
  await expect(tiles(page).first().getByRole('button')).toHaveAccessibleName(new RegExp(name))
  const labels = await tiles(page)
    .getByRole('button')
    .evaluateAll(buttons => buttons.map(button => button.getAttribute('aria-label')))
  // Keeps the labels that lack the camera's name, so a failure lists them. A button without a
  // label is kept, too, as `!undefined` is true.
  expect(labels.filter(label => !label?.includes(name))).toEqual([])
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(card).toBeVisible()
})

test.describe('when the server fails', () => {
  test.use({ expectedErrors: [/Gallery: |image_not_loading_issue/] })

  test('shows the photo if its thumbnail is missing', async ({ page }) => {
    await cloud.break({ match: '/thumbnail', status: 404 })
    await cloud.takePhotos(accounts.cabin, 1, 'buck')
    await openGallery(page, accounts.cabin)
    // Thumbnails still fail here, so the picture has to come from another request.
    await expect(tiles(page).first().getByRole('presentation')).toBeVisible()
  })

  test('asks a failing photo host only a few times, and again when the gallery is pulled down', async ({ page }) => {
    // Short links stay the same when the list is loaded again.
    await cloud.setFlag('cloudfront_shorten_media_url', true)
    const [guid = ''] = await cloud.takePhotos(accounts.cabin, 1, 'buck')
    await cloud.break({ match: '/thumbnail', status: 503 })
    await openGallery(page, accounts.cabin)
    // Counts requests for this photo's thumbnail only; those for other photos would distort the
    // limits below.
    const requests = async () =>
      (await cloud.requests()).filter(request => request.includes('/thumbnail') && request.includes(guid))
    const picture = tiles(page).first().getByRole('presentation')
    // Four requests have to come, and after six more seconds there may be five at most. A sixth
    // would mean that the app keeps asking.
    await expect.poll(async () => (await requests()).length).toBeGreaterThanOrEqual(4)
    await page.waitForTimeout(6000)
    // The camera's card may have requested it once before the gallery opened.
    expect((await requests()).length).toBeLessThanOrEqual(5)
    await cloud.mend()
    // The host works again by now, but the picture stays away until the pull makes the app ask
    // once more.
    await expect(picture).toBeHidden()
    await drag(page, [195, 300], [0, 300])
    await expect(picture).toBeVisible()
  })

  test('shows an error and a retry button instead of an empty gallery', async ({ page }) => {
    // Doesn't use `openGallery`, which would wait for a tile that can't appear while the list
    // fails.
    await signIn(page, accounts.cabin)
    await cloud.break({ match: '/images-list', status: 500 })
    await page.getByTestId('gallery_tab').click()
    await expect(page.getByText('The photos didn’t load')).toBeVisible()
    await cloud.mend()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(tiles(page).first()).toBeVisible()
  })

  test('immediately shows the photos of the last visit', async ({ page }) => {
    await openGallery(page, accounts.cabin)
    const first = await tiles(page).first().getAttribute('data-testid')
    // The GUID follows `id=` in the test id: `…id=abc` gives `abc`.
    const guid = first?.split('id=')[1] ?? ''
    // Waits until the first photos are stored, which happens just after they appear.
    await expect.poll(async () => JSON.stringify(await readStores(page)).includes(guid)).toBe(true)
    await cloud.break({ match: '/images-list', status: 500, line: 'wait' })
    await page.reload()
    await page.getByTestId('gallery_tab').click()
    // The list request is broken from before the reload until `mend` below, so this photo can only
    // come from the browser's storage.
    await expect(page.getByTestId(first ?? '')).toBeVisible()
    await cloud.mend()
    await expect(page.getByText('The other photos didn’t load.')).toBeVisible()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(page.getByText('The other photos didn’t load.')).toBeHidden()
    await expect(page.getByTestId(first ?? '')).toBeVisible()
  })

  test('keeps the loaded photos if older ones fail to load', async ({ page }) => {
    await openGallery(page, accounts.ranch)
    // Broken only after the first photos are there, so that just the requests for older ones fail.
    await cloud.break({ match: '/images-list', status: 500 })
    await expect(async () => {
      await scroller(page).evaluate(list => list.scrollTo(0, list.scrollHeight))
      // The short timeout ends an attempt quickly, so that the next one scrolls to the end again,
      // which may have moved as the list grew.
      await expect(page.getByText('Older photos didn’t load.')).toBeInViewport({ timeout: 500 })
    }).toPass()
    await expect(tiles(page).first()).toBeVisible()
    await cloud.mend()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(page.getByText('Older photos didn’t load.')).toBeHidden()
  })
})
