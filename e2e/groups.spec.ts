import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { dragAndDrop, middleOf, waitUntilScrollEnds } from './touch'

const list = (page: Page) => page.getByTestId('camerasPage-list-container')
const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

const visibleNames = (page: Page, what: RegExp) =>
  page.getByTestId(what).evaluateAll(items =>
    items
      .map(item => ({ top: item.getBoundingClientRect().top, name: item.dataset.testid?.split('|')[1] ?? '' }))
      .filter(({ top }) => top > 0 && top < innerHeight)
      .sort((a, b) => a.top - b.top)
      .map(({ name }) => name),
  )
const cards = /^deviceList_device_card/
const headers = /^deviceList_group_header/

/**
 * Signs in a user with sixty devices. Waits for the share offer, which loads last and moves the list, and until the list
 * reacts again.
 */
async function signInWithManyDevices(page: Page): Promise<void> {
  await signIn(page, accounts.ranch)
  await page.getByRole('button', { name: 'Accept' }).hover()
}

async function chooseGroups(page: Page): Promise<void> {
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
}

test.describe('on a slow phone', () => {
  // On a slow phone, the request for the feature flags may time out. The app then logs an error and starts without
  // them.
  test.use({ expectedErrors: [/timed out after 6 seconds/] })

  test('moves a device across several screens by drag and drop', async ({ page }) => {
    await signInWithManyDevices(page)
    const browser = await page.context().newCDPSession(page)
    await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

    const from = await middleOf(card(page, 'Beaver Dam'))
    const hasScrolledFar = () =>
      expect.poll(() => list(page).evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(2500)
    await dragAndDrop(page, from, [0, 780 - from[1]], hasScrolledFar)
    await expect
      .poll(async () => (await cloud.requests()).filter(path => path.includes('ordered-devices')))
      .toHaveLength(1)
    await expect(card(page, 'Beaver Dam')).toBeInViewport({ ratio: 0.99 })
    await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })
    await page.reload()
    await list(page).evaluate(element => element.scrollTo(0, 0))
    await expect
      .poll(async () => (await visibleNames(page, cards)).slice(0, 2))
      .toEqual(['Creek Crossing', 'Low Water Bridge'])
  })
})

test('moves a group together with its devices', async ({ page }) => {
  await signInWithManyDevices(page)
  await chooseGroups(page)
  const creek = page.getByTestId('deviceList_group_header|Creek Bottom (7)')
  // While a group is dragged, all groups are collapsed and 48 px apart, so 100 px move it by two places.
  await dragAndDrop(page, await middleOf(creek), [0, 100])
  await expect.poll(async () => (await cloud.requests()).some(path => path.includes('ordered-groups'))).toBe(true)
  await list(page).evaluate(element => element.scrollTo(0, 0))
  await expect.poll(async () => (await visibleNames(page, headers))[0]).toBe('North Ridge (9)')
  await expect.poll(async () => (await visibleNames(page, cards))[0]).toBe('Big Oak Stand')
})

test('restores the order of the devices if the server refuses the new one', async ({ page }) => {
  await signInWithManyDevices(page)
  await list(page).evaluate(element => element.scrollTo(0, 600))
  // A touch right after that would only stop the scrolling.
  await waitUntilScrollEnds(list(page))
  const draggedCard = card(page, 'Old Mill Spring')
  await expect(draggedCard).toBeInViewport()
  const initialOrder = await visibleNames(page, cards)
  await cloud.break({ match: 'ordered-', status: 500, delayMs: 2000 })
  await dragAndDrop(page, await middleOf(draggedCard), [0, 150])
  // The drag moved the card, not the list, apart from a little scrolling near the edge.
  expect(await list(page).evaluate(({ scrollTop }) => Math.abs(scrollTop - 600))).toBeLessThan(60)
  await expect.poll(() => visibleNames(page, cards)).not.toEqual(initialOrder)
  await expect(page.getByText('back in the old one')).toBeVisible()
  expect(await visibleNames(page, cards)).toEqual(initialOrder)
})

test('moves a device from a menu, without dragging', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByRole('button', { name: 'Move Cabin Trail' }).focus()
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem', { name: 'To the bottom' }).press('Enter')
  await expect.poll(() => visibleNames(page, cards)).toEqual(['Pine Hollow', 'Beaver Pond', 'Cabin Trail'])
})

test('creates, fills, renames and deletes a group', async ({ page }) => {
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
  // With large text the dialog covers the place where messages usually appear.
  const largeText = await page.addStyleTag({ content: 'html { font-size: 190% }' })
  const save = page.getByRole('button', { name: 'Save' })
  await save.tap()
  // The selection is still there for a retry, and the message doesn't cover the button.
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

  // A name that isn't added yet doesn't get lost.
  await name.fill('Pond')
  await page.getByRole('button', { name: 'Back' }).tap()
  await page.getByRole('dialog', { name: 'Save your changes?' }).getByRole('button', { name: 'Save' }).tap()
  await page.getByTestId('account_my_groups').tap()
  await expect(page.getByRole('button', { name: 'Edit Pond' })).toBeVisible()
})

test('accepts a share offer, and removes the shared device again', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByRole('button', { name: 'Accept' }).tap()
  await expect(page.getByTestId(/^deviceList_invite/)).toHaveCount(0)
  const bottom = () => list(page).evaluate(element => element.scrollTo(0, element.scrollHeight))
  await expect(async () => {
    await bottom()
    await expect(card(page, 'Mercer Saltlick')).toBeVisible({ timeout: 500 })
  }).toPass()
  // The card of a new device is already expanded, so its button can be tapped directly.
  await page.getByRole('button', { name: 'Remove Mercer Saltlick' }).tap()
  await page.getByRole('button', { name: 'Remove', exact: true }).tap()
  await expect(page.getByText('no longer shared with you')).toBeVisible()
  await expect(card(page, 'Mercer Saltlick')).toHaveCount(0)
})
