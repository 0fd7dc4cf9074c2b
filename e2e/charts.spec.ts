/*
 * Tests paging and reading values on charts, which openKit shows without a sign-in step. Both
 * tests measure the middle of a chart first and touch it there: a quick drag must turn to a month
 * that is already loaded, while a held finger must only move the value tip.
 */
import type { Page } from '@playwright/test'
import { expect, openKit, test } from './app'
import { drag, middleOf, type Point } from './touch'

// The chart pages of weather stations and feeders, and the photo count charts. In these tests, each page of a chart
// takes 1.2 seconds to load.

const progress = (page: Page) => page.locator('[role=progressbar]:not([inert] *)')

test('has loaded earlier months when the user swipes to one every two seconds', async ({ page }) => {
  await openKit(page, 'chart_pages')
  const shown = page.getByRole('button', { name: /^\w+ \d{4}$/ })
  const chart = page.getByRole('slider', { name: 'Temperature' }).first()
  await chart.waitFor()
  const middle = await middleOf(chart)
  for (let swipes = 0; swipes < 4; swipes++) {
    await page.waitForTimeout(2000)
    const month = await shown.innerText()
    await drag(page, middle, [150, 5])
    await expect(shown).not.toHaveText(month)
    // One millisecond leaves practically no time to wait, so a page that is still loading right
    // after the swipe fails the test.
    await expect(progress(page)).toHaveCount(0, { timeout: 1 })
  }
})

test('shows values while a finger is held on a chart, without turning the page', async ({ page }) => {
  await openKit(page, 'chart_pages')
  const chart = page.getByRole('slider', { name: 'Temperature' }).first()
  const [x, y] = await middleOf(chart)
  const browser = await page.context().newCDPSession(page)
  // Sends single touch events, because the finger has to stay down between the checks.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: readonly Point[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y]) => ({ x, y })) })
  await touch('touchStart', [[x, y]])
  const tip = page.locator('strong')
  const first = await tip.innerText()
  // Moves 120 pixels to the right in total, far enough to be mistaken for a swipe.
  for (let step = 1; step <= 10; step++) await touch('touchMove', [[x + step * 12, y + step * 3]])
  await expect(tip).not.toHaveText(first)
  expect((await middleOf(chart))[0]).toBe(x)
  await touch('touchEnd', [])
  await expect(tip).toHaveCount(0)
})
