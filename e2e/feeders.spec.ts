import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, openApp, signIn, test } from './app'
import { otherPhone, shareDevice } from './other_phone'
import { goBack, middleOf, press } from './touch'

const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

async function showFeeders(page: Page): Promise<void> {
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
}

const openPlanner = (page: Page, name: string) => press(page, `Feeding for ${name}`)

async function addProgram(page: Page, name: string): Promise<void> {
  await press(page, 'Add program')
  await page.getByLabel('Program name').fill(name)
  await press(page, 'Next')
  await page.getByRole('button', { name: 'Create program' }).waitFor()
}

async function feedNow(page: Page, name: string): Promise<void> {
  await page.getByTestId(`deviceList_feed_now|${name}`).tap()
  await expect(page.getByRole('heading', { name: 'Feed now' })).toBeVisible()
  await page.getByRole('button', { name: 'Feed now', exact: true }).last().tap()
}

const countFeedings = async () => (await cloud.requests()).filter(request => request.includes('feeder/feed')).length

test('calibrates a new feeder, creates a program, feeds immediately and refills it', async ({ page }) => {
  await cloud.setPace(300)
  await cloud.setFeeder('Spare Feeder', { state: 'Connected' })
  await signIn(page, accounts.ranch)
  // No feeder is visible yet, so the app hasn't loaded any feeder details.
  expect((await cloud.requests()).filter(request => /onboard-date|program\/|calibration/.test(request))).toEqual([])
  await showFeeders(page)
  const feeder = card(page, 'Spare Feeder')
  await expect(feeder).toContainText('Calibrate to see the level')
  await page.getByTestId('deviceList_calibrate|Spare Feeder').tap()
  await press(page, 'Next')
  await press(page, 'Next')
  await press(page, 'Measure empty hopper')
  await expect(page.getByRole('heading', { name: 'Fill the hopper' })).toBeVisible()
  await press(page, 'Next')
  await press(page, 'Measure full hopper')
  await expect(page.getByText('Spare Feeder is calibrated.')).toBeVisible()
  await expect(feeder).toContainText('100%')

  await openPlanner(page, 'Spare Feeder')
  await addProgram(page, 'Evenings')
  await goBack(page)
  await page.getByRole('dialog', { name: 'Discard your changes?' }).getByRole('button', { name: 'Cancel' }).tap()
  for (const name of [/^Dusk/, 'Longer', 'Longer', 'Fast', 'Sun', 'Sat']) await page.getByRole('button', { name }).tap()
  await press(page, 'Create program')
  const times = page.getByRole('region', { name: 'Feeding times' })
  await expect(times.getByRole('article')).toContainText('10 s, fast · Weekdays')
  await goBack(page)
  await expect(page.getByRole('article').filter({ hasText: 'Evenings' })).toContainText('Dusk · Weekdays')
  await goBack(page)

  await page.getByTestId('deviceList_expand|Spare Feeder').tap()
  await press(page, 'Feeding times for Spare Feeder')
  await expect(page.getByRole('button', { name: 'Open Evenings' })).toBeVisible()
  await goBack(page)
  await feedNow(page, 'Spare Feeder')
  await expect(page.getByText('Spare Feeder has fed.')).toBeVisible()
  await expect(feeder).toContainText('Synced just now')
  await page.getByTestId('deviceList_fill_hopper|Spare Feeder').tap()
  await press(page, 'Measure feed level')
  await expect(page.getByText('Spare Feeder has measured its feed.')).toBeVisible()
})

test('offers to email support after two failed calibrations', async ({ page }) => {
  // Safari only opens the email app while it handles the tap. `event` is undefined at any other time.
  await page.addInitScript(() => {
    window.open = address => {
      if (window.event?.type === 'click') document.title = String(address)
      return null
    }
  })
  await cloud.setPace(300)
  const measurings = ['GettingEmptyLevelTimedout', 'GettingEmptyLevelTimedout']
  await cloud.setFeeder('Spare Feeder', { state: 'Connected', measurings })
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_calibrate|Spare Feeder').tap()
  await press(page, 'Next')
  await press(page, 'Next')
  await press(page, 'Measure empty hopper')
  await press(page, 'Try again')
  await press(page, 'Email Support')
  await expect(page).toHaveTitle(/^mailto:.*Account%20ID%3A%20\d+/)
})

