/*
 * Drives what users do with selected photos: delete, restore, share, tag, and delete for good,
 * also when requests fail or another phone interferes. `cloud` breaks requests and takes new
 * photos, while `otherPhone` gives a function that calls the server's API for an account, past the
 * page. Photos are followed by GUID, since their positions shift as others come and go. In several
 * tests the server's data changes between the opening of a dialog and its answer, so that order
 * must stay. Tests that need the trash set the `deleted_media` flag before signing in.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { otherPhone } from './other_phone'

/**
 * A list that is out of sight can stay in the page. Without the filter, `first()` and `nth()`
 * could pick a tile the user doesn't see, which can't be clicked.
 */
const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/).filter({ visible: true })
const scroller = (page: Page) => page.getByTestId('gallery_scroller').filter({ visible: true })
/**
 * Has to be read before photos are deleted or added, because afterwards the same position may hold
 * another photo.
 */
const guidOf = (page: Page, at: number) => tiles(page).nth(at).getAttribute('data-guid')
const tileOf = (page: Page, guid: string | null) => page.locator(`[data-guid="${guid}"]`).filter({ visible: true })

async function openGallery(page: Page): Promise<void> {
  await signIn(page, accounts.cabin)
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
}

async function openTrash(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').click()
  await page.getByTestId('account_deleted_media').click()
}

async function scrollToEnd(page: Page): Promise<void> {
  // Jumps to the end until a jump causes no request within 300 ms. Requests of any kind count, so
  // an unrelated one merely costs another round.
  await expect(async () => {
    const before = (await cloud.requests()).length
    await scroller(page).evaluate(list => list.scrollTo(0, list.scrollHeight))
    await page.waitForTimeout(300)
    expect((await cloud.requests()).length).toBe(before)
  }).toPass()
}

/**
 * Another `answer` names a different button of the dialog: "Cancel" leaves the photos as they are.
 */
async function deleteSelected(page: Page, answer = 'Delete'): Promise<void> {
  await page.getByTestId('gallery_page_delete').click()
  await page.getByRole('dialog').getByRole('button', { name: answer }).click()
}

