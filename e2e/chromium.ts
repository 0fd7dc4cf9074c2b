import type { LaunchOptions } from '@playwright/test'
import { findChromium } from '../scripts/tools.mjs'

/**
 * A full browser prepares an address bar and a spare process for every new page, which costs more than our pages do.
 * This list takes the place of Playwright's own, so what we need of that stands here too.
 */
const unwanted = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
]

/** How journeys and benches start the browser. */
export const chromiumOptions: LaunchOptions = {
  executablePath: findChromium(),
  args: [`--disable-features=${unwanted.join()}`],
}

/** What a phone keeps that has told its news: else they would open over the list of cameras. */
export const knowingNews = (appUrl: string) => ({
  cookies: [],
  origins: [{ origin: new URL(appUrl).origin, localStorage: [{ name: 'weather_banner', value: 'false' }] }],
})

/** The cookie of a phone whose worker keeps only the app's page, and other files once they were needed. */
export const keepsPage = 'keeps=page'
