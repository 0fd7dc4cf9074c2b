import type { Browser, Page } from '@playwright/test'
import { accounts, password } from '../local_cloud/accounts'
import { openPhone, type Phone, print } from './phone'

const mib = (bytes: number) => `${(bytes / 1024 ** 2).toFixed(1)} MiB`

/** Someone looks through a year of pictures with a quick thumb. */
export async function benchGallery(browser: Browser, appUrl: string): Promise<void> {
  const phone = await openPhone(browser)
  const { page } = phone
  await signIn(page, appUrl)
  await page.getByTestId('gallery_tab').click()
  await page.locator('[data-testid^="gallery_page_media_item"] img').first().waitFor()
  await page.waitForTimeout(1000)
  await watchElements(page)

  await scrollTo(phone, 500)
  const heapAfter500 = await heapBytes(phone)
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline', 'v8'] })
  await scrollTo(phone, 5000)
  const { longTasks, longestPause } = readTrace(await browser.stopTracing())
  const heapAfter5000 = await heapBytes(phone)
  print('Gallery: tasks over 50 ms within 4,500 tiles', `${longTasks.length} (${longTasks.join(', ') || 'none'})`)
  // The browser notes all traffic while it is measured, which makes these some three times as long.
  print('  longest pause for collecting garbage', `${longestPause} ms`)
  print('Gallery: most elements in the page', String(await mostElements(page)))
  print('Gallery: heap after 500 tiles', mib(heapAfter500))
  print('Gallery: heap after 5,000 tiles', `${mib(heapAfter5000)} (+${mib(heapAfter5000 - heapAfter500)})`)
  await page.context().close()
}

interface TraceEvent {
  readonly name: string
  readonly pid: number
  readonly tid: number
  /** Both in microseconds. */
  readonly ts: number
  readonly dur?: number
  readonly args: { readonly name?: string }
}

/** What blocked the main thread, in ms: the app's own tasks, without the browser's garbage collections in them. */
function readTrace(trace: Buffer) {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: readonly TraceEvent[] }
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`
  const isMain = ({ name, args }: TraceEvent) => name === 'thread_name' && args.name === 'CrRendererMain'
  const mainThreads = new Set(traceEvents.filter(isMain).map(threadOf))
  const onMain = traceEvents.filter(event => mainThreads.has(threadOf(event)))
  const pauses = onMain.filter(({ name }) => name === 'MajorGC')
  const ownMs = (task: TraceEvent) => {
    const { ts, dur = 0 } = task
    const within = pauses.filter(pause => threadOf(pause) === threadOf(task) && pause.ts >= ts && pause.ts < ts + dur)
    return Math.round((dur - within.reduce((sum, pause) => sum + (pause.dur ?? 0), 0)) / 1000)
  }
  const slow = onMain.filter(({ name, dur = 0 }) => name === 'RunTask' && dur > 50_000)
  return {
    longTasks: slow.map(ownMs).filter(ms => ms > 50),
    longestPause: Math.round(Math.max(0, ...pauses.map(({ dur = 0 }) => dur)) / 1000),
  }
}

async function signIn(page: Page, appUrl: string): Promise<void> {
  await page.goto(appUrl)
  await page.getByTestId('login-button').click()
  await page.getByLabel('E-mail').fill(accounts.ranch.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').click()
}

/** Scrolls as fast as a thumb flicks, until so many tiles have passed, three in a row. */
async function scrollTo({ page, cdp }: Phone, tiles: number): Promise<void> {
  const tile = page.locator('[data-testid^="gallery_page_media_item"]').first()
  const wantedPx = (tiles / 3) * (await tile.evaluate(({ clientHeight }) => clientHeight + 8))
  const scroller = page.getByTestId('gallery_scroller')
  let px = await scroller.evaluate(list => list.scrollTop)
  while (px < wantedPx) {
    await cdp.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 500,
      yDistance: -6000,
      speed: 4000,
      // Touches made this way don't scroll without a screen.
      gestureSourceType: 'mouse',
    })
    const formerPx = px
    px = await scroller.evaluate(list => list.scrollTop)
    if (px <= formerPx) throw new Error(`The gallery stands still at ${px} px`)
  }
}

async function heapBytes({ cdp }: Phone): Promise<number> {
  await cdp.send('HeapProfiler.collectGarbage')
  return (await cdp.send('Runtime.getHeapUsage')).usedSize
}

async function watchElements(page: Page): Promise<void> {
  await page.evaluate(() => {
    const all = document.getElementsByTagName('*')
    const seen = { most: all.length }
    Object.assign(globalThis, { seenElements: seen })
    setInterval(() => {
      seen.most = Math.max(seen.most, all.length)
    }, 100)
  })
}

const mostElements = (page: Page) =>
  page.evaluate(() => (globalThis as unknown as { seenElements: { most: number } }).seenElements.most)
