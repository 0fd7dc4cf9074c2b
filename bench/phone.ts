import { gzipSync } from 'node:zlib'
import { type Browser, type CDPSession, chromium, type Page } from '@playwright/test'

/** A page of phone size in a browser whose processor is four times slower than this machine's. */
export interface Phone {
  readonly page: Page
  readonly cdp: CDPSession
  /** Compressed bytes of script that came so far. */
  scriptBytes(): Promise<number>
  /** Tasks that blocked the main thread for over 50 ms since the last call, in ms. */
  longTasks(): Promise<number[]>
}

export function startBrowser(): Promise<Browser> {
  return chromium.launch(process.env.CHROMIUM_PATH ? { executablePath: process.env.CHROMIUM_PATH } : {})
}

export async function openPhone(browser: Browser, { slowdown = 4 } = {}): Promise<Phone> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
  })
  const page = await context.newPage()
  const cdp = await context.newCDPSession(page)
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  const scripts: Promise<number>[] = []
  page.on('response', response => {
    if (response.request().resourceType() === 'script') {
      // One that the browser still had comes without a body.
      scripts.push(
        response.body().then(
          body => gzipSync(body, { level: 9 }).length,
          () => 0,
        ),
      )
    }
  })
  await page.addInitScript(() => {
    const tasks: number[] = []
    Object.assign(globalThis, { longTasks: tasks })
    new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) tasks.push(Math.round(duration))
    }).observe({ type: 'longtask', buffered: true })
  })
  return {
    page,
    cdp,
    scriptBytes: async () => (await Promise.all(scripts)).reduce((sum, bytes) => sum + bytes, 0),
    longTasks: () => page.evaluate(() => (globalThis as unknown as { longTasks: number[] }).longTasks.splice(0)),
  }
}

export function firstPaint(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        new PerformanceObserver(list => {
          const paint = list.getEntriesByName('first-contentful-paint')[0]
          if (paint) resolve(Math.round(paint.startTime))
        }).observe({ type: 'paint', buffered: true })
      }),
  )
}

export function print(what: string, value: string): void {
  console.log(`${what.padEnd(58, '.')} ${value}`)
}

export const kib = (bytes: number) => `${(bytes / 1024).toFixed(1)} KiB`
export const median = (values: readonly number[]) =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
