import type { Browser, Page } from '@playwright/test'
import type { MapPage } from '../e2e/map_page/main'
import { serveMapPage } from '../e2e/map_page/serve'
import type { MapController } from '../src/map_sdk/map_controller'
import { openPhone, type Phone, print } from './phone'

declare const page: MapPage
declare let map: MapController

/** A map as full as a club's after some years, moved by a thumb; and what stays in memory of maps that were closed. */
export async function benchMap(browser: Browser, port: number, cloudUrl: string): Promise<void> {
  const server = await serveMapPage(port, cloudUrl)
  const phone = await openPhone(browser)
  await emptyDrawingCalls(phone.page)
  await phone.page.goto(server.url)
  await phone.page.evaluate(async () => {
    Object.assign(globalThis, { map: await page.open() })
    page.fillToTheBrim(map)
  })
  await phone.page.waitForTimeout(4000)
  // The browser translates the code while it first runs.
  await pan(phone)
  for (const zoom of [13, 15]) {
    await phone.page.evaluate(zoom => map.view.moveCamera({ zoom }), zoom)
    await phone.page.waitForTimeout(2000)
    const { ms, frames } = await pan(phone)
    print(`Map: own work in a frame while panned at zoom ${zoom}`, `${ms.toFixed(1)} ms (${frames} frames)`)
  }
  await phone.page.evaluate(() => page.close())

  const heapMib = async () => {
    await phone.cdp.send('HeapProfiler.collectGarbage')
    return (await phone.cdp.send('Runtime.getHeapUsage')).usedSize / 1024 ** 2
  }
  const openAndClose = () =>
    phone.page.evaluate(async () => {
      page.fill(await page.open())
      await new Promise(resolve => setTimeout(resolve, 300))
      page.close()
    })
  await openAndClose()
  const afterOne = await heapMib()
  for (let round = 1; round < 10; round += 1) await openAndClose()
  const more = (await heapMib()) - afterOne
  print('Map: heap after ten maps, more than after one', `${Math.max(0, more).toFixed(1)} MiB`)
  await phone.page.context().close()
  await server.close()
}

/** Phones have a chip for these. Here the processor would have to do them, which tells nothing. */
async function emptyDrawingCalls(phone: Page): Promise<void> {
  await phone.addInitScript(() => {
    Object.assign(WebGL2RenderingContext.prototype, { drawElements() {}, drawArrays() {}, clear() {} })
  })
}

/** A thumb goes to and fro for three seconds. */
async function pan({ page: phone, cdp }: Phone): Promise<{ ms: number; frames: number }> {
  // Time of the page's own thread, so that other work on this machine doesn't count.
  await cdp.send('Performance.disable')
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })
  const scriptMs = async () => {
    const { metrics } = await cdp.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000
  }
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x = 0, y = 0) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x, y }] })
  const framesOf = () => phone.evaluate(() => page.frames)
  await touch('touchStart', 195, 400)
  const [before, firstFrame] = [await scriptMs(), await framesOf()]
  for (let step = 0; step < 180; step += 1) {
    await touch('touchMove', 195 + Math.sin(step / 20) * 150, 400 + Math.cos(step / 25) * 150)
    await phone.waitForTimeout(12)
  }
  const frames = (await framesOf()) - firstFrame
  const ms = ((await scriptMs()) - before) / frames
  await touch('touchEnd')
  return { ms, frames }
}