test('follows a feeding whose response is lost, and never repeats the request', async ({ page }) => {
  await cloud.setPace(4000)
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await cloud.break({ match: 'feeder/feed', line: 'silent' })
  await feedNow(page, 'Oak Flat Feeder')
  await expect(page.getByText('Oak Flat Feeder has fed.')).toBeVisible({ timeout: 60_000 })
  expect(await countFeedings()).toBe(1)
  await cloud.mend()
  await cloud.setPace(300)
  await cloud.setFeeder('Oak Flat Feeder', { isJammed: true })
  await feedNow(page, 'Oak Flat Feeder')
  await expect(page.getByText('its motor is jammed. Free it')).toBeVisible({ timeout: 60_000 })
  expect(await countFeedings()).toBe(2)
})

test('reports a refill that couldn’t be measured or that was interrupted by a restart', async ({ page }) => {
  await cloud.setPace(300)
  await cloud.setFeeder('Oak Flat Feeder', { measurings: ['GettingFullLevelTimedout'] })
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  const refill = async () => {
    await page.getByTestId('deviceList_fill_hopper|Oak Flat Feeder').tap()
    await press(page, 'Measure feed level')
  }
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await refill()
  await expect(page.getByText('couldn’t measure its feed')).toBeVisible()
  await cloud.setPace(20_000)
  await refill()
  await expect(page.getByText('Measuring the feed level')).toBeVisible()
  // Closing would stop the measurement, so the app asks for confirmation.
  await press(page, 'Close')
  await page.getByRole('dialog', { name: 'Stop measuring?' }).getByRole('button', { name: 'Keep measuring' }).tap()
  await expect.poll(async () => (await cloud.requests()).filter(each => each.includes('fill-hopper')).length).toBe(2)
  await page.waitForTimeout(1000)
  await page.reload()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await expect(page.getByText('Oak Flat Feeder stopped measuring')).toBeVisible()
  expect(await cloud.requests()).toContainEqual(expect.stringMatching(/calibration\/\d+\/cancel$/))
})

test('offers to turn on requests before a refill if another phone has turned them off', async ({
  page,
  localCloud,
}) => {
  await cloud.setPace(300)
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()

  const send = await otherPhone(localCloud.url, accounts.ranch)
  const devices = (await send('POST', '/api/v2/device-management/devices', {})) as Record<string, unknown>[]
  const { deviceId, physicalDeviceIdentifier } = devices.find(({ name }) => name === 'Oak Flat Feeder') ?? {}
  const change = { settings: { onDemandMode: false }, status: 'Pending', timestamp: Date.now() }
  await send('PUT', `/api/v1/device-management/devices/${physicalDeviceIdentifier}/settings`, change)
  const state = () => send('GET', `/api/v1/feeder/state?deviceId[]=${deviceId}`)
  await expect.poll(state).toMatchObject([{ onDemandState: 'Disabled' }])

  await page.getByTestId('deviceList_fill_hopper|Oak Flat Feeder').tap()
  await press(page, 'Measure feed level')
  await page.getByRole('dialog').getByRole('button', { name: 'Turn on' }).tap()
  await press(page, 'Measure feed level')
  await expect(page.getByText('Oak Flat Feeder has measured its feed.')).toBeVisible()
})

