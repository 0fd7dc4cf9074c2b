import type { Page, Request } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, test } from './app'

const list = (page: Page) => page.getByTestId('camerasPage-list-container')

async function openSettings(page: Page, name: string): Promise<void> {
  const unfold = page.getByTestId(`deviceList_expand|${name}`)
  await list(page).locator('article').first().waitFor()
  // Only the cards near the screen are in the page.
  await expect(async () => {
    if (await unfold.count()) return
    await list(page).evaluate(scroller => scroller.scrollBy(0, 500))
    expect(await unfold.count()).toBe(1)
  }).toPass({ intervals: [50] })
  const entry = page.getByTestId(`deviceList_settings|${name}`)
  // A card stays as the user has left it.
  if (!(await entry.isVisible())) await unfold.tap()
  await entry.tap()
  await expect(page.getByTestId('settings_device_name')).toBeVisible()
}

/** What is sent to devices from now on. */
function changesOf(page: Page): { path: string; body: Record<string, unknown> }[] {
  const changes: { path: string; body: Record<string, unknown> }[] = []
  page.on('request', (request: Request) => {
    const { pathname } = new URL(request.url())
    if (request.method() !== 'PUT' || !/\/devices\/(.*\/)?(settings|sync)$/.test(pathname)) return
    changes.push({ path: pathname, body: request.postDataJSON() })
  })
  return changes
}

async function choose(page: Page, row: string, option: string): Promise<void> {
  await page.getByTestId(row).tap()
  await page.getByRole('radio', { name: option, exact: true }).check()
  await page.getByRole('button', { name: 'Save' }).tap()
}

test('a change is sent at once and waits for the camera; looking sends nothing', async ({ page }) => {
  const changes = changesOf(page)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await page.goBack()
  await expect(list(page)).toBeVisible()
  expect(changes).toEqual([])

  await openSettings(page, 'Pine Hollow')
  const clock = page.getByTestId('settings-time-format')
  await choose(page, 'settings-time-format', '24 hours')
  await expect(clock).toContainText('Waiting for the camera')
  await expect(clock).not.toContainText('Waiting for the camera')
  await expect(clock).toContainText('24 hours')
  expect(changes).toHaveLength(1)
  expect(changes[0]?.body).toMatchObject({ status: 'Pending', settings: { timeFormat: '24H', mode: 'image' } })

  await page.getByTestId('settings-erase-button').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByTestId('settings-erase-button')).toHaveText('Waiting')
  await page.getByLabel('Information bar').tap()
  await expect.poll(() => changes.length).toBe(3)
  const erasing = changes.map(({ body }) => (body.settings as Record<string, unknown>).sdFormatRequired)
  expect(erasing).toEqual([undefined, true, undefined])
})

test('what is typed last is saved when the user goes back', async ({ page }) => {
  const changes = changesOf(page)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await page.getByTestId('settings_longitude').fill('-89.5')
  await page.getByRole('button', { name: 'Back' }).tap()
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId('settings_longitude')).toHaveValue('-89.500000')
  await page.getByTestId('settings_device_name').fill('old pine')
  await page.goBack()
  await expect(list(page).getByRole('heading', { name: 'OLD PINE' })).toBeVisible()
  expect(changes.map(({ body }) => (body as unknown as { actionType: string }[])[0]?.actionType)).toEqual([
    'Moved',
    'Renamed',
  ])
})

test('a refused change gives the old value back, and without a signal one can look', async ({ page, context }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT /api/v1/device-management/devices/', status: 500 })
  await choose(page, 'settings-time-format', '24 hours')
  await expect(page.getByText('Your change wasn’t saved. Try again.')).toBeVisible()
  await expect(page.getByTestId('settings-time-format')).toContainText('12 hours')
  await page.goBack()

  await context.setOffline(true)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByText('You can look at the settings')).toBeVisible()
  await expect(page.getByTestId('settings-time-format')).toBeDisabled()
})

test('a change arrives although the app is closed at once', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT', delayMs: 1000 })
  const sent = page.waitForRequest(request => request.method() === 'PUT')
  await choose(page, 'settings-time-format', '24 hours')
  await sent
  await page.goto('about:blank')
  await page.waitForTimeout(2000)
  await openApp(page)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId('settings-time-format')).toContainText('24 hours')
})

test('a value goes to other cameras, and the user learns which refuse it', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  const changes = changesOf(page)
  await signIn(page, accounts.ranch)
  await cloud.refuseSettings(['Beaver Dam', 'Sycamore Bend', 'Mud Slough'])
  await openSettings(page, 'Creek Crossing')
  await page.getByTestId('settings-time-format').tap()
  await page.getByRole('radio', { name: '24 hours' }).check()
  await page.getByTestId('settings_multicam_toggle').check()
  await page.getByRole('checkbox', { name: 'Low Water Bridge' }).uncheck()
  await page.getByRole('button', { name: 'Save' }).tap()
  const answer = page.getByRole('dialog', { name: '3 cameras didn’t take it' })
  await expect(answer.getByRole('listitem')).toHaveText(['Beaver Dam', 'Sycamore Bend', 'Mud Slough'])
  const copied = changes.find(({ path }) => path.includes('/v2/'))
  expect(Object.keys(copied?.body ?? {}).length).toBeGreaterThan(20)
})

test('a camera goes into groups, and is shared with whom the owner wants', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openSettings(page, 'Creek Crossing')
  const keep = () =>
    page
      .getByRole('dialog', { name: /^Discard/ })
      .getByRole('button', { name: 'Cancel' })
      .tap()
  // What can't be saved isn't thrown away without a word.
  await page.getByTestId('settings_device_name').fill('')
  await page.goBack()
  await keep()
  await page.getByTestId('settings_device_name').fill('CREEK CROSSING')
  await page.getByRole('tab', { name: 'Groups and sharing' }).tap()
  const feeders = page.getByRole('switch', { name: 'Feeders' })
  await feeders.tap()
  await expect(feeders).toBeChecked()
  await page.getByLabel('New group').fill('Deer camp')
  await page.getByRole('button', { name: 'Add' }).tap()
  await expect(page.getByRole('switch', { name: 'Deer camp' })).toBeChecked()

  await page.getByTestId('settings_share_more').tap()
  await page.getByLabel('Email').fill('nadia@example.com')
  await page.getByLabel('Email').press('Enter')
  await page.goBack()
  await keep()
  await page.getByRole('button', { name: 'nadia@example.com: Can look' }).tap()
  await page.getByRole('menuitem', { name: 'Can change' }).tap()
  await page.getByLabel('Email').fill('Dale@example.com')
  await expect(page.getByText('They see it already.')).toBeVisible()
  await page.getByLabel('Email').fill('')
  await cloud.break({ match: 'POST /api/v1/device-management/share/access/rights', status: 400 })
  await page.getByTestId('settings_share').tap()
  await expect(page.getByText('Not shared. Try again.')).toBeVisible()
  await cloud.mend()
  await page.getByTestId('settings_share').tap()
  await expect(page.getByRole('button', { name: 'Remove' })).toHaveCount(2)

  await page.getByRole('button', { name: 'Remove' }).first().tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(page.getByRole('button', { name: 'Remove' })).toHaveCount(1)
  await page.getByRole('button', { name: 'Remove' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(page.getByText('Only you see this device.')).toBeVisible()
})
