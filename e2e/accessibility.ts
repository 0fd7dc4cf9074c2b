import { AxeBuilder } from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { expect } from './app'

/** The text sizes to check, in percent: the normal one, and a very large one that some people need. */
const textSizes = [100, 190]

/**
 * Checks the visible screen with axe, at the normal and at a very large text size. Features call this for their pages
 * and dialogs, in end-to-end tests with “accessible” in their titles.
 */
export async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(waitForAnimations)
  for (const size of textSizes) {
    await page.evaluate(size => {
      document.documentElement.style.fontSize = `${size}%`
    }, size)
    const checker = new AxeBuilder({ page }).options({ resultTypes: ['violations'] })
    // Uses the faster legacy mode if the page has no iframes. The standard mode opens an additional page to merge the
    // results of all iframes.
    checker.setLegacyMode(page.frames().length === 1)
    const { violations } = await checker.analyze()
    const allViolations = violations.flatMap(({ id, help, nodes }) =>
      nodes.map(({ target, html, failureSummary }) => ({ id, help, target, html: html.slice(0, 200), failureSummary })),
    )
    // Ignores that open menus aren't inside a landmark such as `main`, because a menu belongs to the button that opened
    // it.
    const violationsToReport = allViolations.filter(
      ({ id, html }) => !(id === 'region' && html.includes('role="menu"')),
    )
    expect.soft(violationsToReport, `“${await page.title()}” at ${size} %`).toEqual([])
  }
  await page.evaluate(() => document.documentElement.style.removeProperty('font-size'))
}

/** Waits until all animations have ended. Otherwise, axe would measure the contrast of half-transparent elements. */
async function waitForAnimations(): Promise<void> {
  const quietMs = 100
  const end = performance.now() + 3000
  const isMoving = () =>
    document.getAnimations().some(({ effect, playState }) => {
      return playState === 'running' && effect?.getComputedTiming().endTime !== Infinity
    })
  for (let quietSince = performance.now(); performance.now() < Math.min(end, quietSince + quietMs); ) {
    await new Promise(requestAnimationFrame)
    if (isMoving()) quietSince = performance.now()
  }
}