test('keeps the user’s place when a program is created late, and keeps a name whose change failed', async ({
  page,
  localCloud,
}) => {
  await cloud.break({ match: 'GET /api/v1/feeder/programs', line: 'wait' })
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await openPlanner(page, 'Oak Flat Feeder')
  // Adding a program is disabled until the existing ones have loaded, because its name must be unique.
  await expect(page.getByRole('button', { name: 'Add program' })).toBeDisabled()
  await cloud.mend()
  await addProgram(page, 'Late')
  await press(page, 'Longer')
  await cloud.break({ match: 'PUT /api/v1/feeder/program', line: 'wait', times: 1 })
  const fast = await middleOf(page.getByRole('button', { name: 'Fast' }))
  await press(page, 'Create program')
  // The user can't change anything anymore, since it wouldn't be saved.
  await page.touchscreen.tap(...fast)
  await expect(page.locator('[aria-pressed=true]').filter({ hasText: 'Medium' })).toBeVisible()
  await goBack(page)
  await cloud.mend()
  await expect(page.getByText('“Late” was created.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Open Late' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Add program' })).toBeVisible()

  await press(page, 'Open Late')
  await cloud.break({ match: 'PATCH /api/v1/feeder/program', status: 400, times: 1 })
  const name = page.getByLabel('Program name')
  await name.fill('Before sunrise')
  await name.press('Enter')
  await expect(page.getByText('“Late” wasn’t renamed')).toBeVisible()
  await expect(name).toHaveValue('Before sunrise')
  await goBack(page)
  await press(page, 'Open Before sunrise')
  await press(page, 'Change 12:00 am')
  await press(page, 'Longer')
  const send = await otherPhone(localCloud.url, accounts.ranch)
  const programs = (await send('GET', '/api/v1/feeder/programs')) as { id: number; name: string }[]
  await send('DELETE', `/api/v1/feeder/program/${programs.find(({ name }) => name === 'Before sunrise')?.id}`)
  await press(page, 'Save')
  await expect(page.getByRole('heading', { name: 'This program is gone' })).toBeVisible()
  await expect(page.getByText('Someone deleted it')).toHaveCount(1)
  await expect(page.getByText('Try again')).toHaveCount(0)
})

test('lets the user leave a program that is being saved, and shows the progress in the list', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await openPlanner(page, 'Oak Flat Feeder')
  const rename = async (from: string, to: string) => {
    await press(page, `Open ${from}`)
    await page.getByLabel('Program name').fill(to)
    await goBack(page)
  }
  const program = (name: string) => page.getByRole('article').filter({ hasText: new RegExp(`^${name}`) })
  await cloud.break({ match: 'PATCH /api/v1/feeder/program', line: 'wait' })
  await rename('Morning and evening', 'Season')
  await expect(program('Morning and evening')).toHaveAttribute('aria-busy', 'true')
  await cloud.mend()
  await expect(program('Season')).toHaveAttribute('aria-busy', 'false')
  await cloud.break({ match: 'PATCH /api/v1/feeder/program', status: 400 })
  await rename('Season', 'Winter')
  await expect(page.getByText('“Season” wasn’t renamed')).toBeVisible()

  await cloud.break({ match: 'PUT /api/v1/feeder/program', line: 'wait' })
  await press(page, 'More for Season')
  await page.getByRole('menuitem', { name: 'Duplicate' }).tap()
  await expect(program('Season')).toHaveAttribute('aria-busy', 'true')
  await cloud.mend()
  await expect(page.getByText('“Copy of Season” was added')).toBeVisible()
})

test('lets a friend with “Can edit” read the owner’s program and change their own, until sharing ends', async ({
  page,
  localCloud,
}) => {
  const { stopSharing } = await shareDevice(localCloud.url, 'Oak Flat Feeder', accounts.ranch, accounts.cabin)
  await cloud.letReport('Oak Flat Feeder', ['FeederNoMotorDetected'])
  await signIn(page, accounts.cabin)
  await openPlanner(page, 'Oak Flat Feeder')
  await press(page, 'Open Morning and evening')
  await expect(page.getByText('This program belongs to someone else')).toBeVisible()
  await expect(page.getByLabel('Program name')).toHaveCount(0)
  await expect(page.getByRole('button', { name: /feeding time|Change/ })).toHaveCount(0)
  await page.getByRole('switch', { name: 'Oak Flat Feeder' }).tap()
  await expect(page.getByRole('heading', { name: 'You can’t see this program anymore' })).toBeVisible()
  await goBack(page)
  await addProgram(page, 'Mine')
  await press(page, 'Create program')
  await expect(page.getByLabel('Program name')).toHaveValue('Mine')
  await expect(page.getByRole('button', { name: 'Add feeding time' })).toBeVisible()
  await goBack(page)
  await goBack(page)

  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await stopSharing()
  await page.getByTestId('deviceList_feed_now|Oak Flat Feeder').tap()
  await expect(page.getByText('Oak Flat Feeder isn’t shared with you anymore')).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Feed now' })).toBeHidden()
})

test('warns once when feed is running out, also if that happened while the app was closed', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await openPlanner(page, 'Mesquite Feeder')
  // Midnight has passed in the feeder's time zone, so today's midnight feeding is already over.
  await addProgram(page, 'Midnight')
  await press(page, 'Create program')
  await expect(page.getByRole('region', { name: 'Feeding times' })).toBeVisible()
  await goBack(page)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await goBack(page)
  const alert = page.getByRole('dialog')
  await expect(alert).toContainText('Mesquite Feeder is running low')
  await alert.getByRole('button', { name: 'OK' }).tap()
  await page.goto('about:blank')
  await cloud.setFeeder('Mesquite Feeder', { feedLevel: 0 })
  await openApp(page)
  await expect(alert).toContainText('Mesquite Feeder has nothing left')
  await alert.getByRole('button', { name: 'OK' }).tap()
  await page.reload()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await expect(card(page, 'Mesquite Feeder')).toBeVisible()
  await page.waitForTimeout(3000)
  await expect(alert).toHaveCount(0)

  // After a refill, the server may still report the empty hopper.
  const feedNow = page.getByTestId('deviceList_feed_now|Mesquite Feeder')
  await page.getByTestId('deviceList_expand|Mesquite Feeder').tap()
  await expect(page.getByTestId('deviceList_fill_hopper|Mesquite Feeder')).toBeVisible()
  await expect(feedNow).toBeHidden()
  await cloud.setFeeder('Mesquite Feeder', { feedLevel: 80 })
  await cloud.letReport('Mesquite Feeder', ['EmptyFeedLevel'])
  await openApp(page)
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await expect(card(page, 'Mesquite Feeder')).toContainText('80%')
  await expect(feedNow).toBeVisible()
})

