import { drag } from '../e2e/touch'
import { type BenchSetup, type NetworkQuality, openPhone, type Phone, signIn } from './phone'
import { median, ms, print, printHeading, tasks } from './report'

const rounds = 5
const flicks = 16
const flickPx = 400

/** Measures how soon the list of sixty devices appears when the app is reopened, and how smoothly it scrolls. */
export async function benchCameras(setup: BenchSetup): Promise<void> {
  const phone = await openPhone(setup)
  await signIn(phone, setup)
  await phone.page.waitForTimeout(3000)
  await phone.takeLongTasks()
  await scrollThrough(phone)
  const longTasks = await phone.takeLongTasks()

  await waitUntilAppCached(phone)
  await phone.page.context().addInitScript(watchFirstCard)
  const good = await measureReopening(phone, setup, 'good')
  const slow = await measureReopening(phone, setup, 'slow')
  printHeading('Cameras', 'good network', 'slow network')
  print('first card after reopening the app', ms(good), ms(slow))
  print('main thread blocked while scrolling', tasks(longTasks))
  await phone.page.context().close()
}

/** Scrolls down the list and up again, but not past its top: pulling there would reload everything. */
export async function scrollThrough({ page }: Phone): Promise<void> {
  const list = page.getByTestId('camerasPage-list-container')
  const flick = async (fromPx: number, byPx: number) => {
    await drag(page, [195, fromPx], [0, byPx])
    await page.waitForTimeout(150)
  }
  for (let times = 0; times < flicks; times++) await flick(650, -flickPx)
  const isFarDown = () => list.evaluate(({ scrollTop }, px) => scrollTop > px, 2 * flickPx)
  for (let times = 0; times < flicks && (await isFarDown()); times++) await flick(250, flickPx)
}

/** Waits until the service worker has cached the app. Otherwise, reopening it would download the app again. */
const waitUntilAppCached = ({ page }: Phone) =>
  page.waitForFunction(async () => (await caches.match('/complete')) !== undefined, undefined, {
    polling: 500,
    timeout: 180_000,
  })

async function measureReopening(phone: Phone, { app }: BenchSetup, quality: NetworkQuality): Promise<number> {
  const starts: number[] = []
  for (let round = 0; round < rounds; round++) {
    // Closes the app and opens it in a new window. The old window would still have all files in memory and start too
    // fast.
    const { page, setNetwork } = await phone.closeApp()
    await setNetwork(quality)
    await page.goto(app.url, { waitUntil: 'commit' })
    const result = await page.waitForFunction(() => (globalThis as { firstCardMs?: number }).firstCardMs)
    starts.push((await result.jsonValue()) ?? 0)
    await page.waitForTimeout(1500)
    await page.close()
  }
  return median(starts)
}

/**
 * Measures when the first card appears. Runs in the page, because measuring from outside would add delays on a slow
 * processor.
 */
function watchFirstCard(): void {
  const checkFrame = () => {
    const isCovered = document.getElementById('launch') !== null
    if (isCovered || !document.querySelector('[data-testid^="deviceList_device_card"]'))
      requestAnimationFrame(checkFrame)
    else requestAnimationFrame(() => Object.assign(globalThis, { firstCardMs: performance.now() }))
  }
  requestAnimationFrame(checkFrame)
}
