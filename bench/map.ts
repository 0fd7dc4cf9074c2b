import type { Page } from '@playwright/test'
import type { MapPage } from '../kit/map_page/main'
import { accounts } from '../local_cloud/accounts'
import type { MapController } from '../src/map_sdk/map_controller'
import { type BenchSetup, openPhone, type Phone, signIn } from './phone'
import { mib, ms, print, printHeading } from './report'

declare const page: MapPage
declare let map: MapController
declare let drawnFrames: number

/**
 * Measures panning a map with as many objects as a hunting club has after some years, and the memory that closed maps
 * still occupy.
 */
export async function benchMap(setup: BenchSetup): Promise<void> {
  const phone = await openPhone(setup)
  await disableDrawing(phone.page)
  await phone.page.goto(`${setup.kit.url}/map_page/index.html`)
  await phone.page.evaluate(async () => {
    Object.assign(globalThis, { map: await page.open() })
    page.fillToTheBrim(map)
  })
  await phone.page.waitForTimeout(4000)
  printHeading('Map', 'own work', 'frames')
  // Pans once without measuring, because the browser compiles the code when it first runs.
  await pan(phone)
  for (const zoom of [13, 15]) {
    await phone.page.evaluate(zoom => map.view.moveCamera({ zoom }), zoom)
    await phone.page.waitForTimeout(2000)
    const { perFrameMs, frames } = await pan(phone)
    print(`per frame, panning at zoom ${zoom}`, ms(perFrameMs), String(frames))
  }
  await phone.page.evaluate(() => page.close())

  const heapBytes = async () => {
    await phone.cdp.send('HeapProfiler.collectGarbage')
    return (await phone.cdp.send('Runtime.getHeapUsage')).usedSize
  }
  const openAndClose = () =>
    phone.page.evaluate(async () => {
      page.fill(await page.open())
      await new Promise(resolve => setTimeout(resolve, 300))
      page.close()
    })
  await openAndClose()
  const afterOne = await heapBytes()
  for (let round = 1; round < 10; round += 1) await openAndClose()
  const growth = (await heapBytes()) - afterOne
  print('memory still used by nine closed maps', mib(Math.max(0, growth)))
  await phone.page.context().close()
  await benchMarkers(setup)
}

/** Measures panning the app's own map with sixty devices: without markers, and with two thousand. */
async function benchMarkers(setup: BenchSetup): Promise<void> {
  printHeading('Map of the app', 'own work', 'frames')
  for (const markers of [0, 2000]) {
    const { email } = accounts.ranch
    await setup.cloud.control('POST', 'markers', { email, count: markers })
    const phone = await openPhone(setup)
    await disableDrawing(phone.page)
    await signIn(phone, setup)
    await phone.page.getByTestId('camera_map_tab').tap()
    await phone.page.getByTestId('cameraMap_add_marker_btn').waitFor()
    await phone.page.waitForTimeout(6000)
    await pan(phone)
    const { perFrameMs, frames } = await pan(phone)
    print(`per frame, panning with ${markers} markers`, ms(perFrameMs), String(frames))
    await phone.page.context().close()
  }
}

/**
 * Counts frames, and disables drawing. Phones draw with a graphics chip, but this machine would draw with its
 * processor, which would distort the result.
 */
async function disableDrawing(phone: Page): Promise<void> {
  await phone.addInitScript(() => {
    const count = () => {
      drawnFrames += 1
      requestAnimationFrame(count)
    }
    Object.assign(globalThis, { drawnFrames: 0 })
    requestAnimationFrame(count)
    Object.assign(WebGL2RenderingContext.prototype, { drawElements() {}, drawArrays() {}, clear() {} })
  })
}

/** Pans the map back and forth with one finger for about three seconds. */
async function pan({ page: phone, cdp }: Phone): Promise<{ perFrameMs: number; frames: number }> {
  // Restarts the browser's measurement, so that it counts the processor time of the page's thread instead of the
  // elapsed time. Otherwise, other work on this machine would distort the result.
  await cdp.send('Performance.disable')
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })
  const scriptMs = async () => {
    const { metrics } = await cdp.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000
  }
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x = 0, y = 0) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x, y }] })
  const countFrames = () => phone.evaluate(() => drawnFrames)
  await touch('touchStart', 195, 400)
  const [before, firstFrame] = [await scriptMs(), await countFrames()]
  for (let step = 0; step < 180; step += 1) {
    await touch('touchMove', 195 + Math.sin(step / 20) * 150, 400 + Math.cos(step / 25) * 150)
    await phone.waitForTimeout(12)
  }
  const frames = (await countFrames()) - firstFrame
  const perFrameMs = ((await scriptMs()) - before) / frames
  await touch('touchEnd')
  return { perFrameMs, frames }
}
