import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { holdOver, refuseCamera } from './phone_camera'

test.use({ permissions: ['geolocation'], geolocation: { latitude: 34.65, longitude: -94.18 } })

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })
const card = (page: Page, name: string) => page.getByTestId(`deviceList_device_card|${name}`)

/** A page that is left stays until it has moved away. */
async function goBack(page: Page): Promise<void> {
  const back = page.getByRole('button', { name: 'Back', exact: true })
  await expect(back).toHaveCount(1)
  await back.tap()
}

async function typeNumber(page: Page, number: string): Promise<void> {
  await page.getByTestId('deviceList_add_device').tap()
  await press(page, 'Type the number')
  await page.getByLabel('IMEI number').fill(number)
  await press(page, 'Next')
}

test('a camera’s code is held before the phone, and a few steps later it works', async ({ page }) => {
  await cloud.setPace(200)
  await holdOver(page, '860000000000101')
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_add_device').tap()
  await expect(page.getByText('Put a memory card in')).toBeVisible()
  await press(page, 'It’s ready')
  await expect(page.getByRole('dialog')).toContainText('Every photo on it is deleted')
  await press(page, 'Erase')
  await expect(heading(page, 'Scout Dark works')).toBeVisible({ timeout: 40_000 })
  expect(await cloud.onboarding()).toMatchObject({ activations: [{}], starts: [{}] })

  await press(page, 'Next')
  await expect(heading(page, 'Device location')).toBeVisible()
  await goBack(page)
  await press(page, 'Choose a plan')
  await expect(page.getByText('Unlimited +')).toBeVisible()
  await goBack(page)
  await press(page, 'Finish')
  await page.getByRole('dialog').getByRole('button', { name: 'Finish' }).tap()
  // At the place where the list has it, among sixty.
  await expect(card(page, 'Scout Dark')).toBeInViewport()
  await expect(card(page, 'Scout Dark').getByRole('button', { name: 'Choose a plan for Scout Dark' })).toBeVisible()
})

test('without a camera the number is typed at once', async ({ page }) => {
  await refuseCamera(page, 'NotFoundError')
  await signIn(page, accounts.cabin)
  await typeNumber(page, '123456')
  await expect(page.getByText('No device has this number')).toBeVisible()
  await page.getByLabel('IMEI number').fill('860000000000105')
  await expect(page.getByLabel('IMEI number')).toHaveValue('860 000 000 000 105')
  await press(page, 'Next')
  await expect(page.getByText('Put the solar panel into the sun')).toBeVisible()
})
