import type { Locator, Page } from '@playwright/test'
import { expect, openKit, test } from './app'
import { drag, middleOf } from './fingers'

// What only a browser can tell of the shared controls, tried on the kit's own pages.

/** As a finger does it that knows where it wants to be: it rests there before it lets go, so nothing flies on. */
async function pull(page: Page, from: number, to: number): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', y: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: 200, y }] })
  await touch('touchStart', from)
  for (let step = 1; step <= 15; step++) {
    await touch('touchMove', from + (to - from) * Math.min(1, step / 10))
    await page.waitForTimeout(20)
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** What still moves isn't where a finger would look for it. */
async function standsStill(element: Locator): Promise<void> {
  let last: number | undefined
  const moved = async () => {
    const former = last
    last = (await element.boundingBox())?.y
    return last === undefined || last !== former
  }
  await expect.poll(moved, { intervals: [150] }).toBe(false)
}

test('a setting shows the new value at once, and the old one with the reason when it is refused', async ({ page }) => {
  await openKit(page, 'rows')
  const sound = page.getByRole('switch', { name: 'Record sound' })
  await sound.click()
  await expect(sound).not.toBeChecked()
  await expect(sound).toHaveAttribute('aria-busy')
  await expect(sound).not.toHaveAttribute('aria-busy')
  await expect(sound).not.toBeChecked()

  const photoSize = page.getByRole('button', { name: 'Photo size' })
  await photoSize.click()
  await page.getByRole('radio', { name: '4 MP' }).check()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(photoSize).toHaveAccessibleName('Photo size 4 MP')
  await expect(page.getByText('Your plan doesn’t include this size.')).toBeVisible()
  await expect(photoSize).toHaveAccessibleName('Photo size 8 MP')
})

test('a sheet is pulled to the whole screen, scrolled, and pulled down until it is gone', async ({ page }) => {
  await openKit(page, 'sheets')
  await page.getByRole('button', { name: 'One page' }).click()
  const sheet = page.getByRole('dialog', { name: 'Detections' })
  const title = sheet.getByRole('heading')
  await expect(title).toHaveText('Detections')
  await standsStill(title)
  await pull(page, 600, 300)
  await expect(title).toHaveText('All detections')
  await standsStill(title)
  await pull(page, 700, 300)
  await expect(title).not.toBeInViewport()
  await standsStill(title)
  await pull(page, 200, 800)
  await standsStill(title)
  await expect(title).toHaveText('Detections')
  await pull(page, 400, 820)
  await expect(sheet).toBeHidden()
})

test('a title is never cut by a button', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  await openKit(page, 'frames')
  const pages = page.getByRole('main')
  await expect(pages.nth(0).getByText('Add card')).toBeVisible()
  await expect(pages.nth(1).getByText('Add card')).toBeHidden()
  await expect(pages.nth(1).getByRole('button', { name: 'Add card' })).toBeVisible()
  await expect(pages.nth(1).getByRole('heading', { name: 'Payment settings' })).toBeVisible()
})

test('photos that belong together take turns, unless the user wants no motion', async ({ page }) => {
  await openKit(page, 'states')
  const third = page.getByText('3', { exact: true })
  await expect(third).toBeVisible()
  await expect(third).toBeHidden()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.reload()
  await expect(page.getByText('1', { exact: true })).toBeVisible()
  await page.waitForTimeout(3500)
  await expect(third).toHaveCount(0)
})

test('a row swiped far enough does what the side stands for', async ({ page }) => {
  await openKit(page, 'dialogs')
  const [, y] = await middleOf(page.getByText('Your battery is low'))
  await drag(page, [100, y], [60, 0])
  await drag(page, [100, y], [200, 0])
  await expect(page.getByText('swiped: read')).toBeVisible()
  await drag(page, [300, y], [-200, 0])
  await expect(page.getByText('swiped: delete')).toBeVisible()
})
