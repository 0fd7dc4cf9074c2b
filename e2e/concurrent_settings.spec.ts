import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { choose, openSettings, recordChanges } from './device_settings'

// Two users change the same cameras, also over bad connections: each change is applied, and nothing else changes.

const rows = {
  clock: 'settings-time-format',
  temperature: 'settings-temperature',
  frequency: 'settings-upload-frequency',
  burst: 'settings-photo-burst',
} as const
type Row = keyof typeof rows

const turns: readonly (readonly [mine: readonly [Row, string], otherPage: readonly [Row, string]])[] = [
  [
    ['clock', '24-hour'],
    ['frequency', 'Every hour'],
  ],
  [
    ['temperature', 'Celsius'],
    ['burst', '2 photos'],
  ],
  [
    ['clock', '12-hour'],
    ['frequency', 'Once a day'],
  ],
  [
    ['temperature', 'Fahrenheit'],
    ['burst', '3 photos'],
  ],
  [
    ['clock', '24-hour'],
    ['frequency', 'Twice a day'],
  ],
  [
    ['temperature', 'Celsius'],
    ['burst', '1 photo'],
  ],
  [
    ['frequency', 'Right away'],
    ['clock', '12-hour'],
  ],
  [
    ['burst', '2 photos'],
    ['temperature', 'Fahrenheit'],
  ],
  [
    ['frequency', 'Every hour'],
    ['clock', '24-hour'],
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

test('keeps all changes that two phones make to the same cameras in turn', async ({ page, browser, localCloud }) => {
  test.slow()
  await cloud.setFlag('settings_transfer', true)
  const otherPhone = await browser.newContext()
  await otherPhone.addInitScript(urls => Object.assign(globalThis, { localCloudOfPage: urls }), {
    url: localCloud.url,
    mediaUrl: localCloud.mediaUrl,
  })
  const otherPage = await otherPhone.newPage()
  for (const phone of [page, otherPage]) {
    await signIn(phone, accounts.cabin)
    await openSettings(phone, 'Pine Hollow')
  }
  for (const [one, other] of turns) {
    await change(page, one)
    await change(otherPage, other)
  }

  // The other user changes a setting of a camera that is already listed here. Copying a different setting to this
  // camera must not undo the other user's change.
  await page.getByTestId(rows.clock).tap()
  await page.getByTestId(/^settings_multicam_toggle/).check()
  await expect(page.getByRole('checkbox', { name: 'Cabin Trail' })).toBeVisible()
  await otherPage.goBack()
  await openSettings(otherPage, 'Cabin Trail')
  await change(otherPage, ['temperature', 'Celsius'])
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(page.getByText('was copied to')).toBeVisible()

  await expectSet(page, 'Pine Hollow', {
    clock: '24-hour',
    temperature: 'Celsius',
    frequency: 'Every hour',
    burst: '3 photos',
  })
  await expectSet(otherPage, 'Cabin Trail', { clock: '24-hour', temperature: 'Celsius', frequency: 'Right away' })
  await otherPhone.close()
})

test('sends unsent changes by itself when the connection is back, also after a restart', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId(rows.clock)).toContainText('12-hour')
  await cloud.break({ match: 'devices/', line: 'cut' })
  await choose(page, rows.clock, '24-hour')
  await expect(page.getByTestId(rows.clock)).toContainText('Not sent yet')
  await expect(page.getByTestId(rows.clock)).toContainText('24-hour')
  const name = page.getByTestId('settings_device_name')
  await name.fill('HOLLOW')
  await name.press('Enter')
  await expect(page.getByText('Not sent yet')).toHaveCount(2)
  await page.goto('about:blank')
  await cloud.mend()
  const sent = page.waitForResponse(response => response.url().endsWith('/sync') && response.ok())
  await openApp(page)
  await sent
  await openSettings(page, 'HOLLOW')
  await expect(name).toHaveValue('HOLLOW')
  await expect(page.getByText('Not sent yet')).toHaveCount(0)
  await expect(page.getByTestId(rows.clock)).toContainText('24-hour')
  await expect(page.getByTestId(rows.clock)).not.toContainText('Not sent yet')
})

test('applies every change once although the responses are lost', async ({ page }) => {
  test.slow()
  // Makes devices so slow that they don't apply any change during this test.
  await cloud.setPace(600_000)
  await cloud.setFlag('settings_transfer', true)
  await signIn(page, accounts.ranch)
  await openSettings(page, 'Turkey Roost')
  const changes = recordChanges(page)
  const loseResponse = (match: string) => cloud.break({ match: `PUT /api/${match}`, line: 'lost', times: 1 })
  const [devicePath, settingsPath] = ['v1/device-management/devices/sync', 'v1/device-management/devices/']

  for (const [field, value] of Object.entries({ settings_device_name: 'ROOST', settings_direction: '90' })) {
    await loseResponse(devicePath)
    await page.getByTestId(field).fill(value)
    await page.getByTestId(field).press('Enter')
    await expect(page.getByTestId(field)).toBeEditable()
    await expect(page.getByTestId(field)).toHaveValue(value)
  }
  await loseResponse(devicePath)
  await choose(page, 'settings-time-zone', /^Pacific, UTC/)
  await expect(page.getByTestId('settings-time-zone')).not.toHaveAttribute('aria-busy')
  await expect(page.getByTestId('settings-time-zone')).toContainText('Pacific')

  await loseResponse(settingsPath)
  await choose(page, rows.clock, '24-hour')
  await expect(page.getByTestId(rows.clock)).toContainText('Waiting for the camera')
  await loseResponse('v2/device-management/devices/settings')
  await page.getByTestId(rows.clock).tap()
  await page.getByTestId(/^settings_multicam_toggle/).check()
  await page.getByRole('checkbox', { name: /^All/ }).uncheck()
  await page.getByRole('checkbox', { name: 'Creek Crossing' }).check()
  await page.getByRole('button', { name: 'Save' }).tap()
  // Accepts both messages: on a busy machine, the response may take longer than the app waits for it.
  await expect(page.getByText(/“Clock” (was copied to 1 camera|isn’t copied yet)/)).toBeVisible()
  await loseResponse(settingsPath)
  await page.getByTestId('settings-erase-button').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByTestId('settings-erase-button')).toHaveText('Waiting')
  await loseResponse(settingsPath)
  await page.getByTestId('settings_firmware_version').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Update' }).tap()
  await expect(page.getByTestId('settings_firmware_version')).toHaveText('Waiting')
  await expect(page.getByText(/not saved|wasn’t saved|No answer/i)).toHaveCount(0)
  expect(changes.filter(({ path }) => path.endsWith('/settings'))).toHaveLength(4)

  await expectSet(page, 'ROOST', { clock: '24-hour' })
  await expect(page.getByTestId('settings_direction')).toHaveValue('90')
  await expect(page.getByTestId('settings-time-zone')).toContainText('Pacific')
  await expectSet(page, 'Creek Crossing', { clock: '24-hour' })
})

test('asks for confirmation if the user copies a setting before the list of cameras has loaded', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'POST /api/v2/device-management/devices/settings', delayMs: 1500, times: 1 })
  await page.getByTestId(rows.clock).tap()
  await page.getByRole('radio', { name: '24-hour' }).check()
  await page.getByTestId(/^settings_multicam_toggle/).check()
  await page.getByRole('button', { name: 'Save' }).tap()
  await page.getByRole('dialog', { name: 'Copy “Clock”?' }).getByRole('button', { name: 'Copy' }).tap()
  await expect(page.getByText('“Clock” was copied to 2 cameras.')).toBeVisible()
})
