import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { addShell, tell } from './shell'

const mark = (page: Page, name: string) => page.getByRole('dialog', { name })

/** Whole on the screen, and not on its control. */
async function expectBeside(box: Locator, control: Locator): Promise<void> {
  await expect(async () => {
    const [shown, at] = [await box.boundingBox(), await control.boundingBox()]
    const { width, height } = box.page().viewportSize() ?? { width: 0, height: 0 }
    if (!shown || !at) throw new Error('One of them isn’t there')
    expect(shown.x).toBeGreaterThanOrEqual(0)
    expect(shown.x + shown.width).toBeLessThanOrEqual(width)
    expect(shown.y).toBeGreaterThanOrEqual(0)
    expect(shown.y + shown.height).toBeLessThanOrEqual(height)
    const isAbove = shown.y + shown.height <= at.y
    const isBelow = shown.y >= at.y + at.height
    expect(isAbove || isBelow).toBe(true)
  }).toPass()
}

test('who has no device is shown where to start, once', async ({ page }) => {
  await cloud.setFlag('onboarding_coach_marks', true)
  // As this phone would remember it of a user without devices.
  await page.addInitScript(() => {
    localStorage.setItem('onboarding_coachmarks_is_initial_run', 'false')
    localStorage.setItem('onboarding_coachmarks_allowed', 'true')
  })
  await signIn(page, accounts.cabin)
  const add = page.getByTestId('deviceList_add_device')
  await expectBeside(mark(page, 'Start here'), add)
  await add.tap()
  await expect(page.getByRole('heading', { name: 'Add a device' })).toBeVisible()
  await page.goBack()
  await page.reload()
  await expect(add).toBeVisible()
  await page.waitForTimeout(2500)
  await expect(mark(page, 'Start here')).toHaveCount(0)
})

test('the open gallery tells once how to get to new photos, also in large letters on a small phone', async ({
  page,
}) => {
  await addShell(page)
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
  await cloud.takePhotos(accounts.cabin, 1)
  await tell(page, 'breadCrumb', '')
  const hint = mark(page, 'New photos are here')
  await expectBeside(hint, tab)
  await tab.tap()
  await expect(hint).toHaveCount(0)
  await expect.poll(() => page.getByTestId('gallery_scroller').evaluate(({ scrollTop }) => scrollTop)).toBe(0)
})
