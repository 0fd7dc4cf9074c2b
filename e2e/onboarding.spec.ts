import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, signIn, test } from './app'
import { openLink, simulateNativeApp } from './native_app'
import { otherPhone, shareDevice } from './other_phone'
import { refuseCamera, showCode } from './phone_camera'
import { finishGpsStart, simulateGpsStart } from './phone_location'
import { goBack, press } from './touch'

test.use({ permissions: ['geolocation'], geolocation: { latitude: 34.65, longitude: -94.18 } })

const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })
const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

async function typeNumber(page: Page, number: string): Promise<void> {
  await page.getByTestId('deviceList_add_device').tap()
  await press(page, 'Type the number')
  await page.getByLabel('IMEI number').fill(number)
  await press(page, 'Next')
}

test('sets up a camera by scanning its code, although there are others beside it', async ({ page }) => {
  await cloud.setPace(200)
  await showCode(page, '860000000000103', '860000000000101', 'https://quarrow.example/manual')
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_add_device').tap()
  await press(page, 'Put in a memory card')
  await expect(page.getByRole('dialog')).toContainText('Push it in until it clicks')
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).tap()
  await press(page, 'It’s ready')
  await expect(page.getByRole('dialog')).toContainText('Every photo and video on it is deleted')
  await press(page, 'Erase')
  await expect(heading(page, 'Scout Dark works')).toBeVisible({ timeout: 40_000 })
  expect(await cloud.onboarding()).toMatchObject({ activations: [{}], starts: [{}] })

  await press(page, 'Next')
  await expect(heading(page, 'Device location')).toBeVisible()
  await goBack(page)
  await press(page, 'Choose a plan')
  await expect(heading(page, 'Unlimited +')).toBeVisible()
  await press(page, 'Next')
  await page.getByRole('checkbox').check()
  await page.getByTestId('subscriptionReceipt_confirmSubscription').tap()
  await page.getByTestId('yourPlanWasUpdatedFinishButton').tap()
  await expect(page.getByRole('region', { name: 'Plan' })).toContainText('Unlimited +')
  await press(page, 'Finish')
  await page.getByRole('dialog').getByRole('button', { name: 'Finish' }).tap()
  // The list has scrolled to the new camera among sixty devices.
  await expect(card(page, 'Scout Dark')).toBeInViewport()
  await expect(card(page, 'Scout Dark').getByRole('button', { name: 'Set location: Scout Dark' })).toBeVisible()
})

test('asks for the device number if the phone has no camera', async ({ page }) => {
  await simulateNativeApp(page)
  await refuseCamera(page, 'NotFoundError')
  await signIn(page, accounts.cabin)
  await typeNumber(page, '123456')
  await expect(page.getByText('It has 15 digits. You typed 6.')).toBeVisible()
  await page.getByLabel('IMEI number').fill('860000000000105')
  await expect(page.getByLabel('IMEI number')).toHaveValue('860 000 000 000 105')
  await press(page, 'Next')
  await expect(page.getByText('Put the solar panel in the sun')).toBeVisible()
  await goBack(page)
  // The phone's camera app has scanned the code of another device.
  await openLink(page, 'https://app.brackenly.example/onboarding?model=527&imei=860000000000104')
  await expect(page.getByRole('dialog')).toContainText('…\u20600104 to your account?')
  await press(page, 'Add')
  await expect(page.getByText('Put the feeder together')).toBeVisible()
})

