import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { choose, list, openSettings, recordChanges } from './device_settings'
import { otherPhone } from './other_phone'
import { middleOf, stopAnimations } from './touch'

test('sends a change immediately and shows that the camera hasn’t applied it; sends nothing without a change', async ({
  page,
}) => {
  const changes = recordChanges(page)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await page.goBack()
  await expect(list(page)).toBeVisible()
  expect(changes).toEqual([])

  await openSettings(page, 'Pine Hollow')
  const clock = page.getByTestId('settings-time-format')
  await choose(page, 'settings-time-format', '24-hour')
  await expect(clock).toContainText('Waiting for the camera')
  await expect(clock).not.toContainText('Waiting for the camera')
  await expect(clock).toContainText('24-hour')
  expect(changes).toHaveLength(1)
  expect(changes[0]?.body).toMatchObject({ status: 'Pending', settings: { timeFormat: '24H', mode: 'image' } })

  await page.getByTestId('settings-erase-button').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).tap()
  await expect(page.getByTestId('settings-erase-button')).toHaveText('Waiting')
  await page.getByTestId('settings-info-switch').tap()
  await expect.poll(() => changes.length).toBe(3)
  const formatFlags = changes.map(({ body }) => (body.settings as Record<string, unknown>).sdFormatRequired)
  expect(formatFlags).toEqual([undefined, true, undefined])
})

test('keeps the height of a switch’s row while the camera hasn’t applied the change', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  const infoSwitch = page.getByTestId('settings-info-switch')
  const row = page.locator('label').filter({ has: infoSwitch })
  await expect(infoSwitch).toHaveAccessibleDescription('Date and temperature under each photo.')
  const height = (await row.boundingBox())?.height
  await infoSwitch.tap()
  await expect(infoSwitch).toHaveAccessibleDescription('Waiting for the camera')
  expect((await row.boundingBox())?.height).toBe(height)
})

test('says in its row if a camera refuses to erase its storage or to update its firmware', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await cloud.refuseSettings(['Turkey Roost'])
  await openSettings(page, 'Turkey Roost')
  const requests = [
    ['settings_firmware_version', 'Update'],
    ['settings-erase-button', 'Erase'],
  ] as const
  for (const [testId, action] of requests) {
    const button = page.getByTestId(testId)
    await button.tap()
    await page.getByRole('dialog').getByRole('button', { name: action }).tap()
    await expect(button).toHaveText('Waiting')
  }
  for (const [testId, action] of requests) {
    await expect(page.getByTestId(testId)).toHaveText(action)
    await expect(page.getByTestId(testId)).toHaveAccessibleDescription(/The camera didn’t accept this/)
  }
})

test('saves the last input when the user goes back', async ({ page }) => {
  const changes = recordChanges(page)
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await page.getByTestId('settings_longitude').fill('-89.5')
  await page.getByRole('button', { name: 'Back' }).tap()
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId('settings_longitude')).toHaveValue('-89.500000')
  const name = page.getByTestId('settings_device_name')
  await name.focus()
  await name.evaluate((field: HTMLInputElement) => field.setSelectionRange(4, 4))
  await page.keyboard.type('yz')
  await page.goBack()
  await expect(list(page).getByRole('heading', { name: 'PINEYZ HOLLOW' })).toBeVisible()
  expect(changes.map(({ body }) => (body as unknown as { actionType: string }[])[0]?.actionType)).toEqual([
    'Moved',
    'Renamed',
  ])
})

test('opens the map with a direction that is still being saved', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT /api/v1/device-management/devices/sync', delayMs: 5000 })
  await page.getByTestId('settings_direction').fill('123')
  await page.getByTestId('settings_turn_on_map').tap()
  await expect(page.getByRole('slider', { name: 'Direction' })).toHaveValue('123')
})

test('restores the old value after a refused change, and disables the settings without a network', async ({
  page,
  context,
}) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT /api/v1/device-management/devices/', status: 403 })
  await choose(page, 'settings-time-format', '24-hour')
  await expect(page.getByText('Your change wasn’t saved. Try again.')).toBeVisible()
  await expect(page.getByTestId('settings-time-format')).toContainText('12-hour')
  await page.goBack()

  await context.setOffline(true)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByText('You can view the settings')).toBeVisible()
  await expect(page.getByTestId('settings-time-format')).toBeDisabled()
})

test('saves a change although the app is closed immediately', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await cloud.break({ match: 'PUT', delayMs: 1000 })
  const sent = page.waitForRequest(request => request.method() === 'PUT')
  await choose(page, 'settings-time-format', '24-hour')
  await sent
  await page.goto('about:blank')
  await page.waitForTimeout(2000)
  await openApp(page)
  await openSettings(page, 'Pine Hollow')
  await expect(page.getByTestId('settings-time-format')).toContainText('24-hour')
})

