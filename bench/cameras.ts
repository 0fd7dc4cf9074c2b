import type { Browser, Page } from '@playwright/test'
import { accounts, password } from '../local_cloud/accounts'
import { median, openPhone, type Phone, print } from './phone'

const rounds = 5
const cards = '[data-testid^="deviceList_device_card"]'

/** How the list of sixty devices scrolls under a finger, and how soon it is there when the app opens again. */
export async function benchCameras(browser: Browser, appUrl: string): Promise<void> {
  const phone = await openPhone(browser)
  const { page } = phone
  await signIn(page, appUrl)
  await page.waitForTimeout(3000)
  await phone.longTasks()
  await scrollThrough(phone, async () => {})
  const tasks = await phone.longTasks()
  const { seen, most } = await countCards(phone)
  print('Cameras: devices scrolled past', `${seen}`)
  print('Cameras: tasks over 50 ms while scrolling', tasks.length === 0 ? 'none' : `${tasks.join(', ')} ms`)
  print('Cameras: most cards in the page at once', `${most}`)

  // Asked of the page itself: what this side sees comes late when the processor is slow.
  await page.addInitScript(selector => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector(selector)) return
      performance.mark('first card')
      observer.disconnect()
    }).observe(document, { childList: true, subtree: true })
  }, cards)
  const starts: number[] = []
  for (let round = 0; round < rounds; round++) {
    await page.reload({ waitUntil: 'commit' })
    await page.locator(cards).first().waitFor()
    starts.push(await page.evaluate(() => Math.round(performance.getEntriesByName('first card')[0]?.startTime ?? 0)))
    await page.waitForTimeout(1500)
  }
  print('Cameras: first card after a reload', `${median(starts)} ms`)
  await page.context().close()
}

async function signIn(page: Page, appUrl: string): Promise<void> {
  await page.goto(appUrl)
  await page.getByTestId('login-button').tap()
  await page.getByLabel('E-mail').fill(accounts.ranch.email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Log in' }).last().tap()
  await page.locator(cards).first().waitFor()
}

/** From top to bottom and back in flicks. */
async function scrollThrough(phone: Phone, look: () => Promise<void>): Promise<void> {
  for (const direction of [-1, 1]) {
    for (let times = 0; times < 16; times++) {
      await flick(phone, direction)
      await look()
    }
  }
}

/** In a round of its own: looking into the page takes the phone longer than scrolling. */
async function countCards(phone: Phone): Promise<{ seen: number; most: number }> {
  const names = new Set<string>()
  let most = 0
  await scrollThrough(phone, async () => {
    const shown = await phone.page.locator(cards).evaluateAll(all => all.map(card => card.getAttribute('data-testid')))
    for (const name of shown) names.add(name ?? '')
    most = Math.max(most, shown.length)
  })
  return { seen: names.size, most }
}

/** A finger that draws the list along and lets go while it moves. */
async function flick({ page, cdp }: Phone, direction: number): Promise<void> {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  const from = direction < 0 ? 650 : 250
  await touch('touchStart', from)
  for (let px = 20; px <= 400; px += 20) await touch('touchMove', from + direction * px)
  await touch('touchEnd')
  await page.waitForTimeout(150)
}
