import { drag } from '../e2e/fingers'
import { type Line, openPhone, type Phone, type Stand, signIn } from './phone'
import { median, ms, print, printHeading, tasks } from './report'

const rounds = 5
const flicks = 16
const flickPx = 400

/** How soon the list of sixty devices is there when the app opens again, and how it scrolls under a finger. */
export async function benchCameras(stand: Stand): Promise<void> {
  const phone = await openPhone(stand)
  await signIn(phone, stand)
  await phone.page.waitForTimeout(3000)
  await phone.takeLongTasks()
  await flickThrough(phone)
  const longTasks = await phone.takeLongTasks()

  await waitUntilAppKept(phone)
  await phone.page.context().addInitScript(watchFirstCard)
  const good = await startAgain(phone, stand, 'good')
  const slow = await startAgain(phone, stand, 'slow')
  printHeading('Cameras', 'good line', 'slow line')
  print('first card when the app opens again', ms(good), ms(slow))
  print('main thread held up while scrolling', tasks(longTasks))
  await phone.page.context().close()
}

/** Down the list and up again, without pulling at its top: that would load everything anew. */
export async function flickThrough({ page }: Phone): Promise<void> {
  const list = page.getByTestId('camerasPage-list-container')
  const flick = async (fromPx: number, byPx: number) => {
    await drag(page, [195, fromPx], [0, byPx])
    await page.waitForTimeout(150)
  }
  for (let times = 0; times < flicks; times++) await flick(650, -flickPx)
  const isFarDown = () => list.evaluate(({ scrollTop }, px) => scrollTop > px, 2 * flickPx)
  for (let times = 0; times < flicks && (await isFarDown()); times++) await flick(250, flickPx)
}

/** From then on the app's files come from its worker, as they do for everybody who opens it once more. */
const waitUntilAppKept = ({ page }: Phone) =>
  page.waitForFunction(async () => (await caches.match('/complete')) !== undefined, undefined, {
    polling: 500,
    timeout: 180_000,
  })

async function startAgain(phone: Phone, { app }: Stand, line: Line): Promise<number> {
  const starts: number[] = []
  for (let round = 0; round < rounds; round++) {
    // In the same window the browser would still have all files in its memory.
    const { page, use } = await phone.closeApp()
    await use(line)
    await page.goto(app.url, { waitUntil: 'commit' })
    const seen = await page.waitForFunction(() => (globalThis as { firstCardMs?: number }).firstCardMs)
    starts.push((await seen.jsonValue()) ?? 0)
    await page.waitForTimeout(1500)
    await page.close()
  }
  return median(starts)
}

/** Runs in the page: what this side sees comes late when the processor is slow. */
function watchFirstCard(): void {
  const look = () => {
    const isCovered = document.getElementById('launch') !== null
    if (isCovered || !document.querySelector('[data-testid^="deviceList_device_card"]')) requestAnimationFrame(look)
    else requestAnimationFrame(() => Object.assign(globalThis, { firstCardMs: performance.now() }))
  }
  requestAnimationFrame(look)
}