test('says that a device belongs to somebody else, also if it’s shared with the user', async ({ page, localCloud }) => {
  await shareDevice(localCloud.url, 'Duck Pond', accounts.ranch, accounts.cabin)
  const owner = await otherPhone(localCloud.url, accounts.ranch)
  const devices = (await owner('POST', '/api/v2/device-management/devices', {})) as readonly {
    readonly name: string
    readonly originalDeviceIdentifier: string
  }[]
  await refuseCamera(page, 'NotFoundError')
  await signIn(page, accounts.cabin)
  for (const name of ['Big Oak Stand', 'Duck Pond']) {
    await typeNumber(page, devices.find(device => device.name === name)?.originalDeviceIdentifier ?? '')
    await expect(heading(page, 'It’s in another account')).toBeVisible()
    await goBack(page)
    await expect(card(page, 'Duck Pond')).toHaveCount(1)
    await expect(card(page, 'Big Oak Stand')).toHaveCount(0)
  }
  expect((await cloud.onboarding()).activations).toEqual([])
})

test('offers the choice of the SIM card wherever a camera with a failed activation is opened', async ({ page }) => {
  await cloud.setPace(200)
  await refuseCamera(page, 'NotFoundError')
  await signIn(page, accounts.cabin)
  await typeNumber(page, '860000000000203')
  await press(page, 'Next')
  await press(page, 'It’s in')
  await press(page, 'Choose SIM card')
  await expect(page.getByRole('radio', { name: 'AT&T' })).toBeChecked()
  await press(page, 'Next')
  await expect(heading(page, 'Take out the Verizon card')).toBeVisible()
  await goBack(page)
  await typeNumber(page, '860000000000203')
  await expect(page.getByRole('radio', { name: 'AT&T' })).toBeChecked()
  await goBack(page)
  await press(page, 'Try again: Ranger')
  await expect(page.getByRole('radio', { name: 'AT&T' })).toBeChecked()
})

test('activates and starts a camera exactly once despite errors, and places it once GPS is ready', async ({ page }) => {
  await simulateGpsStart(page, { latitude: 46.0935, longitude: -89.6412 })
  await cloud.setPace(200)
  await cloud.setWallet(accounts.cabin, ['4471'])
  await refuseCamera(page, 'NotAllowedError')
  await signIn(page, accounts.cabin)
  await cloud.break({ match: 'onboard/activate', line: 'lost', times: 1 })
  await cloud.break({ match: 'onboard/start', line: 'twice', times: 1 })
  await typeNumber(page, '860000000000101')
  await expect.poll(async () => (await cloud.onboarding()).activations.length, { timeout: 20_000 }).toBe(1)
  await page.reload()
  // The setup asks whether to erase the camera's memory card. The first time, the user cancels, so nothing must be
  // erased. The second time, the user agrees, and the setup continues.
  for (const answer of ['Cancel', 'Erase']) {
    await card(page, 'Scout Dark').getByRole('button', { name: 'Finish setup: Scout Dark' }).tap()
    expect((await cloud.onboarding()).starts).toEqual([])
    await press(page, 'It’s ready')
    await page.getByRole('dialog').getByRole('button', { name: answer }).tap()
    if (answer === 'Cancel') await goBack(page)
  }
  await expect(heading(page, 'Scout Dark works')).toBeVisible({ timeout: 40_000 })
  expect(await cloud.onboarding()).toMatchObject({ activations: [{}], starts: [{}] })

  await press(page, 'Next')
  await expect(heading(page, 'Device location')).toBeVisible()
  await page.getByRole('button', { name: 'Finding your location' }).waitFor()
  await press(page, 'Next')
  await expect(page.getByText('Move the map until the pin is where the device is.')).toHaveCount(2)
  await goBack(page)
  const change = page.waitForRequest(request => request.url().endsWith('devices/sync'))
  await press(page, 'I’m beside it')
  await finishGpsStart(page)
  expect((await change).postData()).toContain('46.0935')
  await expect(page.getByRole('region', { name: 'Location' })).toContainText('It’s on the map.')
  await press(page, 'Copy settings')
  await press(page, 'Beaver Pond')
  await expect(page.getByRole('dialog')).toContainText('Send photos')
  await page.getByRole('dialog').getByRole('button', { name: 'Copy' }).tap()
  await expect(page.getByRole('region', { name: 'Settings' })).toContainText('Copied from another camera.')
  await press(page, 'Undo')
  await expect(page.getByText('The camera keeps the settings it had.')).toBeVisible()

  await press(page, 'Choose a plan')
  await press(page, 'Another plan')
  await expect(page.getByText('Your camera never stops sending')).toBeVisible()
  await press(page, 'See other plans')
  await expect(heading(page, 'Choose a plan')).toBeVisible()
  await goBack(page)
  // Going back from the list of all plans returns to the suggested plan.
  await expect(heading(page, 'Unlimited +')).toBeVisible()

  // The user leaves the purchase while the bank is still checking the payment. The app then shows that it's waiting
  // for the bank, and doesn't offer the plan again.
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'wait' })
  await press(page, 'Next')
  await page.getByRole('checkbox').check()
  await page.getByTestId('subscriptionReceipt_confirmSubscription').tap()
  await press(page, 'Leave')
  const plan = page.getByRole('region', { name: 'Plan' })
  await expect(plan).toContainText('Waiting for your bank')
  await cloud.mend()
  await expect(plan).toContainText('Unlimited +')
})

