import { type BenchSetup, openPhone, type Phone, signIn } from './phone'
import { mib, percent, print, printHeading, tasks } from './report'

const tile = '[data-testid^="gallery_page_media_item|"]'

/** Measures quick scrolling through a year of photos. */
export async function benchGallery(setup: BenchSetup): Promise<void> {
  const phone = await openPhone(setup)
  const { page } = phone
  await signIn(phone, setup)
  await page.getByTestId('gallery_tab').tap()
  await page.locator(`${tile} img`).first().waitFor()
  await page.waitForTimeout(1000)

  await scrollTo(phone, 500)
  const heapAfter500 = await heapBytes(phone)
  await phone.takeLongTasks()
  await page.evaluate(watchFrames)
  await scrollTo(phone, 5000)
  const longTasks = await phone.takeLongTasks()
  const { all, empty, blank } = await page.evaluate(() => (globalThis as unknown as { frames: Frames }).frames)
  const heapAfter5000 = await heapBytes(phone)

  printHeading('Gallery, 4,500 items scrolled past at 4,000 px/s')
  print('main thread blocked', tasks(longTasks))
  print('frames with missing tiles', percent(empty / all))
  print('frames with images still loading', percent(blank / all))
  print('JavaScript memory after 5,000 items', mib(heapAfter5000))
  print('  more than after 500', mib(heapAfter5000 - heapAfter500))
  await page.context().close()
}

interface Frames {
  all: number
  /** Number of frames in which a tile was missing. */
  empty: number
  /** Number of frames in which the image of a tile wasn't loaded. */
  blank: number
}

/** Runs in the page. Checks at nine points of each frame whether the user sees a loaded image. */
function watchFrames(): void {
  const frames: Frames = { all: 0, empty: 0, blank: 0 }
  Object.assign(globalThis, { frames })
  const placeholder = '[class*="frames"], [class*="free"]'
  if (!document.querySelector(placeholder)) throw new Error('The selector of the gallery’s placeholders is outdated')
  const checkFrame = () => {
    const elements = [180, 420, 660].flatMap(y => [70, 195, 320].map(x => document.elementFromPoint(x, y)))
    const visibleTiles = elements.flatMap(place => place?.closest('[data-testid^="gallery_page_media_item|"]') ?? [])
    frames.all++
    if (elements.some(place => place?.matches(placeholder))) frames.empty++
    if (visibleTiles.some(tile => !tile.querySelector('img')?.complete)) frames.blank++
    requestAnimationFrame(checkFrame)
  }
  requestAnimationFrame(checkFrame)
}

/** Scrolls past the given number of tiles, as fast as after a flick of the finger. Each row has three tiles. */
async function scrollTo({ page, cdp }: Phone, tiles: number): Promise<void> {
  const heightPx = await page
    .locator(tile)
    .first()
    .evaluate(({ clientHeight }) => clientHeight + 8)
  const scroller = page.getByTestId('gallery_scroller')
  let px = await scroller.evaluate(list => list.scrollTop)
  while (px < (tiles / 3) * heightPx) {
    await cdp.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 500,
      yDistance: -6000,
      speed: 4000,
      // Synthesized touch gestures don't scroll in a headless browser.
      gestureSourceType: 'mouse',
    })
    const previousPx = px
    px = await scroller.evaluate(list => list.scrollTop)
    if (px <= previousPx) throw new Error(`The gallery stopped scrolling at ${px} px`)
  }
}

async function heapBytes({ cdp }: Phone): Promise<number> {
  await cdp.send('HeapProfiler.collectGarbage')
  return (await cdp.send('Runtime.getHeapUsage')).usedSize
}
