/*
 * Drives sample pages opened by `openKit` and checks what they show after touch and keyboard
 * input. Each test narrows the page to one figure or dialog and finds controls by role and
 * accessible name. Where a gesture needs coordinates, it derives them from the measured middle of
 * a control. Results are read from ARIA attributes, focus or visible text, so a check covers the
 * resulting value as well as the gesture.
 */
import type { Page } from '@playwright/test'
import { expect, openKit, test } from './app'
import { drag, middleOf, waitUntilScrollEnds } from './touch'

// Tests touch and keyboard input on controls such as date pickers. The tests use the sample pages in `kit/`, since
// some states of the controls are hard to reach in the app.

const sample = (page: Page, name: string) => page.getByRole('figure', { name })

test('changes a wheel picker by swipe, tap and keyboard, and stops exactly on an item', async ({ page }) => {
  await openKit(page, 'pickers')
  const time = sample(page, 'time of day, twelve hours')
  const minutes = time.getByRole('slider', { name: 'Minute' })
  const [x, y] = await middleOf(minutes)

  // 90 px isn't a multiple of the 48 px used below, so the remainder can only be 0 if the wheel
  // settles on an item by itself.
  await drag(page, [x, y], [0, -90])
  await expect(minutes).not.toHaveAttribute('aria-valuetext', '45')
  const wheel = minutes.locator('xpath=following-sibling::div')
  await waitUntilScrollEnds(wheel)
  expect(await wheel.evaluate(({ scrollTop }) => scrollTop % 48)).toBe(0)

  // “Home” moves to the first minute, so the item 48 px below the middle is 01. The wheel must
  // rest before the tap, or another item could be under that point.
  await minutes.press('Home')
  await waitUntilScrollEnds(wheel)
  await page.touchscreen.tap(x, y + 48)
  await expect(minutes).toHaveAttribute('aria-valuetext', '01')
  await time.getByRole('slider', { name: 'Morning or afternoon' }).press('End')
  await expect(time).toContainText('18:01:00')
})

test('limits a wheel picker by the value of another one', async ({ page }) => {
  await openKit(page, 'pickers')
  const duration = sample(page, 'seconds, from 5 s to 30 min')
  await duration.getByRole('slider', { name: 'Seconds' }).press('Home')
  // With 0 minutes, the seconds can't stay at 0: the total is raised to the lower limit of 5. At
  // the other end, 30 × 60 = 1800 leaves no room for these 5 seconds.
  await duration.getByRole('slider', { name: 'Minutes' }).press('Home')
  await expect(duration).toContainText(': 5')
  await duration.getByRole('slider', { name: 'Minutes' }).press('End')
  await expect(duration).toContainText(': 1800')
})

test('changes the month of a calendar by swipe and keyboard, and selects a week by its first day', async ({ page }) => {
  await openKit(page, 'pickers')
  await page.getByRole('button', { name: 'Week', exact: true }).tap()
  const dialog = page.getByRole('dialog')
  const month = dialog.getByRole('button', { name: /choose a year/ })

  await drag(page, await middleOf(dialog.getByRole('button', { name: 'Thursday, November 12, 2026' })), [-200, 0])
  await expect(month).toHaveText('December 2026')
  // One row up is one week back, from December 1 to November 24. The calendar must turn the page
  // and move the focus along.
  await dialog.getByRole('button', { name: 'Tuesday, December 1, 2026' }).press('ArrowUp')
  await expect(month).toHaveText('November 2026')
  await expect(dialog.getByRole('button', { name: 'Tuesday, November 24, 2026' })).toBeFocused()

  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('Nov 24 - Nov 30')
  await dialog.getByRole('button', { name: 'OK' }).tap()
  await expect(sample(page, 'dialogs')).toContainText('2026-11-24')
})

test('asks for the hour, then for the minute in the clock dialog', async ({ page }) => {
  await openKit(page, 'pickers')
  await page.getByRole('button', { name: 'Clock', exact: true }).tap()
  const dialog = page.getByRole('dialog')
  const [x, y] = await middleOf(dialog.getByRole('slider', { name: 'Hour' }))
  // A point to the right of the center is 3 o'clock, which gives 15 here. The dialog then switches
  // to the minutes, where a point below the center is 30.
  await page.touchscreen.tap(x + 100, y)
  await expect(dialog.getByRole('button', { name: 'Minute 32' })).toHaveAttribute('aria-pressed', 'true')
  await page.touchscreen.tap(x, y + 100)
  await dialog.getByRole('button', { name: 'OK' }).tap()
  await expect(sample(page, 'dialogs')).toContainText('15:30:00')
})

test('selects a panorama zone by tap and by keyboard', async ({ page }) => {
  await openKit(page, 'drawn')
  const zonePicker = sample(page, 'six zones, looking east')
  const zone = (name: string) => zonePicker.getByRole('button', { name })
  await zone('Zone 4').tap()
  await expect(zone('Zone 4')).toHaveAttribute('aria-pressed', 'true')
  await zone('Zone 6').press('Enter')
  await expect(zone('Zone 6')).toHaveAttribute('aria-pressed', 'true')
})

test('turns pages of past days by swipe and by buttons', async ({ page }) => {
  await openKit(page, 'drawn')
  const pages = sample(page, 'pages that lie back in time')
  const label = pages.getByRole('button', { name: /Today|ago/ })
  const [x, y] = await middleOf(label)
  // Starts beside and below the label, so that the drag begins on the page and not on the button.
  // Dragging to the right leads one day back.
  await drag(page, [x - 100, y + 80], [200, 0])
  await expect(label).toHaveText('1 days ago')
  await pages.getByRole('button', { name: 'Earlier' }).tap()
  await expect(label).toHaveText('2 days ago')
  await label.tap()
  await expect(label).toHaveText('Today')
})
