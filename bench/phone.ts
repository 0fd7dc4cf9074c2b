import { type Browser, type BrowserContext, type CDPSession, chromium, type Page } from '@playwright/test'
import { chromiumOptions, knowingNews } from '../e2e/chromium'
import { accounts, password } from '../local_cloud/accounts'
import type { LocalCloud } from '../local_cloud/start_cloud'
import type { Host } from './host'

export type Line = 'good' | 'slow'

/** One bar of signal. */
const slowLine = { offline: false, latency: 300, downloadThroughput: 200 * 1024, uploadThroughput: 50 * 1024 }
/** Times that an old phone is slower than this machine. */
const slowdown = 4

/** What a bench needs. */
export interface Stand {
  readonly browser: Browser
  readonly cloud: LocalCloud
  readonly app: Host
  readonly decodePage: Host
  readonly kit: Host
}

/** A page of phone size on an old phone. */
export interface Phone {
  readonly page: Page
  readonly cdp: CDPSession
  /** Puts the phone on another line. */
  use(line: Line): Promise<void>
  /** What has held up the main thread for over 50 ms since the last call, pauses to collect garbage too, in ms. */
  takeLongTasks(): Promise<number[]>
  /** The same phone with nothing of the app in its memory. */
  closeApp(): Promise<Phone>
}

/** The benches' host proves nothing to the browser. */
export function startBrowser(): Promise<Browser> {
  const { args = [] } = chromiumOptions
  return chromium.launch({ ...chromiumOptions, args: [...args, '--ignore-certificate-errors'] })
}

export async function openPhone({ browser, cloud, app }: Stand): Promise<Phone> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    storageState: knowingNews(app.url),
  })
  // The benches' own loader wraps functions with it, also those that run in the page.
  await context.addInitScript('globalThis.__name = value => value')
  await context.addInitScript(({ url, mediaUrl }) => {
    const longTasks: number[] = []
    Object.assign(globalThis, { localCloudOfPage: { url, mediaUrl }, longTasks })
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longTasks.push(Math.round(duration))
    }).observe({ type: 'longtask', buffered: true })
  }, cloud)
  return openIn(context)
}

async function openIn(context: BrowserContext): Promise<Phone> {
  const page = await context.newPage()
  const cdp = await context.newCDPSession(page)
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  return {
    page,
    cdp,
    use: async line => {
      const usual = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: -1 }
      await cdp.send('Network.emulateNetworkConditions', line === 'slow' ? slowLine : usual)
    },
    takeLongTasks: () => page.evaluate(() => (globalThis as unknown as { longTasks: number[] }).longTasks.splice(0)),
    closeApp: async () => {
      await page.close()
      return openIn(context)
    },
  }
}

/** Signs in to the account with sixty devices. */
export async function signIn({ page }: Phone, { app }: Stand): Promise<void> {
  await page.goto(app.url)
  await page.getByTestId('login-button').tap()
  await page.getByLabel('Email').fill(accounts.ranch.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').tap()
  await page
    .getByTestId(/^deviceList_device_card/)
    .first()
    .waitFor()
}
