import type { Page } from '@playwright/test'
import type { MapPage } from '../kit/map_page/main'
import { accounts } from '../local_cloud/accounts'
import type { MapController } from '../src/map_sdk/map_controller'
import { openPhone, type Phone, type Stand, signIn } from './phone'
import { mib, ms, print, printHeading } from './report'

declare const page: MapPage
declare let map: MapController
/** How many the browser has drawn. */
declare let drawnFrames: number

/** A map as full as a club's after some years, moved by a thumb; and what stays in memory of maps that were closed. */
export async function benchMap(stand: Stand): Promise<void> {
  const phone = await openPhone(stand)
  await emptyDrawingCalls(phone.page)
  await phone.page.goto(`${stand.kit.url}/map_page/index.html`)
  await phone.page.evaluate(async () => {
    Object.assign(globalThis, { map: await page.open() })
    page.fillToTheBrim(map)
  })
  await phone.page.waitForTimeout(4000)
  printHeading('Map', 'own work', 'frames')
  // The browser translates the code while it first runs.
  await pan(phone)
  for (const zoom of [13, 15]) {
    await phone.page.evaluate(zoom => map.view.moveCamera({ zoom }), zoom)
    await phone.page.waitForTimeout(2000)
    const { perFrameMs, frames } = await pan(phone)
    print(`a frame while panned at zoom ${zoom}`, ms(perFrameMs), String(frames))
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
  const more = (await heapBytes()) - afterOne
  print('memory kept by nine more maps, all closed', mib(Math.max(0, more)))
  await phone.page.context().close()
  await benchMarkers(stand)
}

/** The map's page with sixty devices alone, and with two thousand markers among them. */
async function benchMarkers(stand: Stand): Promise<void> {
  printHeading('Map of the app', 'own work', 'frames')
  for (const markers of [0, 2000]) {
    const { email } = accounts.ranch
    await stand.cloud.control('POST', 'markers', { email, count: markers })
    const phone = await openPhone(stand)
    await emptyDrawingCalls(phone.page)
    await signIn(phone, stand)
    await phone.page.getByTestId('camera_map_tab').tap()
    await phone.page.getByTestId('cameraMap_add_marker_btn').waitFor()
    await phone.page.waitForTimeout(6000)
    await pan(phone)
    const { perFrameMs, frames } = await pan(phone)
    print(`a frame while panned with ${markers} markers`, ms(perFrameMs), String(frames))
    await phone.page.context().close()
  }
}

/** Phones have a chip for these. Here the processor would have to do them, which tells nothing. */
async function emptyDrawingCalls(phone: Page): Promise<void> {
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

/** A thumb goes to and fro for three seconds. */
async function pan({ page: phone, cdp }: Phone): Promise<{ perFrameMs: number; frames: number }> {
  // Time of the page's own thread, so that other work on this machine doesn't count.
  await cdp.send('Performance.disable')
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })
  const scriptMs = async () => {
    const { metrics } = await cdp.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000
  }
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x = 0, y = 0) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x, y }] })
  const framesOf = () => phone.evaluate(() => drawnFrames)
  await touch('touchStart', 195, 400)
  const [before, firstFrame] = [await scriptMs(), await framesOf()]
  for (let step = 0; step < 180; step += 1) {
    await touch('touchMove', 195 + Math.sin(step / 20) * 150, 400 + Math.cos(step / 25) * 150)
    await phone.waitForTimeout(12)
  }
  const frames = (await framesOf()) - firstFrame
  const perFrameMs = ((await scriptMs()) - before) / frames
  await touch('touchEnd')
  return { perFrameMs, frames }
}
