import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { choose, openSettings } from './device_settings'

// Two people look after the same cameras, and lines are bad: what each has changed holds, and nothing else changes.

const rows = {
  clock: 'settings-time-format',
  temperature: 'settings-temperature',
  frequency: 'settings-upload-frequency',
  burst: 'settings-photo-burst',
} as const
type Row = keyof typeof rows

const turns: readonly (readonly [mine: readonly [Row, string], hers: readonly [Row, string]])[] = [
  [
    ['clock', '24 hours'],
    ['frequency', 'Every hour'],
  ],
  [
    ['temperature', 'Celsius'],
    ['burst', '2 photos'],
  ],
  [
    ['clock', '12 hours'],
    ['frequency', 'Once a day'],
  ],
  [
    ['temperature', 'Fahrenheit'],
    ['burst', '3 photos'],
  ],
  [
    ['clock', '24 hours'],
    ['frequency', 'Twice a day'],
  ],
  [
    ['temperature', 'Celsius'],
    ['burst', '1 photo'],
  ],
  [
    ['frequency', 'Right away'],
    ['clock', '12 hours'],
  ],
  [
    ['burst', '2 photos'],
    ['temperature', 'Fahrenheit'],
  ],
  [
    ['frequency', 'Every hour'],
    ['clock', '24 hours'],
  ],
  [
    ['burst', '3 photos'],
    ['temperature', 'Celsius'],
  ],
]

async function change(page: Page, [row, value]: readonly [Row, string]): Promise<void> {
  const sent = page.waitForResponse(response => response.request().method() === 'PUT')
  await choose(page, rows[row], value)
  await sent
  await expect(page.getByTestId(rows[row])).not.toHaveAttribute('aria-busy')
}

async function expectSet(page: Page, name: string, values: Readonly<Partial<Record<Row, string>>>): Promise<void> {
  await openApp(page)
  await openSettings(page, name)
  for (const [row, value] of Object.entries(values))
    await expect(page.getByTestId(rows[row as Row])).toContainText(value)
}

test('two phones change the same cameras in turn, and all of it holds', async ({ page, browser, localCloud }) => {
  test.slow()
  await cloud.setFlag('settings_transfer', true)
  const otherPhone = await browser.newContext()
  await otherPhone.addInitScript(urls => Object.assign(globalThis, { localCloudOfPage: urls }), {
    url: localCloud.url,
    mediaUrl: localCloud.mediaUrl,
  })
  const hers = await otherPhone.newPage()
  for (const phone of [page, hers]) {
    await signIn(phone, accounts.cabin)
    await openSettings(phone, 'Pine Hollow')
  }
  for (const [one, other] of turns) {
    await change(page, one)
    await change(hers, other)
  }

  // The list of cameras is there before she changes one of them.
  await page.getByTestId(rows.clock).tap()
  await page.getByTestId('settings_multicam_toggle').check()
  await expect(page.getByRole('checkbox', { name: 'Cabin Trail' })).toBeVisible()
  await hers.goBack()
  await openSettings(hers, 'Cabin Trail')
  await change(hers, ['temperature', 'Celsius'])
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByText('was copied to')).toBeVisible()

  await expectSet(page, 'Pine Hollow', {
    clock: '24 hours',
    temperature: 'Celsius',
    frequency: 'Every hour',
    burst: '3 photos',
  })
  await expectSet(hers, 'Cabin Trail', { clock: '24 hours', temperature: 'Celsius', frequency: 'Right away' })
  await otherPhone.close()
})

test('what a bad line holds back goes out by itself, also after the app was closed', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId(rows.clock)).toContainText('12 hours')
  await cloud.break({ match: 'devices/', line: 'cut' })
  await choose(page, rows.clock, '24 hours')
  await expect(page.getByTestId(rows.clock)).toContainText('Not sent yet')
  await expect(page.getByTestId(rows.clock)).toContainText('24 hours')
  await page.goto('about:blank')
  await cloud.mend()
  const sent = page.waitForResponse(response => response.request().method() === 'PUT' && response.ok())
  await openApp(page)
  await sent
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId(rows.clock)).toContainText('24 hours')
  await expect(page.getByTestId(rows.clock)).not.toContainText('Not sent yet')
})

test('a change whose answer is lost is there once, and the user reads so', async ({ page }) => {
  await cloud.setPace(3000)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT /api/v1/device-management/devices/', line: 'lost', times: 2 })
  await choose(page, rows.clock, '24 hours')
  await expect(page.getByTestId(rows.clock)).toContainText('Waiting for the camera')
  await page.getByTestId('settings-erase-button').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByTestId('settings-erase-button')).toHaveText('Waiting')
  const changes = (await cloud.requests()).filter(request =>
    request.startsWith('PUT /api/v1/device-management/devices/'),
  )
  expect(changes).toHaveLength(2)
})

test('who copies before the cameras have come is asked once they are there', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'POST /api/v2/device-management/devices/settings', delayMs: 1500, times: 1 })
  await page.getByTestId(rows.clock).tap()
  await page.getByRole('radio', { name: '24 hours' }).check()
  await page.getByTestId('settings_multicam_toggle').check()
  await page.getByRole('button', { name: 'Save' }).tap()
  await page.getByRole('dialog', { name: 'Copy “Clock”?' }).getByRole('button', { name: 'Copy' }).tap()
  await expect(page.getByText('“Clock” was copied to 2 cameras.')).toBeVisible()
})
