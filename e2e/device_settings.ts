import type { Page, Request } from '@playwright/test'
import { expect } from './app'

export const list = (page: Page) => page.getByTestId('camerasPage-list-container')

export async function openSettings(page: Page, name: string): Promise<void> {
  const collapseButton = page.getByTestId(`deviceList_collapse|${name}`)
  const expandOrCollapse = page.getByTestId(`deviceList_expand|${name}`).or(collapseButton)
  await list(page).locator('article').first().waitFor()
  // Scrolls until the card appears, because only cards near the viewport are in the DOM.
  await expect(async () => {
    if (await expandOrCollapse.count()) return
    await list(page).evaluate(scroller => scroller.scrollBy(0, 500))
    expect(await expandOrCollapse.count()).toBe(1)
  }).toPass({ intervals: [50] })
  const entry = page.getByTestId(`deviceList_settings|${name}`)
  // Expands the card only if necessary: the app remembers which cards the user has expanded.
  if (!(await entry.isVisible())) await expandOrCollapse.tap()
  await entry.tap()
  await expect(page.getByTestId('settings_device_name')).toBeVisible()
}

/** Collects the changes that the app sends to devices from now on. */
export function recordChanges(page: Page): { path: string; body: Record<string, unknown> }[] {
  const changes: { path: string; body: Record<string, unknown> }[] = []
  page.on('request', (request: Request) => {
    const { pathname } = new URL(request.url())
    if (request.method() !== 'PUT' || !/\/devices\/(.*\/)?(settings|sync)$/.test(pathname)) return
    changes.push({ path: pathname, body: request.postDataJSON() })
  })
  return changes
}

export async function choose(page: Page, row: string, option: string | RegExp): Promise<void> {
  await page.getByTestId(row).tap()
  await page.getByRole('radio', { name: option, exact: true }).check()
  await page.getByRole('button', { name: 'Save' }).tap()
}
