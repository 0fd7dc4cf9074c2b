import { openPhone, type Phone, type Stand, signIn } from './phone'
import { mib, percent, print, printHeading, tasks } from './report'

const tile = '[data-testid^="gallery_page_media_item|"]'

/** Someone looks through a year of pictures with a quick thumb. */
export async function benchGallery(stand: Stand): Promise<void> {
  const phone = await openPhone(stand)
  const { page } = phone
  await signIn(phone, stand)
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

  printHeading('Gallery, 4,500 pictures scrolled past at 4,000 px/s')
  print('main thread held up', tasks(longTasks))
  print('frames with empty places', percent(empty / all))
  print('frames with pictures still to come', percent(blank / all))
  print('JavaScript memory after 5,000 pictures', mib(heapAfter5000))
  print('  more than after 500', mib(heapAfter5000 - heapAfter500))
  await page.context().close()
}

interface Frames {
  all: number
  /** There is nothing yet where a photo belongs. */
  empty: number
  /** There is a place for it, but its picture isn't drawn. */
  blank: number
}

/** Runs in the page and looks at nine places of each frame. */
function watchFrames(): void {
  const frames: Frames = { all: 0, empty: 0, blank: 0 }
  Object.assign(globalThis, { frames })
  // What the grid draws where its tiles are still missing.
  const emptyPlace = '[class*="frames"], [class*="free"]'
  if (!document.querySelector(emptyPlace)) throw new Error('The gallery draws its empty places in another way')
  const look = () => {
    const seen = [180, 420, 660].flatMap(y => [70, 195, 320].map(x => document.elementFromPoint(x, y)))
    const pictures = seen.flatMap(place => place?.closest('[data-testid^="gallery_page_media_item|"]') ?? [])
    frames.all++
    if (seen.some(place => place?.matches(emptyPlace))) frames.empty++
    if (pictures.some(tile => !tile.querySelector('img')?.complete)) frames.blank++
    requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

/** Scrolls as fast as a thumb flicks, until so many tiles have passed, three in a row. */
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
