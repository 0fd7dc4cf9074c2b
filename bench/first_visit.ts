import type { Browser } from '@playwright/test'
import { firstPaint, kib, median, openPhone, print } from './phone'

const rounds = 5

/** What someone waits for who opens the app for the first time, beside a page that holds nothing but React. */
export async function benchFirstVisit(browser: Browser, appUrl: string, bareUrl: string): Promise<void> {
  const bare: number[] = []
  const app: { paint: number; page: number; blocked: number; bytes: number }[] = []
  for (let round = 0; round < rounds; round++) {
    const barePhone = await openPhone(browser)
    await barePhone.page.goto(bareUrl)
    bare.push(await firstPaint(barePhone.page))
    await barePhone.page.context().close()

    const phone = await openPhone(browser)
    await phone.page.goto(appUrl)
    const paint = await firstPaint(phone.page)
    await phone.page.locator('#launch').waitFor({ state: 'detached' })
    const page = await phone.page.evaluate(() => Math.round(performance.now()))
    const bytes = await phone.scriptBytes()
    const blocked = (await phone.longTasks()).reduce((sum, task) => sum + task - 50, 0)
    app.push({ paint, page, blocked, bytes })
    await phone.page.context().close()
  }
  print('First visit: script sent', kib(median(app.map(each => each.bytes))))
  print('First visit: first paint', `${median(app.map(each => each.paint))} ms`)
  print('  a bare React page paints after', `${median(bare)} ms`)
  print('First visit: first page there', `${median(app.map(each => each.page))} ms`)
  print('First visit: main thread blocked', `${median(app.map(each => each.blocked))} ms`)
}
