/*
 * Drives the gallery's filters: choosing criteria, applying them, removing one by its chip, and
 * saving, reusing and editing a filter under a name. The path is the same throughout: sign in,
 * open the gallery, go to the filter page, choose, then tap `show_filtered` and look at the tiles
 * or the chips. Saved filters and chips are found by their name in the test id, so a name that is
 * typed in has to be the one looked up later.
 */
import type { Page } from '@playwright/test'
import { accounts, expect, signIn, signOut, test } from './app'
import { drag, tapTwice } from './fingers'

const tiles = (page: Page) => page.getByTestId(/^gallery_page_media_item/)
/**
 * Without `exact`, a name also matches as part of a longer one: "North" would find "North wind
 * bucks", too.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const chip = (page: Page, name: string) => page.getByTestId(`filter_chip|${name}`)

async function openGallery(page: Page): Promise<void> {
  // Leaves signing in to the caller, because it also runs after a reload, when the user is still
  // signed in.
  await page.getByTestId('gallery_tab').click()
  await tiles(page).first().waitFor()
}

test('six taps lead to the bucks of one camera, and a name brings them back', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openGallery(page)
  // The first of the six taps in the title; four criteria and `show` are the others.
  await page.getByTestId('gallery_page_filter').click()
  await button(page, 'Creek Crossing').click()
  await button(page, 'Whitetail Buck').click()
  await button(page, 'Morning').click()
  await button(page, 'North').click()
  const show = page.getByTestId('show_filtered')
  // Accepts 1 to 99, so it waits until the number reflects the criteria: neither 0 nor 20,000
  // matches.
  await expect(show).toHaveText(/^Show [1-9]\d? photos and videos$/)
  const count = (await show.innerText()).match(/\d+/)?.[0] ?? ''
  await show.click()
  await expect(tiles(page)).toHaveCount(Number(count))
  // As many tiles name the camera as there are tiles, so none comes from another camera.
  await expect(tiles(page).getByRole('button', { name: /Creek Crossing/ })).toHaveCount(Number(count))

  await page.getByTestId('bookmark_filter').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('North wind bucks')
  // `last()` picks the button that comes later in the page if several are called "Save".
  await button(page, 'Save').last().click()
  await expect(page.getByTestId('saved_filter|North wind bucks')).toHaveAttribute('aria-pressed', 'true')
  await show.click()
  await expect(chip(page, 'North wind bucks')).toBeVisible()

  const isThereAgain = async () => {
    await openGallery(page)
    // The full number shows that no filter is active anymore, so the smaller number at the end is
    // the work of the saved one.
    await expect(page.getByText('20,000 photos and videos')).toBeVisible()
    await page.getByTestId('gallery_page_filter').click()
    await page.getByRole('tab', { name: 'Saved' }).click()
    await page.getByTestId('saved_filter|North wind bucks').click()
    await expect(tiles(page)).toHaveCount(Number(count))
  }
  await page.reload()
  await isThereAgain()

  // Signing out must not lose the filter for this account. Further down, another account must not
  // see it.
  await signOut(page)
  await signIn(page, accounts.ranch)
  await isThereAgain()

  await signOut(page)
  await signIn(page, accounts.cabin)
  await openGallery(page)
  await page.getByTestId('gallery_page_filter').click()
  await page.getByRole('tab', { name: 'Saved' }).click()
  await expect(page.getByText('No saved filters yet')).toBeVisible()
})

test('the chips go up with the photos and come back with the first step back', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openGallery(page)
  await page.getByTestId('gallery_page_filter').click()
  await button(page, 'Whitetail Buck').click()
  await button(page, 'Morning').click()
  await page.getByTestId('show_filtered').click()
  // The chip shows the hours that "Morning" stands for, not the word on the button.
  const morning = chip(page, '05:00 am – 11:00 am')
  await expect(morning).toBeInViewport({ ratio: 1 })
  const first = await tiles(page).first().boundingBox()
  // If the chip has no box, the limit is NaN. No number is greater than that, so the check fails
  // instead of passing by accident.
  expect(first?.y).toBeGreaterThan((await morning.boundingBox())?.y ?? Number.NaN)

  await drag(page, [195, 700], [0, -300])
  await expect(morning).not.toBeInViewport()
  // Only 100 of the 300 px are taken back, so the list isn't at its top when the chips have to
  // return.
  await drag(page, [195, 400], [0, 100])
  await expect(morning).toBeInViewport({ ratio: 1 })
  await morning.click()
  await expect(morning).toBeHidden()
  await expect(chip(page, 'Whitetail Buck')).toBeVisible()
})

test('a second tap takes back nothing, and does nothing to what the first one has brought under the finger', async ({
  page,
}) => {
  await signIn(page, accounts.ranch)
  await openGallery(page)
  await page.getByTestId('gallery_page_filter').click()
  // If both taps counted, the second would deselect the camera again.
  await tapTwice(page, button(page, 'Creek Crossing'))
  await expect(button(page, 'Creek Crossing')).toHaveAttribute('aria-pressed', 'true')
  // The first tap opens a dialog, and the second may land on one of its checkboxes. One checked
  // box means that it changed nothing.
  await tapTwice(page, page.getByTestId('filter_camera'))
  const cameras = page.getByRole('dialog')
  await expect(cameras.getByRole('checkbox', { checked: true })).toHaveCount(1)
  await cameras.getByRole('button', { name: 'Cancel' }).click()
  await expect(cameras).toBeHidden()
  // Here the second tap may hit the gallery that has just opened. A tap on a chip would remove it,
  // and one on a tab would leave the gallery.
  await tapTwice(page, page.getByTestId('show_filtered'))
  await expect(chip(page, 'Creek Crossing')).toBeVisible()
  await expect(page.getByTestId('gallery_tab')).toHaveAttribute('aria-current', 'page')
})

test('a saved filter whose group is gone asks for a change, and works again after it', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openGallery(page)
  await page.getByTestId('gallery_page_filter').click()
  await button(page, 'Whitetail Buck').click()
  await page.getByTestId('filter_group').click()
  const groups = page.getByRole('dialog')
  await groups.getByText('Select all').click()
  await groups.getByText('Back Forty').click()
  await groups.getByRole('button', { name: 'Save' }).click()
  await page.getByTestId('save_filter').click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Bucks out back')
  await button(page, 'Save').last().click()
  await page.getByTestId('show_filtered').click()
  await expect(chip(page, 'Bucks out back')).toBeVisible()

  await page.getByTestId('profile_tab').click()
  await page.getByText('My groups').click()
  await button(page, 'Delete Back Forty').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  // Waits until the group is gone from the page, so that the deletion isn't interrupted by going
  // back.
  await expect(page.getByText('Back Forty')).toHaveCount(0)
  await page.goBack()

  await openGallery(page)
  await expect(page.getByText('20,000 photos and videos')).toBeVisible()
  await page.getByTestId('gallery_page_filter').click()
  await page.getByRole('tab', { name: 'Saved' }).click()
  const saved = page.getByTestId('saved_filter|Bucks out back')
  await expect(saved).toContainText('Needs editing')
  // A filter that needs editing opens a dialog instead of being applied.
  await saved.click()
  await page.getByRole('dialog').getByRole('button', { name: 'Edit' }).click()
  await expect(page.getByRole('heading', { name: 'Edit filter' })).toBeVisible()
  await page.getByRole('textbox', { name: 'Name' }).fill('Bucks elsewhere')
  await page.goBack()
  // "Cancel" keeps the editor open with the unsaved change, which is why the name can be filled in
  // again. It has to be the old one, as `saved` looks for it.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Bucks out back')
  await button(page, 'Save').last().click()
  await saved.click()
  await expect(chip(page, 'Bucks out back')).toBeVisible()
})
