import { expect, type Locator, type Page } from '@playwright/test'

export type Point = readonly [x: number, y: number]

/** The point where a finger would tap the element. */
export async function middleOf(target: Locator): Promise<Point> {
  await target.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await target.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  return [x + width / 2, y + height / 2]
}

const frameMs = 16

/**
 * Simulates fingers that move over the screen. Each step of `path` has one point per finger. The browser handles the
 * steps like real touches. Their timestamps are always one frame apart, even on a busy machine, because the speed of a
 * finger determines which gesture the app recognizes. `afterMove` is awaited after each movement.
 */
async function touch(
  page: Page,
  path: readonly (readonly Point[])[],
  downMs = Date.now(),
  afterMove?: () => Promise<void>,
): Promise<void> {
  const browser = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: readonly Point[], frame: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
      timestamp: (downMs + frame * frameMs) / 1000,
    })
  const [first = [], ...rest] = path
  await send('touchStart', first, 0)
  for (const [index, points] of rest.entries()) {
    await send('touchMove', points, index + 1)
    await afterMove?.()
  }
  await send('touchEnd', [], path.length)
  await browser.detach()
}

const steps = [0, 0.1, 0.25, 0.4, 0.55, 0.7, 0.85, 1]

/** Moves one finger and lifts it while it's still moving, as in a swipe. */
export const drag = (page: Page, [x, y]: Point, by: Point) =>
  touch(
    page,
    steps.map(part => [[x + by[0] * part, y + by[1] * part]]),
  )

/**
 * Stops all animations, and returns a function that continues them. What appears meanwhile stays as it is in its first
 * moment, when it ignores taps.
 */
export async function stopAnimations(page: Page): Promise<() => Promise<void>> {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Animation.enable')
  await browser.send('Animation.setPlaybackRate', { playbackRate: 0 })
  return async () => {
    await browser.send('Animation.setPlaybackRate', { playbackRate: 1 })
    await browser.detach()
  }
}

/** Taps twice in quick succession, as happens by accident, for example with gloves. */
export async function tapTwice(page: Page, target: Locator): Promise<void> {
  const middle = await middleOf(target)
  // The app would ignore the first of these taps if it came right after an earlier one.
  await page.waitForTimeout(300)
  const firstMs = Date.now()
  for (const downMs of [firstMs, firstMs + 120]) await touch(page, [[middle]], downMs)
}

/**
 * Moves two fingers apart or together. They start `from` pixels apart. `by` moves both of them at the same time.
 * `afterMove` can change something else during the gesture.
 */
export const pinch = (
  page: Page,
  [x, y]: Point,
  from: number,
  to: number,
  by: Point = [0, 0],
  afterMove?: () => Promise<void>,
) =>
  touch(
    page,
    steps.map(part => {
      const half = (from + (to - from) * part) / 2
      const [middle, height] = [x + by[0] * part, y + by[1] * part]
      return [
        [middle - half, height],
        [middle + half, height],
      ]
    }),
    Date.now(),
    afterMove,
  )

export async function waitUntilScrollEnds(list: Locator): Promise<void> {
  let px: number | undefined
  const hasStopped = async () => {
    const previousPx = px
    px = await list.evaluate(({ scrollTop }) => scrollTop)
    return px === previousPx
  }
  await expect.poll(hasStopped, { intervals: [300] }).toBe(true)
}

/**
 * Drags an element after a long press, and drops it once `until` has resolved. While the element is held at the edge of
 * a list, the list scrolls.
 */
export async function dragAndDrop(page: Page, [x, y]: Point, by: Point, until?: () => Promise<void>): Promise<void> {
  const browser = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', at: readonly Point[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: at.map(([left, top]) => ({ x: left, y: top })) })
  await send('touchStart', [[x, y]])
  await page.locator('[data-held]').waitFor()
  for (const part of steps) await send('touchMove', [[x + by[0] * part, y + by[1] * part]])
  await until?.()
  await send('touchEnd', [])
  await browser.detach()
}

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()

/** Taps the back button. Waits first until the previous page and its back button are gone. */
export async function goBack(page: Page): Promise<void> {
  const back = page.getByRole('button', { name: 'Back', exact: true })
  await expect(back).toHaveCount(1)
  await back.tap()
}
