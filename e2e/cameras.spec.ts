/*
 * Checks the camera list: its views and groups, the layout of its cards, its behavior during
 * outages, and demo mode. Tests find a card by the device name in its test ID, or count all cards
 * by the common prefix. Reloading the page stands for a restart of the app, after which only
 * stored data is left. Outages begin with cloud.break, either before sign-in, when nothing is
 * cached yet, or after the list has been shown.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { drag } from './touch'

const cards = /^deviceList_device_card/
const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)
const list = (page: Page) => page.getByTestId('camerasPage-list-container')

async function chooseView(page: Page, name: string): Promise<void> {
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name, exact: true }).tap()
}

test('shows sixty devices with their status, as a list and in groups', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await expect(card(page, 'Creek Crossing')).toBeVisible()
  await expect(page.getByTestId('deviceList_main_battery_Low Water Bridge|5%')).toHaveAccessibleName('Battery low')
  // The list puts only a part of its sixty cards into the page. count doesn't wait, so a card has
  // to be visible before this line.
  expect(await page.getByTestId(cards).count()).toBeLessThan(20)

  await chooseView(page, 'List in groups')
  const group = page.getByTestId(/^deviceList_group_header\|Creek Bottom/)
  await group.tap()
  await expect(card(page, 'Creek Crossing')).toHaveCount(0)
  await page.reload()
  // The group was collapsed before the reload, so this state must have been stored.
  await expect(group).toHaveAttribute('aria-expanded', 'false')

  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await expect(page.getByTestId(/^deviceList_group_header/)).toHaveCount(1)
  await card(page, 'Oak Flat Feeder Cam').tap()
  await expect(list(page)).toBeHidden()
  await page.goBack()
  await expect(card(page, 'Oak Flat Feeder Cam')).toBeVisible()
})

test('gives the cards the room they need when the phone is turned and when the text size changes', async ({ page }) => {
  await signIn(page, accounts.cabin)
  const gapsPx = () =>
    page.getByRole('article').evaluateAll(cards => {
      // Sorts by position on the screen, because the order of the elements in the page may differ
      // from it.
      const boxes = cards.map(each => each.getBoundingClientRect()).sort((one, other) => one.top - other.top)
      // Without the first box, each index points to the card above. If one card ends at 180 and
      // the next starts at 188, the gap is 8. Overlapping cards give a negative number.
      return boxes.slice(1).map(({ top }, index) => Math.round(top - (boxes[index]?.bottom ?? 0)))
    })
  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  for (const [width, height] of [
    [844, 390],
    [320, 640],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    await page.waitForTimeout(300)
    // The set merges equal gaps, so it equals {8} only if every gap is 8 pixels. A list without
    // gaps fails too.
    expect(new Set(await gapsPx())).toEqual(new Set([8]))
  }
  await page.getByTestId('deviceList_collapse|Cabin Trail').tap()

  // boundingBox returns null while an element isn't visible. The zeros let polling go on instead
  // of throwing an error.
  const boxOf = async (element: Locator) => (await element.boundingBox()) ?? { y: 0, height: 0 }
  const heightPx = async () => (await boxOf(card(page, 'Cabin Trail'))).height
  const before = await heightPx()
  await page.addStyleTag({ content: 'html { font-size: 190% }' })
  // Not all of a card needs to grow with the text, so the limit is below 1.9: a card of 80 pixels
  // must become higher than 120.
  await expect.poll(heightPx).toBeGreaterThan(before * 1.5)
  // The arrow that expands a card must not move in it. Otherwise, a second tap would hit one of the card's buttons.
  const arrow = page.getByTestId(/^deviceList_(expand|collapse)\|Cabin Trail$/)
  // Measured from the top of the card, so that scrolling the list doesn't change the result.
  const arrowPx = async () => (await boxOf(arrow)).y - (await boxOf(card(page, 'Cabin Trail'))).y
  const arrowBefore = await arrowPx()
  await arrow.tap()
  await expect(arrow).toHaveAttribute('aria-expanded', 'true')
  // With zero digits, toBeCloseTo accepts a difference of less than half a pixel.
  expect(await arrowPx()).toBeCloseTo(arrowBefore, 0)
})

test.describe('when the server fails', () => {
  test.use({ expectedErrors: [/Failed to (refresh data|get group loader|fetch)/] })

  test('keeps the list of cameras, also after a restart', async ({ page }) => {
    await signIn(page, accounts.ranch)
    await expect(card(page, 'Creek Crossing')).toBeVisible()
    await cloud.break({ match: 'POST /api/v2/device-management/devices', status: 500 })
    // Pulls the list down by 200 pixels to refresh it.
    await drag(page, [195, 200], [0, 200])
    await expect(page.getByText('couldn’t be refreshed')).toBeVisible()
    await expect(card(page, 'Creek Crossing')).toBeVisible()

    // Now requests get no answer instead of an error, so the restarted app must show its stored
    // cameras without waiting for the server.
    await cloud.break({ match: '/device-management/', line: 'hang' })
    await page.reload()
    await expect(card(page, 'Creek Crossing')).toBeVisible()
  })

  test('offers a retry if there are no cached cameras', async ({ page }) => {
    // Must come before the sign-in, otherwise the list would load and be cached.
    await cloud.break({ match: 'POST /api/v2/device-management/devices', status: 500 })
    await signIn(page, accounts.cabin)
    await page.getByRole('button', { name: 'Try again' }).waitFor()
    await cloud.mend()
    await page.getByRole('button', { name: 'Try again' }).tap()
    await expect(page.getByTestId(cards)).toHaveCount(3)
  })

  test('reloads the list when the connection is back', async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(card(page, 'Pine Hollow')).toContainText('Battery nearly empty')
    await cloud.break({ match: '', line: 'cut' })
    await drag(page, [195, 200], [0, 200])
    await expect(page.getByText('couldn’t be refreshed')).toBeVisible()
    const countRequests = async () =>
      (await cloud.requests()).filter(each => each.endsWith('/device-management/devices')).length
    // Counted while the connection is still cut. The test touches nothing after mending it, so any
    // further request comes from the app itself.
    const before = await countRequests()
    await cloud.mend()
    await expect.poll(countRequests).toBeGreaterThan(before)
  })
})

test('shows two cameras and detected animals in demo mode, and removes them afterwards', async ({ page }) => {
  await openApp(page)
  await page.getByTestId('login-demo').tap()
  await expect(page.getByTestId(cards)).toHaveCount(2)
  await page.getByTestId('gallery_tab').tap()
  // nth counts from zero, so this opens the third item.
  await page
    .getByTestId(/^gallery_page_media_item\|/)
    .nth(2)
    .getByRole('button')
    .first()
    .tap()
  await page.getByRole('button', { name: 'Show animals' }).tap()
  await expect(page.getByText('Whitetail Doe', { exact: true }).first()).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: 'Leave demo' }).tap()
  await signIn(page, accounts.cabin)
  await expect(page.getByTestId(cards)).toHaveCount(3)
  // The count alone wouldn't tell whose cameras are listed, so a demo camera is also looked up by
  // name.
  await expect(card(page, 'SOUTH LEVY')).toHaveCount(0)
})
