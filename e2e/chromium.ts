import type { LaunchOptions } from '@playwright/test'
import { findChromium } from '../scripts/tools.mjs'

/**
 * Browser features to disable, because they make tests slow: for every new page, the browser would prepare an address
 * bar and a spare process. This list replaces Playwright's default list, so it repeats the default entries that we
 * need.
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

/** Browser storage of a user who has already seen the app's news. Otherwise, the news would cover the camera list. */
export const storageAfterNews = (appUrl: string) => ({
  cookies: [],
  origins: [{ origin: new URL(appUrl).origin, localStorage: [{ name: 'weather_banner', value: 'false' }] }],
})

/** The cookie that makes the service worker cache only the app's HTML page when it's installed. */
export const cachePageOnlyCookie = 'keeps=page'
