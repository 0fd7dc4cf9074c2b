import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { carry, middleOf } from './fingers'

const list = (page: Page) => page.getByTestId('camerasPage-list-container')
const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

/** From top to bottom, what the user sees now. */
const inSight = (page: Page, what: RegExp) =>
  page.getByTestId(what).evaluateAll(items =>
    items
      .map(item => ({ top: item.getBoundingClientRect().top, name: item.dataset.testid?.split('|')[1] ?? '' }))
      .filter(({ top }) => top > 0 && top < innerHeight)
      .sort((a, b) => a.top - b.top)
      .map(({ name }) => name),
  )
const cards = /^deviceList_device_card/
const headers = /^deviceList_group_header/

async function chooseGroups(page: Page): Promise<void> {
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
}

test.describe('on a slow phone', () => {
  // The flags may come too late there, and the app starts without them.
  test.use({ expectedErrors: [/timed out after 6 seconds/] })

  test('sixty devices are sorted by finger, over several screens', async ({ page }) => {
    await signIn(page, accounts.ranch)
    await expect(card(page, 'Beaver Dam')).toBeVisible()
    const browser = await page.context().newCDPSession(page)
    await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

    const from = await middleOf(card(page, 'Beaver Dam'))
    const isFar = () => expect.poll(() => list(page).evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(2500)
    await carry(page, from, [0, 780 - from[1]], isFar)
    await expect
      .poll(async () => (await cloud.requests()).filter(path => path.includes('ordered-devices')))
      .toHaveLength(1)
    await expect(card(page, 'Beaver Dam')).toBeInViewport()
    await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })
    await page.reload()
    await list(page).evaluate(element => element.scrollTo(0, 0))
    await expect
      .poll(async () => (await inSight(page, cards)).slice(0, 2))
      .toEqual(['Creek Crossing', 'Low Water Bridge'])
  })
})

test('a group goes to another place, and its devices with it', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await chooseGroups(page)
  const creek = page.getByTestId('deviceList_group_header|Creek Bottom (7)')
  // Folded up, the groups lie 48 px apart.
  await carry(page, await middleOf(creek), [0, 100])
  await expect.poll(async () => (await cloud.requests()).some(path => path.includes('ordered-groups'))).toBe(true)
  await list(page).evaluate(element => element.scrollTo(0, 0))
  await expect.poll(async () => (await inSight(page, headers))[0]).toBe('North Ridge (9)')
  await expect.poll(async () => (await inSight(page, cards))[0]).toBe('Big Oak Stand')
})

test('the old order comes back when the cloud refuses the new one', async ({ page }) => {
  await signIn(page, accounts.ranch)
  // The offer above the list comes last.
  await expect(page.getByRole('button', { name: 'Accept' })).toBeVisible()
  await list(page).evaluate(element => element.scrollTo(0, 600))
  const taken = card(page, 'Old Mill Spring')
  await expect(taken).toBeInViewport()
  const former = await inSight(page, cards)
  await cloud.break({ match: 'ordered-', status: 500, delayMs: 2000 })
  await carry(page, await middleOf(taken), [0, 150])
  // The finger moved the card, not the list, or hardly: near the edge it scrolls a little.
  expect(await list(page).evaluate(({ scrollTop }) => Math.abs(scrollTop - 600))).toBeLessThan(60)
  await expect.poll(() => inSight(page, cards)).not.toEqual(former)
  await expect(page.getByText('back in the old one')).toBeVisible()
  expect(await inSight(page, cards)).toEqual(former)
})

test('without dragging, a device moves by its menu', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByRole('button', { name: 'Move Cabin Trail' }).focus()
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem', { name: 'To the bottom' }).press('Enter')
  await expect.poll(() => inSight(page, cards)).toEqual(['Pine Hollow', 'Beaver Pond', 'Cabin Trail'])
})

test('a group is made, filled, renamed and deleted', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByRole('button', { name: 'Account' }).tap()
  await page.getByTestId('account_my_groups').tap()
  const name = page.getByLabel('New group')
  await name.fill('Cabin')
  await expect(page.getByText('You have a group with this name')).toBeVisible()
  await name.fill(' Lake ')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()

  await page.getByRole('button', { name: 'Choose devices' }).tap()
  await page.getByLabel('Beaver Pond').check()
  await cloud.break({ match: 'POST /api/v1/device-management/group/', status: 400 })
  // With large text the dialog reaches down to where messages usually stand.
  const largeText = await page.addStyleTag({ content: 'html { font-size: 190% }' })
  const save = page.getByRole('button', { name: 'Save' })
  await save.tap()
  // What was chosen is still there, for another try.
  await expect(async () => {
    const message = await page.getByText('Try again').boundingBox()
    const button = await save.boundingBox()
    expect((message?.y ?? 0) + (message?.height ?? 0)).toBeLessThanOrEqual(button?.y ?? 0)
  }).toPass()
  await largeText.evaluate(style => (style as Element).remove())
  await cloud.mend()
  await expect(page.getByLabel('Beaver Pond')).toBeChecked()
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByRole('button', { name: 'Remove Beaver Pond' })).toBeVisible()
  await page.getByLabel('Group name').fill('Water')
  await page.getByRole('button', { name: 'Back' }).tap()
  await expect(page.getByRole('button', { name: 'Edit Water' })).toContainText('1 device')

  await page.getByRole('button', { name: 'Delete Water' }).tap()
  await page.getByRole('button', { name: 'Delete', exact: true }).tap()
  await expect(page.getByRole('button', { name: 'Edit Water' })).toHaveCount(0)
})

test('an offer is accepted, and a shared device given up again', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByRole('button', { name: 'Accept' }).tap()
  await expect(page.getByTestId(/^deviceList_invite/)).toHaveCount(0)
  const bottom = () => list(page).evaluate(element => element.scrollTo(0, element.scrollHeight))
  await expect(async () => {
    await bottom()
    await expect(card(page, 'Mercer Saltlick')).toBeVisible({ timeout: 500 })
  }).toPass()
  // What is new stands open.
  await page.getByRole('button', { name: 'Remove Mercer Saltlick' }).tap()
  await page.getByRole('button', { name: 'Remove', exact: true }).tap()
  await expect(page.getByText('no longer shared with you')).toBeVisible()
  await expect(card(page, 'Mercer Saltlick')).toHaveCount(0)
})
