/*
 * Checks two hints that the app shows beside a control, one for adding a device and one for
 * reaching new photos. Each test finds its hint by the dialog's name and measures it against the
 * control, retrying until the layout fits. It then taps the control and expects the hint to be
 * gone, in the first test even after a reload.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { sendFromNativeApp, simulateNativeApp } from './native_app'

const hintNamed = (page: Page, name: string) => page.getByRole('dialog', { name })

/** Expects the hint to be fully on the screen and not to cover its control. */
async function expectBeside(hint: Locator, control: Locator): Promise<void> {
  // A hint that isn't displayed yet makes the attempt throw, and the block runs again with fresh
  // positions.
  await expect(async () => {
    const [shown, at] = [await hint.boundingBox(), await control.boundingBox()]
    const { width, height } = hint.page().viewportSize() ?? { width: 0, height: 0 }
    if (!shown || !at) throw new Error('The hint or its control is missing')
    expect(shown.x).toBeGreaterThanOrEqual(0)
    expect(shown.x + shown.width).toBeLessThanOrEqual(width)
    expect(shown.y).toBeGreaterThanOrEqual(0)
    expect(shown.y + shown.height).toBeLessThanOrEqual(height)
    // Only the vertical position counts: beside a control at y 700 with a height of 50, the hint
    // must end by 700 or start at 750 or later.
    const isAbove = shown.y + shown.height <= at.y
    const isBelow = shown.y >= at.y + at.height
    expect(isAbove || isBelow).toBe(true)
  }).toPass()
}

test('shows a user without devices once where to add one', async ({ page }) => {
  await cloud.setFlag('onboarding_coach_marks', true)
  // The state that the app stores for a user without devices.
  await page.addInitScript(() => {
    // This runs again on the reload below, before the app's own code, so both values are then the
    // same as at first.
    localStorage.setItem('onboarding_coachmarks_is_initial_run', 'false')
    localStorage.setItem('onboarding_coachmarks_allowed', 'true')
  })
  await signIn(page, accounts.cabin)
  const add = page.getByTestId('deviceList_add_device')
  await expectBeside(hintNamed(page, 'Start here'), add)
  await add.tap()
  await expect(page.getByRole('heading', { name: 'Add a device' })).toBeVisible()
  await page.goBack()
  await page.reload()
  await expect(add).toBeVisible()
  // An expected count of zero passes at once, so without this pause a hint that appears late would
  // go unnoticed.
  await page.waitForTimeout(2500)
  await expect(hintNamed(page, 'Start here')).toHaveCount(0)
})

test('shows once how to get to new photos in the gallery, also with large text on a small phone', async ({ page }) => {
  await simulateNativeApp(page)
  await signIn(page, accounts.cabin)
  const tab = page.getByTestId('gallery_tab')
  await tab.tap()
  const photos = page.getByTestId(/^gallery_item/).or(page.locator('main img'))
  await expect(photos.first()).toBeVisible()
  await page.setViewportSize({ width: 320, height: 640 })
  await page.addStyleTag({ content: 'html { font-size: 190% }' })
  await photos.first().hover()
  await page.mouse.wheel(0, 4000)
  await page.waitForTimeout(500)
  // While photos are selected, a tap on the tab wouldn't load the new ones.
  await page.getByRole('button', { name: 'Select photos' }).tap()
  await cloud.takePhotos(accounts.cabin, 1)
  await sendFromNativeApp(page, 'breadCrumb', '')
  const hint = hintNamed(page, 'New photos are here')
  // Once the badge shows, the app knows of the new photo, so the check for a missing hint doesn't
  // come too early.
  await expect(tab.getByRole('img', { name: 'new photos' })).toBeVisible()
  await expect(hint).toHaveCount(0)
  await page.getByRole('button', { name: 'Stop selecting' }).tap()
  await expectBeside(hint, tab)
  await tab.tap()
  await expect(hint).toHaveCount(0)
  await expect.poll(() => page.getByTestId('gallery_scroller').evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})
