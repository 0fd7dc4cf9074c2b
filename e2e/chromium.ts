import type { LaunchOptions } from '@playwright/test'
import { findChromium } from '../scripts/tools.mjs'

/**
 * Features to disable: for every new page, a full browser prepares an address bar and a spare process, which costs more than
 * our pages do. This list replaces Playwright's own, so it repeats the entries that we need of that.
 */
const disabledFeatures = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
]

/** How end-to-end tests and benchmarks start the browser. */
export const chromiumOptions: LaunchOptions = {
  executablePath: findChromium(),
  args: [`--disable-features=${disabledFeatures.join()}`],
}

/** The storage of a phone that has already shown its news. Otherwise they would cover the list of cameras. */
export const storageAfterNews = (appUrl: string) => ({
  cookies: [],
  origins: [{ origin: new URL(appUrl).origin, localStorage: [{ name: 'weather_banner', value: 'false' }] }],
})

/** The cookie that makes the service worker cache only the app's page at first, and other files on first use. */
export const cachePageOnlyCookie = 'keeps=page'
