/*
 * Runs shared controls in a real browser, each test on one or more pages of the kit. Finger
 * movements are sent as touch events, either by the helper here for slow vertical drags or by the
 * shared one for swipes. Sheets move on after a drag, so the test waits for them to rest before it
 * touches them again.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, openKit, test } from './app'
import { drag, middleOf } from './touch'

// Tests of shared controls that need a real browser. They use the pages in `kit/`.

/** Drags vertically and pauses before lifting the finger, so that it doesn't count as a flick. */
async function dragVertically(page: Page, from: number, to: number): Promise<void> {
  // Playwright's own touchscreen can only tap, so the drag goes through the DevTools protocol,
  // which needs Chromium.
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', y: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: 200, y }] })
  await touch('touchStart', from)
  for (let step = 1; step <= 15; step++) {
    // Ten steps cover the distance, and the rest repeat the end. From 600 to 300, step 5 is at 450
    // and steps 10 to 15 are at 300, so the finger rests there for at least 120 ms.
    await touch('touchMove', from + (to - from) * Math.min(1, step / 10))
    await page.waitForTimeout(20)
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/**
 * Compares the top edge with that of the previous poll until two in a row are equal. The first
 * poll has nothing to compare with and counts as moving, as does an element without a box.
 */
async function waitUntilStill(element: Locator): Promise<void> {
  let last: number | undefined
  const hasMoved = async () => {
    const previous = last
    last = (await element.boundingBox())?.y
    return last === undefined || last !== previous
  }
  await expect.poll(hasMoved, { intervals: [150] }).toBe(false)
}

test('shows a new setting immediately, and restores the old one with the reason if it is refused', async ({ page }) => {
  await openKit(page, 'rows')
  const soundSwitch = page.getByRole('switch', { name: 'Record sound' })
  await soundSwitch.click()
  // The switch has to be off before the server has answered, which `aria-busy` shows, and still be
  // off afterwards.
  await expect(soundSwitch).not.toBeChecked()
  await expect(soundSwitch).toHaveAttribute('aria-busy')
  await expect(soundSwitch).not.toHaveAttribute('aria-busy')
  await expect(soundSwitch).not.toBeChecked()

  const photoSize = page.getByRole('button', { name: 'Photo size' })
  await photoSize.click()
  await page.getByRole('radio', { name: '4 MP' }).check()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(photoSize).toHaveAccessibleName('Photo size 4 MP')
  await expect(page.getByText('Your plan doesn’t include this size.')).toBeVisible()
  await expect(photoSize).toHaveAccessibleName('Photo size 8 MP')
})

test('expands a sheet to the whole screen, scrolls it and closes it by dragging', async ({ page }) => {
  await openKit(page, 'sheets')
  await page.getByRole('button', { name: 'One page' }).click()
  const sheet = page.getByRole('dialog', { name: 'Detections' })
  const title = sheet.getByRole('heading')
  await expect(title).toHaveText('Detections')
  await waitUntilStill(title)
  await dragVertically(page, 600, 300)
  await expect(title).toHaveText('All detections')
  await waitUntilStill(title)
  // The sheet already fills the screen, so dragging up now scrolls its content and moves the title
  // out of view.
  await dragVertically(page, 700, 300)
  await expect(title).not.toBeInViewport()
  await waitUntilStill(title)
  // One long drag down undoes both the scrolling and the expansion. It takes another one to close
  // the sheet.
  await dragVertically(page, 200, 800)
  await waitUntilStill(title)
  await expect(title).toHaveText('Detections')
  await dragVertically(page, 400, 820)
  await expect(sheet).toBeHidden()
})

test('never truncates a title to make room for a button', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await openKit(page, 'frames')
  const pages = page.getByRole('main')
  await expect(pages.nth(0).getByText('Add card')).toBeVisible()
  // On the second page, the button gives up its visible text but keeps it as its accessible name.
  await expect(pages.nth(1).getByText('Add card')).toBeHidden()
  await expect(pages.nth(1).getByRole('button', { name: 'Add card' })).toBeVisible()
  await expect(pages.nth(1).getByRole('heading', { name: 'Payment settings' })).toBeVisible()
})

test('cycles through related photos, unless the user prefers reduced motion', async ({ page }) => {
  await openKit(page, 'states')
  const third = page.getByText('3', { exact: true })
  await expect(third).toBeVisible()
  await expect(third).toBeHidden()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.reload()
  await expect(page.getByText('1', { exact: true })).toBeVisible()
  // The check below would pass at once if the third photo just wasn't due yet.
  await page.waitForTimeout(3500)
  await expect(third).toHaveCount(0)
})

test('triggers the action of a row when it is swiped far enough', async ({ page }) => {
  await openKit(page, 'dialogs')
  const [, y] = await middleOf(page.getByText('Your battery is low'))
  await drag(page, [100, y], [60, 0])
  await drag(page, [100, y], [200, 0])
  await expect(page.getByText('swiped: read')).toBeVisible()
  await drag(page, [300, y], [-200, 0])
  await expect(page.getByText('swiped: delete')).toBeVisible()
})

test('shows what is on or selected with a contrast theme', async ({ page }) => {
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' })
  for (const [family, control] of [
    ['rows', page.getByRole('switch', { name: 'Record sound' })],
    ['fields', page.getByRole('checkbox', { name: 'Keep me logged in' })],
    ['filters', page.getByRole('button', { name: 'Morning' })],
  ] as const) {
    await openKit(page, family)
    // A contrast theme replaces the colors of the page, so a state that is shown by a color alone
    // could vanish. The pointer and the focus are moved away before the second screenshot, so that
    // neither makes the difference.
    const before = await control.screenshot()
    await control.click()
    await expect(control).not.toHaveAttribute('aria-busy')
    await page.mouse.move(0, 0)
    await control.blur()
    expect((await control.screenshot()).equals(before), family).toBe(false)
  }
})
