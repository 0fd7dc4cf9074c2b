import { startEarlierVersion } from './earlier_version'
import { type BenchSetup, openPhone, signIn } from './phone'
import { openFirstPhoto, swipeToNext, swipeUntilSharp } from './photo'
import { median, ms, print, printHeading } from './report'
import { SimulatedLine } from './simulated_line'

/** The last version in which photos were downloaded twice, and the map's ground before the cameras. */
const earlierCommit = '18bde171'
const rounds = 3
const quickSwipes = 8

type Version = Pick<BenchSetup, 'browser' | 'app' | 'cloud'>

/**
 * Measures the app with one bar of signal, beside the version before it was improved for this. Both run at the same
 * time, each on a line of its own, since most of the time they wait.
 */
export async function benchWeakSignal(setup: BenchSetup): Promise<void> {
  const earlier = await startEarlierVersion(earlierCommit)
  const versions: Version[] = [...(earlier ? [{ ...setup, ...earlier }] : []), setup]
  const results = await Promise.all(versions.map(measure))
  printHeading('50 KB/s, 400 ms delay', ...(earlier ? [earlierCommit] : []), 'this version')
  print('from the end of a swipe to the sharp photo', ...results.map(({ swipeMs }) => ms(swipeMs)))
  print(`the same after ${quickSwipes} quick swipes`, ...results.map(({ quickSwipesMs }) => ms(quickSwipesMs)))
  print('first opening of the map until cameras show', ...results.map(({ firstMapMs }) => ms(firstMapMs)))
}

async function measure(version: Version) {
  const line = await SimulatedLine.start()
  version.app.sendThrough(line)
  return { ...(await measurePhotos(version, line)), firstMapMs: await measureFirstMap(version, line) }
}

async function measurePhotos(
  version: Version,
  line: SimulatedLine,
): Promise<{ swipeMs: number; quickSwipesMs: number }> {
  line.isSlow = false
  const phone = await openPhone(version, line)
  await signIn(phone, version)
  await openFirstPhoto(phone)
  // Waits until the app has prefetched likely pages and large files.
  await line.waitUntilIdle(10_000)
  line.isSlow = true
  const single: number[] = []
  while (single.length < rounds) {
    const afterMs = await swipeUntilSharp(phone)
    if (afterMs !== undefined) single.push(afterMs)
    await line.waitUntilIdle(2000)
  }
  const quick: number[] = []
  while (quick.length < rounds) {
    await line.waitUntilIdle(2000)
    for (let swipe = 1; swipe < quickSwipes; swipe++) {
      await swipeToNext(phone)
      await phone.page.waitForTimeout(300)
    }
    const afterMs = await swipeUntilSharp(phone)
    if (afterMs !== undefined) quick.push(afterMs)
  }
  await phone.page.context().close()
  return { swipeMs: median(single), quickSwipesMs: median(quick) }
}

/** Opens the map soon after the first sign-in on this phone, when none of its files are cached. */
async function measureFirstMap(version: Version, line: SimulatedLine): Promise<number> {
  const times: number[] = []
  while (times.length < rounds) {
    line.isSlow = true
    const phone = await openPhone(version, line)
    await phone.page.addInitScript(watchPins)
    await signIn(phone, version)
    await phone.page.waitForTimeout(2000)
    const startMs = performance.now()
    await phone.page.getByTestId('camera_map_tab').tap()
    await phone.page.waitForFunction(() => (globalThis as { hasPins?: true }).hasPins, undefined, {
      polling: 100,
      timeout: 180_000,
    })
    times.push(performance.now() - startMs)
    await phone.page.context().close()
  }
  return median(times)
}

/** Runs in the page. Checks several times a second whether the map shows pins, which have a color of their own. */
function watchPins(): void {
  const { getContext } = HTMLCanvasElement.prototype
  const width = 130
  const height = 280
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string, options?: object) {
    // Without this option, the picture can't be read later.
    return getContext.call(this, kind, kind === 'webgl2' ? { ...options, preserveDrawingBuffer: true } : options)
  } as typeof getContext
  const copy = Object.assign(document.createElement('canvas'), { width, height })
  const check = () => {
    const map = document.querySelector<HTMLCanvasElement>('.maplibregl-canvas')
    const context = copy.getContext('2d', { willReadFrequently: true })
    if (map && context) {
      context.imageSmoothingEnabled = false
      context.drawImage(map, 0, 0, width, height)
      const { data } = context.getImageData(0, 0, width, height)
      let pixels = 0
      for (let at = 0; at < data.length; at += 4)
        if (data[at] === 0x1b && data[at + 1] === 0x1b && data[at + 2] === 0x1f) pixels++
      if (pixels > 20) return void Object.assign(globalThis, { hasPins: true })
    }
    setTimeout(check, 250)
  }
  setTimeout(check, 250)
}