test('copies a setting to other cameras, and lists those that refuse it', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  const changes = recordChanges(page)
  await signIn(page, accounts.ranch)
  await cloud.refuseSettings(['Beaver Dam', 'Sycamore Bend', 'Mud Slough'])
  await openSettings(page, 'Creek Crossing')
  await page.getByTestId('settings-time-format').tap()
  await page.getByRole('radio', { name: '24-hour' }).check()
  await page.getByTestId(/^settings_multicam_toggle/).check()
  await page.getByRole('checkbox', { name: 'Low Water Bridge' }).uncheck()
  await page.getByRole('button', { name: 'Save' }).tap()
  const refusedDialog = page.getByRole('dialog', { name: '3 cameras didn’t accept it' })
  await expect(refusedDialog.getByRole('listitem')).toHaveText(['Beaver Dam', 'Sycamore Bend', 'Mud Slough'])
  const copied = changes.find(({ path }) => path.includes('/v2/'))
  expect(Object.keys(copied?.body ?? {}).length).toBeGreaterThan(20)

  await refusedDialog.getByRole('button', { name: 'OK' }).tap()
  // After changing a setting of a single camera, the app offers to copy it to other cameras.
  await choose(page, 'settings-temperature', 'Celsius')
  await page.getByRole('button', { name: 'Copy to others' }).tap()
  await page.getByRole('checkbox', { name: /^All \d+ cameras/ }).uncheck()
  await page.getByRole('checkbox', { name: 'Low Water Bridge' }).check()
  await page.getByRole('button', { name: 'Copy', exact: true }).tap()
  await expect(page.getByText('“Temperature” was copied to 1 camera.')).toBeVisible()

  // The app offers to copy a setting even if the response arrives after the user has closed the settings.
  await cloud.break({ match: 'PUT /api/v1/device-management/devices', line: 'wait' })
  await choose(page, 'settings-time-format', '12-hour')
  await page.getByRole('button', { name: 'Back' }).tap()
  await expect(list(page)).toBeVisible()
  await cloud.mend()
  await page.getByRole('button', { name: 'Copy to others' }).tap()
  await expect(page.getByRole('checkbox', { name: 'Low Water Bridge' })).toBeChecked()
})

test('adds a camera to groups, and shares it with other users', async ({ page, localCloud }) => {
  await signIn(page, accounts.ranch)
  await openSettings(page, 'Creek Crossing')
  const keepEditing = () =>
    page
      .getByRole('dialog', { name: /^Discard/ })
      .getByRole('button', { name: 'Cancel' })
      .tap()
  // The app asks for confirmation before it discards input that can't be saved, such as an empty name.
  await page.getByTestId('settings_device_name').fill('')
  await page.goBack()
  await keepEditing()
  await page.getByTestId('settings_device_name').fill('CREEK CROSSING')
  await page.getByRole('tab', { name: 'Groups and sharing' }).tap()
  const feeders = page.getByRole('switch', { name: 'Feeders' })
  await feeders.tap()
  await expect(feeders).toBeChecked()
  await page.getByLabel('New group').fill('Deer camp')
  // The typed name stays while another tab is open.
  for (const tab of ['Camera', 'Groups and sharing']) await page.getByRole('tab', { name: tab }).tap()
  await page.getByRole('button', { name: 'Add' }).tap()
  const deerCamp = page.getByRole('switch', { name: 'Deer camp' })
  await expect(deerCamp).toBeChecked()

  const send = await otherPhone(localCloud.url, accounts.ranch)
  const groups: readonly { id: number; groupName: string }[] = await send('GET', '/api/v1/device-management/group')
  const deletedGroup = groups.find(({ groupName }) => groupName === 'Deer camp')
  await send('DELETE', `/api/v1/device-management/group/${deletedGroup?.id}`)
  await deerCamp.tap()
  await expect(page.getByText('“Deer camp” was deleted on another phone.')).toBeVisible()
  await expect(deerCamp).toHaveCount(0)

  await page.getByTestId('settings_share_more').tap()
  await page.getByLabel('Email').fill('nadia@example.com')
  await page.getByLabel('Email').press('Enter')
  await page.goBack()
  await keepEditing()
  await page.getByRole('button', { name: 'nadia@example.com: Can view' }).tap()
  await page.getByRole('menuitemradio', { name: 'Can edit' }).tap()
  await page.getByLabel('Email').fill('Dale@example.com')
  await expect(page.getByText('Already shared with them.')).toBeVisible()
  await page.getByLabel('Email').fill('')
  await cloud.break({ match: 'POST /api/v1/device-management/share/access/rights', status: 400 })
  await page.getByTestId('settings_share').tap()
  await expect(page.getByText('wasn’t shared. Try again.')).toBeVisible()
  await cloud.mend()
  await page.getByTestId('settings_share').tap()
  await expect(page.getByRole('button', { name: 'Remove' })).toHaveCount(2)

  await page.getByRole('button', { name: 'Remove' }).first().tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(page.getByRole('button', { name: 'Remove' })).toHaveCount(1)
  await page.getByRole('button', { name: 'Remove' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).tap()
  await expect(page.getByText('Only you can see this device.')).toBeVisible()

  await cloud.break({ match: 'group', delayMs: 1000, status: 400 })
  const notSaved = page.getByText('The groups of “Creek Crossing” may not have changed.')
  await feeders.tap()
  await page.getByRole('tab', { name: 'Camera' }).tap()
  await expect(notSaved).toBeVisible()
  await expect(notSaved).toBeHidden()
  await page.getByRole('tab', { name: 'Groups and sharing' }).tap()
  await page.getByLabel('New group').fill('Late season')
  await page.getByRole('button', { name: 'Add' }).tap()
  await page.getByRole('tab', { name: 'Camera' }).tap()
  await expect(notSaved).toBeVisible()
})

test('ignores a tap on “Try again” if the groups have just replaced it by themselves', async ({ page }) => {
  await cloud.break({ match: 'GET /api/v1/device-management/group', status: 500 })
  await signIn(page, accounts.cabin)
  await openSettings(page, 'Pine Hollow')
  await page.getByRole('tab', { name: 'Groups and sharing' }).tap()
  const tryAgain = await middleOf(page.getByRole('button', { name: 'Try again' }))
  const continueAnimations = await stopAnimations(page)
  await cloud.mend()
  const group = page.getByRole('switch', { name: 'Cabin' })
  await expect(group).toBeChecked()
  await page.touchscreen.tap(...tryAgain)
  await continueAnimations()
  await expect(group).toBeChecked()
  // The switch is in the same place, and reacts again soon.
  await group.tap({ trial: true })
  await page.touchscreen.tap(...tryAgain)
  await expect(group).not.toBeChecked()
})