test.describe('when a deletion fails', () => {
  test.use({ expectedErrors: [/Continue deletion fails/] })

  test('reports photos that weren’t deleted, and deletes them on retry', async ({ page }) => {
    await openGallery(page)
    // Loads the whole list first, so that "select all" covers 600 photos the app knows.
    await scrollToEnd(page)
    await page.getByRole('button', { name: 'Select photos' }).click()
    await page.getByTestId('gallery_page_choose_all').click()
    await expect(page.getByRole('heading', { level: 1 })).toContainText('600')
    const match = 'DELETE /api/v1/file-manager/images'
    // Two deletions are only slowed down, and those after them are cut off. The heading below then
    // counts 400, so 600 − 400 = 200 photos are gone and the others are still selected for the
    // retry.
    await cloud.break({ match, delayMs: 400, times: 2 })
    await cloud.break({ match, line: 'cut' })
    await deleteSelected(page)
    await expect(page.getByText('weren’t deleted')).toBeVisible()
    await expect(page.locator('h1', { hasText: 'of 400' })).toBeVisible()
    await cloud.mend()
    await page.getByRole('button', { name: 'Try again' }).click()
    // The retry has to delete all that were left, not just the request that failed last.
    await expect(page.getByText('No photos', { exact: true })).toBeVisible()
  })

  test('doesn’t claim that photos are still there if the server may have deleted them', async ({ page }) => {
    await openGallery(page)
    const guid = await guidOf(page, 0)
    await page.getByRole('button', { name: 'Select photos' }).click()
    await tileOf(page, guid).click()
    // The app gets no answer to this deletion, so it can't tell whether the photo still exists.
    // The message has to say "may".
    await cloud.break({ match: 'DELETE /api/v1/file-manager/images', line: 'lost' })
    await deleteSelected(page)
    // `\s` also matches a non-breaking space between the number and the word. The newest item can
    // be a photo or a video.
    await expect(page.getByText(/^1\s(photo|video) may already be deleted/)).toBeVisible()
    await cloud.mend()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(tileOf(page, guid)).toBeHidden()
  })

  // In a completely loaded list, all photos that the user has seen are deleted. In a longer one, none are.
  for (const left of [3, 600])
    test(`asks again if photos have come back since the user was asked: ${left} left`, async ({ page, localCloud }) => {
      const phone = await otherPhone(localCloud.url, accounts.cabin)
      const { images } = await phone('POST', '/api/v6/file-manager/images-list', { takeCount: 3 })
      // Puts three photos in the trash before the gallery opens, so the app doesn't know them when
      // everything is selected.
      await phone(
        'DELETE',
        '/api/v1/file-manager/images',
        images.map(({ imageGuid }: { imageGuid: string }) => imageGuid),
      )
      await openGallery(page)
      // With the whole list loaded, the app can delete the 597 photos it has shown, which leaves
      // the 3 restored ones. Without this step nothing is deleted, and all 600 are left.
      if (left === 3) await scrollToEnd(page)
      await page.getByRole('button', { name: 'Select photos' }).click()
      await page.getByTestId('gallery_page_choose_all').click()
      await page.getByTestId('gallery_page_delete').click()
      const answer = page.getByRole('dialog').getByRole('button', { name: 'Delete' })
      // The dialog has to be open before the photos are restored; otherwise the app could already
      // count them when it asks.
      await answer.waitFor()
      // Restoring takes the camera's id along with the GUID, whereas deleting takes GUIDs alone.
      const ids = images.map(({ imageGuid, deviceId }: Record<string, unknown>) => ({ imageGuid, deviceId }))
      await phone('POST', '/api/v1/file-manager/trash/restore', ids)
      await answer.click()
      await expect(page.getByText(/weren’t deleted\.$/)).toBeVisible()
      await expect(page.locator('h1', { hasText: new RegExp(`of ${left}$`) })).toBeVisible()
      // The number has changed since the first answer, so that answer mustn't be reused: the
      // dialog has to appear again.
      await page.getByTestId('gallery_page_delete').click()
      await expect(page.getByRole('dialog', { name: /^Delete / })).toBeVisible()
    })
})

test('keeps deselected and newly arrived photos when all others are deleted', async ({ page }) => {
  await openGallery(page)
  const deselected = [await guidOf(page, 1), await guidOf(page, 3)]
  await page.getByRole('button', { name: 'Select photos' }).click()
  await page.getByTestId('gallery_page_choose_all').click()
  // After "select all", a click on a tile deselects it: 600 − 2 = 598.
  for (const guid of deselected) await tileOf(page, guid).click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('598')
  // These photos arrive after "select all" and aren't part of the answer. With the two deselected
  // ones, 2 + 4 = 6 stay.
  const arrived = await cloud.takePhotos(accounts.cabin, 4)
  await deleteSelected(page)
  // The text depends on whether one of the items is a video, which differs with the time of day.
  await expect(page.getByText(/^6 photos( and videos)?$/)).toBeVisible()
  for (const guid of [...deselected, ...arrived]) await expect(tileOf(page, guid)).toBeVisible()
})

test('shares photos and videos as complete files with unique names', async ({ page }) => {
  await openGallery(page)
  // Replaces the system's share dialog, which a test can't operate, with a function that records
  // names and sizes. It has to be in place before the share button is clicked, and a reload would
  // remove it.
  await page.evaluate(() => {
    const shared: [string, number][] = []
    const share = async ({ files = [] }: ShareData) =>
      void shared.push(...files.map(file => [file.name, file.size] as const as [string, number]))
    Object.assign(globalThis, { shared })
    Object.assign(navigator, { canShare: () => true, share })
  })
  await page.getByRole('button', { name: 'Select photos' }).click()
  for (let at = 0; at < 10; at++) await tiles(page).nth(at).click()
  await page.getByTestId('gallery_page_share').click()
  const shared = () => page.evaluate(() => (globalThis as unknown as { shared: [string, number][] }).shared)
  // The files have to be fetched before they're shared, so the list fills some time after the
  // click.
  await expect.poll(async () => (await shared()).length).toBe(10)
  const files = await shared()
  expect(new Set(files.map(([name]) => name)).size).toBe(10)
  for (const [name, size] of files) {
    // Accepts `QC_12.jpg` as well as `QC_12(1).jpg`, the form that keeps equal names apart.
    expect(name).toMatch(/^QC_\d+(\(\d\))?\.(jpg|gif|webm)$/)
    expect(size).toBeGreaterThan(20_000)
  }
})

