import { drag } from '../e2e/fingers'
import { type Line, openPhone, type Phone, type Stand, signIn } from './phone'
import { median, ms, print, printHeading } from './report'

const swipes = 9

/** Someone looks at one photo after the other. */
export async function benchPhoto(stand: Stand): Promise<void> {
  const phone = await openPhone(stand)
  const { page } = phone
  await signIn(phone, stand)
  await page.getByTestId('gallery_tab').tap()
  await page
    .getByTestId(/^gallery_page_media_item\|/)
    .first()
    .getByRole('button')
    .first()
    .tap()
  await page
    .getByTestId(/^mediaDetails_media/)
    .first()
    .waitFor()
  await page.waitForTimeout(2000)
  const good = await swipe(phone, 'good')
  const slow = await swipe(phone, 'slow')
  printHeading('Photos', 'good line', 'slow line')
  print('from the end of a swipe to the sharp photo', ms(good), ms(slow))
  await page.context().close()
}

async function swipe({ page, use }: Phone, line: Line): Promise<number> {
  await use(line)
  const times: number[] = []
  while (times.length < swipes) {
    await page.evaluate(watchNextPhoto)
    await drag(page, [320, 420], [-250, 5])
    const seen = await page.waitForFunction(() => (globalThis as { sharp?: { afterMs?: number } }).sharp)
    const { afterMs } = (await seen.jsonValue()) ?? {}
    if (afterMs !== undefined) times.push(afterMs)
    await page.waitForTimeout(700)
  }
  return median(times)
}

/** Runs in the page. Videos and panoramas, which aren't one sharp picture, leave the time open. */
function watchNextPhoto(): void {
  const current = () => document.querySelector('[aria-hidden="false"] [data-testid^="mediaDetails_media"]')
  const former = current()?.getAttribute('data-testid')
  Object.assign(globalThis, { sharp: undefined })
  const look = async (releasedMs: number) => {
    const photo = current()
    const isNext = photo && photo.getAttribute('data-testid') !== former
    const picture = isNext && photo.querySelector<HTMLImageElement>('img:not([alt=""])')
    const others = '[data-testid^="mediaDetails_video"], [data-testid^="mediaDetails_panorama"]'
    const isOther = isNext && photo.closest('[aria-hidden="false"]')?.querySelector(others)
    if (!isOther && !picture) return void requestAnimationFrame(() => look(releasedMs))
    if (picture && !isOther) await picture.decode()
    Object.assign(globalThis, { sharp: picture && !isOther ? { afterMs: performance.now() - releasedMs } : {} })
  }
  // A touched element that goes while the finger is on it, as a video's does, still hears of its end, but the window
  // doesn't.
  const follow = ({ target }: Event) =>
    target?.addEventListener('touchend', () => void look(performance.now()), { once: true })
  addEventListener('touchstart', follow, { capture: true, once: true })
}
