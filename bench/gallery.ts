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
  await phone.longTasks()
  await watchElements(page)

  await scrollTo(phone, 500)
  const heapAfter500 = await heapBytes(phone)
  await phone.longTasks()
  await scrollTo(phone, 5000)
  const tasks = await phone.longTasks()
  const heapAfter5000 = await heapBytes(phone)
  print(
    'Gallery: tasks over 50 ms within 4,500 tiles of scrolling',
    `${tasks.length} (longest ${Math.max(0, ...tasks)} ms)`,
  )
  print('Gallery: most elements in the page', String(await mostElements(page)))
  print('Gallery: heap after 500 tiles', mib(heapAfter500))
  print('Gallery: heap after 5,000 tiles', `${mib(heapAfter5000)} (+${mib(heapAfter5000 - heapAfter500)})`)
  await page.context().close()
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
