import { AxeBuilder } from '@axe-core/playwright'
import type { Page } from '@playwright/test'
import { expect } from './app'

/** How large people set their text, in percent. */
const textSizes = [100, 190]

/**
 * What a checker finds on the screen as it is, at the usual text size and at the largest: names, roles, contrast, order
 * of headings. Every feature calls this for its pages and dialogs, each in the state that users mostly see, in a journey
 * of its own: `test('… are sound by ear', …)`.
 */
export async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(settle)
  for (const size of textSizes) {
    await page.evaluate(size => {
      document.documentElement.style.fontSize = `${size}%`
    }, size)
    const checker = new AxeBuilder({ page }).options({ resultTypes: ['violations'] })
    // Only what several frames have found is put together on a page of its own.
    checker.setLegacyMode(page.frames().length === 1)
    const { violations } = await checker.analyze()
    const found = violations.flatMap(({ id, help, nodes }) =>
      nodes.map(({ target, html, failureSummary }) => ({ id, help, target, html: html.slice(0, 200), failureSummary })),
    )
    // An open menu belongs to its button, wherever it stands in the page.
    const faults = found.filter(({ id, html }) => !(id === 'region' && html.includes('role="menu"')))
    expect.soft(faults, `“${await page.title()}” at ${size} %`).toEqual([])
  }
  await page.evaluate(() => document.documentElement.style.removeProperty('font-size'))
}

/** What is still coming in is half transparent, and would be measured so; what a tap has led to may not even have begun. */
async function settle(): Promise<void> {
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
