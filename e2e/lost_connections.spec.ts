import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { waitUntilStored } from './browser_storage'

// Connections that stop responding, and lost responses: the user gets correct messages, and the app recovers without a
// restart.

test.use({ expectedErrors: [/./] })

const failure = (page: Page) => page.getByText(/couldn’t|wasn’t/)

async function openGroups(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  await page.getByLabel('New group').waitFor()
}

for (const line of ['lost', 'silent', 'twice'] as const) {
  test(`applies each change to a group once despite the fault “${line}”`, async ({ page }) => {
    await signIn(page, accounts.cabin)
    await openGroups(page)
    await cloud.break({ match: 'POST /api/v1/device-management/group', line, times: 1 })
    await page.getByLabel('New group').fill('Creek')
    await page.getByRole('button', { name: 'Add', exact: true }).tap()
    await expect(page.getByLabel('Group name')).toHaveValue('Creek')
    await cloud.break({ match: 'PATCH /api/v1/device-management/group', line, times: 1 })
    await page.getByLabel('Group name').fill('Ridge')
    await page.getByRole('button', { name: 'Back' }).last().tap()
    await expect(page.getByRole('button', { name: 'Edit Ridge' })).toBeVisible()
    await cloud.break({ match: 'DELETE /api/v1/device-management/group', line, times: 1 })
    await page.getByRole('button', { name: 'Delete Ridge' }).tap()
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
    await expect(page.getByRole('button', { name: 'Edit Ridge' })).toHaveCount(0)
    await expect(failure(page)).toHaveCount(0)
  })
}

test('lets the user stop waiting for a slow change, and reports its result later', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openGroups(page)
  await page.getByLabel('New group').fill('Creek')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()
  await page.getByLabel('Group name').waitFor()
  await cloud.break({ match: 'PATCH /api/v1/device-management/group', line: 'wait' })
  await page.getByLabel('Group name').fill('Ridge')
  await page.getByRole('button', { name: 'Back' }).last().tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.getByRole('button', { name: 'Edit Creek' }).waitFor()
  await cloud.mend()
  await expect(page.getByText('The group is now called “Ridge”')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Edit Ridge' })).toBeVisible()
})

const outageMs = 17_000
const recoveryMs = 8000
const card = (page: Page) => page.getByTestId(/deviceList_device_card/).first()
const photo = (page: Page) => page.getByTestId(/^gallery_page_media_item\|/).first()

const pages: Readonly<
  Record<string, readonly [open: (page: Page) => Promise<unknown>, loadedElement: (page: Page) => Locator]>
> = {
  'the list of cameras': [page => page.reload(), card],
  'the gallery': [page => page.getByTestId('gallery_tab').tap(), photo],
  'a camera’s settings': [
    async page => {
      await page.getByTestId('deviceList_expand|Pine Hollow').tap()
      await page.getByTestId('deviceList_settings|Pine Hollow').tap()
    },
    page => page.getByTestId('settings-time-format'),
  ],
  'the groups': [openGroups, page => page.getByRole('button', { name: /^Edit / }).first()],
  'the map': [page => page.getByTestId('camera_map_tab').tap(), page => page.getByTestId('cameraMap_layers_btn')],
}
for (const [name, [open, loadedElement]] of Object.entries(pages)) {
  test(`loads ${name} by itself soon after a connection stopped responding and came back`, async ({ page }) => {
    await signIn(page, accounts.cabin)
    await expect(card(page)).toBeVisible()
    await cloud.break({ match: '', line: 'hang' })
    await open(page)
    await page.waitForTimeout(outageMs)
    await cloud.mend()
    await expect(loadedElement(page)).toBeVisible({ timeout: recoveryMs })
  })
}

test('lets the user capture and feed again after hours without a connection', async ({ page, context }) => {
  await page.clock.install()
  await cloud.setPace(60_000)
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await page.getByTestId('deviceList_expand|Oak Flat Feeder Cam').tap()
  const captureNow = page.getByTestId('deviceList_onDemand|Oak Flat Feeder Cam')
  await captureNow.tap()
  await page.getByRole('menuitem', { name: 'Photo' }).tap()
  await page.getByTestId('deviceList_expand|Oak Flat Feeder').tap()
  const feedNow = page.getByTestId('deviceList_feed_now|Oak Flat Feeder')
  await feedNow.tap()
  await page.getByRole('button', { name: 'Feed now', exact: true }).last().tap()
  await expect(feedNow).toHaveAttribute('aria-busy')
  await expect(captureNow).toHaveAttribute('aria-disabled')
  await context.setOffline(true)
  await page.clock.fastForward('03:00:00')
  await expect(feedNow).not.toHaveAttribute('aria-busy')
  await expect(captureNow).not.toHaveAttribute('aria-disabled')
})

const openPhoto = async (page: Page) => {
  await page.getByTestId('gallery_tab').tap()
  await photo(page).getByRole('button').first().tap()
}

const partsOfPages: Readonly<
  Record<string, readonly [match: string, open: (page: Page) => Promise<unknown>, part: (page: Page) => Locator]>
> = {
  'the forecast': [
    'POST /api/v2/device-management/devices',
    page => page.getByTestId('deer_cast_tab').tap(),
    page => page.getByTestId('forecast_camera'),
  ],
  'the heat map': [
    'user-management/user/settings',
    page => page.getByTestId('camera_map_tab').tap(),
    page => page.getByTestId('cameraMap_heatmap_btn'),
  ],
  'the buttons of a stored photo': [
    'file-manager/images',
    async page => {
      await cloud.mend()
      await page.getByTestId('gallery_tab').tap()
      await waitUntilStored(page, 'GalleryFirstPageDB')
      await cloud.break({ match: 'file-manager/images', status: 500 })
      await page.reload()
      await openPhoto(page)
    },
    page => page.getByTestId('media_detail_delete'),
  ],
  'to add tags': [
    'GET /api/v2/file-manager/images',
    async page => {
      await openPhoto(page)
      await page.getByTestId('mediaDetails_more').tap()
    },
    page => page.getByTestId('mediaDetails_add_tag'),
  ],
}
for (const [name, [match, open, part]] of Object.entries(partsOfPages)) {
  test(`offers ${name} soon after a request has failed, though the phone stayed online`, async ({ page }) => {
    await cloud.break({ match, status: 500 })
    await signIn(page, accounts.cabin)
    await open(page)
    await page.waitForTimeout(1000)
    await expect(part(page).and(page.locator(':enabled'))).toHaveCount(0)
    await cloud.mend()
    await expect(part(page)).toBeEnabled()
  })
}