test.describe('in a distant time zone', () => {
  test.use({ timezoneId: 'Pacific/Auckland' })

  test('shows days and times of the feeder’s time zone, and restores a program after a refused change', async ({
    page,
  }) => {
    await signIn(page, accounts.ranch)
    await showFeeders(page)
    await openPlanner(page, 'Oak Flat Feeder')
    const today = new Date().toLocaleDateString('en-CA', { timeZone: 'US/Central' })
    await expect(page.getByTestId(`feeder_day|${today}`)).toContainText('today')
    const program = page.getByRole('article').filter({ hasText: 'Morning and evening' })
    await expect(program).toContainText('6:30 am, Dusk · Every day')
    await cloud.break({ match: 'activate', status: 400 })
    await program.getByRole('switch').tap()
    await expect(page.getByText('Nothing was changed')).toBeVisible()
    await expect(program.getByRole('switch')).toBeChecked()
  })
})

test('keeps the chosen month of the feeding calendar when the day of the feeder’s setup arrives late', async ({
  page,
}) => {
  await cloud.break({ match: 'onboard-date', line: 'wait' })
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await openPlanner(page, 'Oak Flat Feeder')
  await press(page, 'This week')
  const month = page.getByRole('button', { name: /^\w+ \d{4}$/ })
  const currentMonth = await month.innerText()
  await press(page, 'Previous month')
  await expect(month).not.toHaveText(currentMonth)
  const previousMonth = await month.innerText()
  const response = page.waitForResponse(/onboard-date/)
  await cloud.mend()
  await response
  await page.waitForTimeout(500)
  await expect(month).toHaveText(previousMonth)
})

test('feeding and its programs are accessible', async ({ page }) => {
  test.slow()
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await expectAccessible(page)
  await page.getByTestId('deviceList_feed_now|Oak Flat Feeder').tap()
  await page.getByRole('heading', { name: 'Feed now' }).waitFor()
  await expectAccessible(page)
  await goBack(page)
  await openPlanner(page, 'Oak Flat Feeder')
  await page.getByRole('article').first().waitFor()
  await expectAccessible(page)
  await addProgram(page, 'Evenings')
  await expectAccessible(page)
})

test('offers no feeding while a feeder’s plan is paused', async ({ page }) => {
  await cloud.setFlag('new_subscription_onboarding_flow', false)
  await cloud.pausePlan('Oak Flat Feeder')
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  await expect(card(page, 'Oak Flat Feeder')).toContainText('Plan is paused')
  await expect(page.getByTestId('deviceList_settings|Oak Flat Feeder')).toBeVisible()
  await expect(page.getByTestId('deviceList_feed_now|Oak Flat Feeder')).toBeHidden()

  await page.getByTestId('deviceList_settings|Oak Flat Feeder').tap()
  await expect(page.getByText('Hopper size')).toBeVisible()
  await expect(page.getByTestId('settings_recalibrate_feeder')).toBeHidden()
  await page.goBack()
  await page.getByTestId('camera_map_tab').click()
  await page.getByRole('button', { name: 'Oak Flat Feeder', exact: true }).press('Enter')
  const mapCard = page.getByTestId('cameraMap_card|Oak Flat Feeder')
  await expect(mapCard.getByRole('button', { name: 'Settings for Oak Flat Feeder' })).toBeVisible()
  await expect(mapCard.getByRole('button', { name: /^Feeding/ })).toHaveCount(0)
  await expect(mapCard).not.toContainText('feeding')
})

test('claims neither that an unknown battery is empty nor that a repaired motor is missing', async ({ page }) => {
  await cloud.break({ match: 'feeder/status', status: 503 })
  await cloud.letReport('Oak Flat Feeder', ['FeederNoMotorDetected'])
  await signIn(page, accounts.ranch)
  await showFeeders(page)
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  const button = page.getByTestId('deviceList_feed_now|Oak Flat Feeder')
  await button.tap()
  await expect(page.getByText('Oak Flat Feeder’s status didn’t load')).toBeVisible()
  await cloud.mend()
  await button.tap()
  await expect(page.getByText('Oak Flat Feeder can’t find its motor')).toBeVisible()
  await cloud.letReport('Oak Flat Feeder', [])
  await button.tap()
  await expect(page.getByRole('heading', { name: 'Feed now' })).toBeVisible()
})
