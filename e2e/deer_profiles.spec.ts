import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, signIn, test } from './app'
import { otherPhone } from './other_phone'
import { middleOf, pinch } from './touch'

// In one test, removing a photo fails. The app logs this as an error.
test.use({ expectedErrors: [/avatar of a deer profile/] })

test('creates a deer profile with a cropped photo, and only one if the response is lost', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('deer_profile_banner').tap()
  await page.getByText('Old Crow').waitFor()

  await page.getByTestId('deer_add').tap()
  await page.getByTestId('deer_avatar').tap()
  await page
    .getByTestId(/^gallery_page_media_item\|/)
    .first()
    .tap()
  const cropButton = page.getByTestId('deer_crop_choose')
  await expect(cropButton).toBeEnabled()
  await pinch(page, await middleOf(page.getByRole('group', { name: /^Move and pinch/ })), 60, 160)
  await cropButton.tap()
  await expect(page.getByTestId('deer_avatar').locator('img')).toBeVisible()

  await page.getByLabel('Estimated age').fill('4.5')
  await expect(page.getByText('Give the deer a name.')).toBeVisible()
  await page.getByLabel('Name').fill('Tall Tines')
  await cloud.break({ match: 'POST /api/v1/deer-profiles', line: 'lost', times: 1 })
  await page.getByTestId('deer_save').tap()
  const tile = page.getByRole('button', { name: /^Tall Tines/ })
  await expect(tile).toHaveCount(1)
  await expect(tile.locator('img')).toBeVisible()

  await tile.tap()
  await page.getByRole('button', { name: 'More', exact: true }).tap()
  await page.getByRole('menuitem', { name: 'Edit' }).tap()
  await page.getByTestId('deer_avatar').tap()
  await page.getByRole('menuitem', { name: 'Remove photo' }).tap()
  await cloud.break({ match: '/avatar', status: 500 })
  await page.getByTestId('deer_save').tap()
  await expect(page.getByText('its old photo is still there')).toBeVisible({ timeout: 90_000 })
})

test('restores an unsaved deer profile, and closes its form after a slow save', async ({ page }) => {
  await signIn(page, accounts.ranch)
  const add = async () => {
    await page.getByTestId('deer_profile_banner').tap()
    await page.getByTestId('deer_add').tap()
  }
  await add()
  await page.goBack()
  await expect(page.getByTestId('deer_add')).toBeVisible()
  await page.getByTestId('deer_add').tap()
  await page.getByLabel('Name').fill('Late Buck')
  await page.reload()
  await add()
  await expect(page.getByLabel('Name')).toHaveValue('Late Buck')
  await cloud.break({ match: 'POST /api/v1/deer-profiles', line: 'wait', times: 1 })
  await page.getByTestId('deer_save').tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await cloud.mend()
  await expect(page.getByRole('button', { name: /^Late Buck/ })).toBeVisible()

  // The user leaves the form while it's being saved. The app doesn't ask whether to discard the changes, and shows
  // later whether they were saved.
  await page.getByTestId('deer_add').tap()
  await page.getByLabel('Name').fill('Later Buck')
  await cloud.break({ match: 'POST /api/v1/deer-profiles', line: 'wait', times: 1 })
  await page.getByTestId('deer_save').tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.goBack()
  await page.getByTestId('deer_add').tap()
  await expect(page.getByLabel('Name')).toHaveValue('')
  await page.goBack()
  await cloud.mend()
  await expect(page.getByText('Later Buck is saved')).toBeVisible()

  // The phone closes the app before the request has arrived. The form for the next new profile then shows the user's
  // input again.
  await page.getByTestId('deer_add').tap()
  await page.getByLabel('Name').fill('Lost Buck')
  await cloud.break({ match: 'POST /api/v1/deer-profiles', line: 'hang' })
  await page.getByTestId('deer_save').tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.goBack()
  await page.reload()
  await cloud.mend()
  await add()
  await expect(page.getByLabel('Name')).toHaveValue('Lost Buck')
})

test('removes a deer from the list if another phone has deleted it', async ({ page, localCloud }) => {
  const send = await otherPhone(localCloud.url, accounts.ranch)
  await signIn(page, accounts.ranch)
  await page.getByTestId('deer_profile_banner').tap()
  const deer = page.getByRole('button', { name: /^Old Crow/ })
  await deer.waitFor()
  await send('DELETE', '/api/v1/deer-profiles/1')
  await deer.tap()
  await expect(page.getByText('deleted on another phone')).toBeVisible()
  await expect(deer).toHaveCount(0)
})

test('the pages of a deer profile are accessible', async ({ page }) => {
  test.slow()
  await signIn(page, accounts.ranch)
  await page.getByTestId('deer_profile_banner').tap()
  const deer = page.getByRole('button', { name: /^Old Crow/ })
  await deer.waitFor()
  await expectAccessible(page)
  await deer.tap()
  await page.getByText('Est. age').waitFor()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'More', exact: true }).tap()
  await page.getByRole('menuitem', { name: 'Edit' }).tap()
  await page.getByLabel('Name').waitFor()
  await expectAccessible(page)
  await page.getByTestId('deer_avatar').tap()
  await page.getByRole('menuitem', { name: 'Choose another photo' }).tap()
  await page
    .getByTestId(/^gallery_page_media_item\|/)
    .first()
    .tap()
  await expect(page.getByTestId('deer_crop_choose')).toBeEnabled()
  await expectAccessible(page)
})