test('restores a deleted photo', async ({ page }) => {
  await cloud.setFlag('deleted_media', true)
  await openGallery(page)
  const guid = await guidOf(page, 0)
  await page.getByTestId('gallery_page_menu').click()
  await page.getByRole('menuitem', { name: 'Select photos' }).click()
  await tileOf(page, guid).click()
  // Cancelling must keep the selection, because the next call deletes without selecting the photo
  // again.
  await deleteSelected(page, 'Cancel')
  await deleteSelected(page)
  await expect(tileOf(page, guid)).toBeHidden()
  await page.getByTestId('gallery_page_menu').click()
  await page.getByRole('menuitem', { name: 'Deleted photos' }).click()
  await tileOf(page, guid).click()
  await page.getByRole('button', { name: 'Restore' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText(/^1\s(photo|video) restored/)).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(tileOf(page, guid)).toBeVisible()
  await openTrash(page)
  await expect(tiles(page).first()).toBeVisible()
})

test('asks again if more photos are in the trash when it’s emptied', async ({ page, localCloud }) => {
  await cloud.setFlag('deleted_media', true)
  const phone = await otherPhone(localCloud.url, accounts.cabin)
  const { images } = await phone('POST', '/api/v6/file-manager/images-list', { takeCount: 103 })
  const guids = images.map(({ imageGuid }: { imageGuid: string }) => imageGuid)
  // Empties the trash first, so that the numbers below depend only on what this test puts there.
  await phone('DELETE', '/api/v1/file-manager/trash/all', { exceptGuids: null })
  // Puts 100 of the 103 photos in the trash. The first three follow while the dialog is open.
  await phone('DELETE', '/api/v1/file-manager/images', guids.slice(3))
  await signIn(page, accounts.cabin)
  await openTrash(page)
  // In the trash, a click on a tile starts the selection; no "Select photos" button is needed.
  await tiles(page).first().click()
  await page.getByTestId('gallery_page_choose_all').click()
  const remove = page.getByRole('button', { name: 'Delete for good' })
  await remove.click()
  const answer = page.getByRole('dialog').getByRole('button', { name: 'Delete for good' })
  await answer.waitFor()
  await phone('DELETE', '/api/v1/file-manager/images', guids.slice(0, 3))
  await answer.click()
  // The user agreed to 100 photos, but there are 103 now, so none may be deleted. The next click
  // has to ask again with the new number.
  await expect(page.getByText('103 photos and videos weren’t deleted.')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await remove.click()
  await expect(page.getByText('Delete 103 photos and videos for good?')).toBeVisible()
})

test('leaves photos of a view-only camera in the trash after “select all”', async ({ page, localCloud }) => {
  await cloud.setFlag('deleted_media', true)
  const owner = await otherPhone(localCloud.url, { email: 'dale@example.com' })
  const { images } = await owner('POST', '/api/v6/file-manager/images-list', { takeCount: 200 })
  const viewOnly = 'Mercer Hay Meadow'
  // The photo has to be among the 200 that were fetched, as the steps below use its GUID.
  const photo = images.find(({ device }: { device: { name: string } }) => device.name === viewOnly)
  // The owner deletes the photo, and the other account then sees it in its trash but can't remove
  // it.
  await owner('DELETE', '/api/v1/file-manager/images', [photo.imageGuid])

  await signIn(page, accounts.ranch)
  await openTrash(page)
  await tiles(page).first().click()
  await page.getByTestId('gallery_page_choose_all').click()
  const remove = page.getByRole('button', { name: 'Delete for good' })
  // The first click only deselects the photos of the view-only camera and says so. The dialog
  // comes with the second click, for the rest.
  await remove.click()
  await expect(page.getByText(/^Photos from .* aren’t selected anymore/)).toBeVisible()
  await remove.click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete for good' }).click()
  await expect(page.getByText(/deleted for good\.$/)).toBeVisible()
  await expect(tileOf(page, photo.imageGuid)).toBeVisible()
  // Restoring is refused in the same way, even if the photo is selected on its own.
  await tileOf(page, photo.imageGuid).click()
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText(`Photos from ${viewOnly} aren’t selected anymore`)).toBeVisible()
})

test('adds a new tag to several photos at once, except one that another phone has deleted', async ({
  page,
  localCloud,
}) => {
  await openGallery(page)
  await page.getByRole('button', { name: 'Select photos' }).click()
  for (const at of [0, 1, 2]) await tiles(page).nth(at).click()
  const deleted = await guidOf(page, 1)
  const phone = await otherPhone(localCloud.url, accounts.cabin)
  await phone('DELETE', '/api/v1/file-manager/images', [deleted])
  // The first request moves the photo to the trash and this one removes it from there, so the tag
  // can't reach it anymore. The two beside it still have to get theirs.
  await phone('DELETE', '/api/v1/file-manager/trash', [deleted])
  await page.getByTestId('gallery_page_tags').click()
  await page.getByLabel('Add a tag').fill('Old Crooked Horn')
  await page.getByTestId('add_tag_right_tick').click()
  await expect(page.getByText(/have new tags/)).toBeVisible()
  await expect(tileOf(page, deleted)).toHaveCount(0)

  await page.getByRole('button', { name: 'Select photos' }).click()
  // This is one of the two photos that were tagged, so its tags have to include the new one.
  await tiles(page).first().click()
  await page.getByTestId('gallery_page_tags').click()
  await expect(page.getByText('Old Crooked Horn')).toBeVisible()
})

for (const how of ['with “select all”', 'one by one']) {
  test(`shows what else is in the trash if another phone has restored all photos that were selected ${how}`, async ({
    page,
    localCloud,
  }) => {
    await cloud.setFlag('deleted_media', true)
    const phone = await otherPhone(localCloud.url, accounts.cabin)
    const { images } = await phone('POST', '/api/v6/file-manager/images-list', { takeCount: 3 })
    const [first, second, later] = images.map(({ imageGuid }: { imageGuid: string }) => imageGuid)
    const remove = (...guids: string[]) => phone('DELETE', '/api/v1/file-manager/images', guids)
    await phone('DELETE', '/api/v1/file-manager/trash/all', { exceptGuids: null })
    // Only these two are in the trash when the page opens it. `later` stays out for now, so the
    // page can't know it.
    await remove(first, second)
    await signIn(page, accounts.cabin)
    await openTrash(page)
    await tileOf(page, first).click()
    const isAll = how === 'with “select all”'
    if (isAll) await page.getByTestId('gallery_page_choose_all').click()
    else await tileOf(page, second).click()
    const ids = images.slice(0, 2).map(({ imageGuid, deviceId }: Record<string, unknown>) => ({ imageGuid, deviceId }))
    // Takes both selected photos out of the trash behind the page's back; `later` then goes in, so
    // the trash isn't empty when the list is loaded again.
    await phone('POST', '/api/v1/file-manager/trash/restore', ids)
    await remove(later)
    await page.getByRole('button', { name: 'Restore' }).click()
    // Only the selection made one by one leads to a dialog here. After "select all", the app finds
    // out without an answer from the user.
    if (!isAll) await page.getByRole('dialog').getByRole('button', { name: 'Restore' }).click()
    await expect(tileOf(page, later)).toBeVisible({ timeout: 8000 })
    // Nothing that was selected is left, so the selection has to end, and its buttons with it.
    await expect(page.getByRole('button', { name: 'Restore' })).toBeHidden()
  })
}