test('replaces a camera and transfers its plan, settings, location and photos', async ({ page }) => {
  await cloud.setPace(200)
  for (const flag of ['new_onboarding_flow', 'replace_a_device']) await cloud.setFlag(flag, true)
  await cloud.giveLiveView('Ranger 4K')
  await showCode(page, '860000000000106')
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_add_device').tap()
  await press(page, 'Replace another camera')
  await press(page, 'Beaver Pond')
  // The app warns that the new camera is a different model, which has no live view.
  await page.getByRole('dialog').getByRole('button', { name: 'Replace' }).tap()
  await press(page, 'It’s ready')
  await press(page, 'Erase')
  await expect.poll(async () => (await cloud.onboarding()).starts.length, { timeout: 20_000 }).toBe(1)
  // The app remembers which camera is being replaced, and doesn't offer a second plan.
  await goBack(page)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await page.getByTestId('plans_Ranger 4K').tap()
  await expect(page.getByTestId('plan_head').getByRole('button', { name: 'Move the old plan' })).toBeVisible()
  await goBack(page)
  await goBack(page)
  await page.getByTestId('home_tab').tap()
  await card(page, 'Ranger 4K')
    .getByRole('button', { name: /: Ranger 4K$/ })
    .first()
    .tap()
  await press(page, 'Another plan')
  await expect(heading(page, 'Choose a plan')).toBeVisible()
  await goBack(page)
  // Looking at other plans doesn't move the old camera's plan yet.
  expect((await cloud.requests()).filter(request => /subscriptions\/transfer$/.test(request))).toEqual([])
  await press(page, 'Move the plan')
  await expect(heading(page, 'Live view')).toBeVisible()
  await expect(page.getByText('The first month is free')).toBeVisible()
  await press(page, 'Not now')
  for (const name of ['Settings', 'Location', /photos/]) {
    await expect(page.getByRole('region', { name })).toContainText('Moved', { timeout: 40_000 })
  }
  await press(page, 'Finish')
  await expect(card(page, 'Ranger 4K')).toContainText('Synced')
  // The app sends only one request for the settings and one for the location, even if the user opens the page again.
  expect((await cloud.requests()).filter(request => /^PUT .*transfer-flags/.test(request))).toHaveLength(2)
})

test('the first steps of adding a device are accessible', async ({ page }) => {
  test.slow()
  await showCode(page, '860000000000101')
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_add_device').tap()
  await page.getByText('Put in a memory card').waitFor()
  await expectAccessible(page)
  await goBack(page)
  await refuseCamera(page, 'NotFoundError')
  await page.reload()
  await page.getByTestId('deviceList_add_device').tap()
  await press(page, 'Type the number')
  await page.getByTestId('iemiNumber').waitFor()
  await expectAccessible(page)
})
