/*
 * Lets two clients change the same account: the page under test, and requests sent directly to the
 * server as the other phone. Each half opens something in the page, renames it from outside, and
 * then changes something else in the page. The new name must appear there and survive the saving,
 * first for a feeding program and then for a device group.
 */
import { accounts, expect, signIn, test } from './app'
import { otherPhone } from './other_phone'
import { goBack, press } from './touch'

test('keeps a name that was changed on another phone when an open page saves other changes', async ({
  page,
  localCloud,
}) => {
  const send = await otherPhone(localCloud.url, accounts.ranch)
  const programs = '/api/v1/feeder/program'
  const groups = '/api/v1/device-management/group'
  await signIn(page, accounts.ranch)
  await page.getByTestId('deviceList_view_mode').tap()
  await page.getByRole('menuitemradio', { name: 'List in groups', exact: true }).tap()
  await page.getByTestId('deviceList_group_chip|Feeders').tap()
  await press(page, 'Feeding for Oak Flat Feeder')
  await press(page, 'Open Morning and evening')
  const firstTime = page.getByRole('region', { name: 'Feeding times' }).getByRole('switch').first()
  await firstTime.waitFor()
  // Programs carry their name in name and groups in groupName, so one search serves both. It gives
  // undefined if nothing matches, which the last two checks use.
  const findId = (all: { id: number; name?: string; groupName?: string }[], name: string) =>
    all.find(each => each.name === name || each.groupName === name)?.id
  const program = findId(await send('GET', `${programs}s`), 'Morning and evening')
  await send('PATCH', `${programs}/${program}`, { name: 'Daybreak' })
  // Changing a feeding time also reloads the programs, so the page now shows the name that the other phone has given
  // this program.
  await firstTime.tap()
  await expect(page.getByLabel('Program name')).toHaveValue('Daybreak')
  await goBack(page)
  await expect(page.getByRole('button', { name: 'Open Daybreak' })).toBeVisible()
  await goBack(page)

  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  await press(page, 'Edit Creek Bottom, 7 devices')
  const group = findId(await send('GET', groups), 'Creek Bottom')
  // The page was opened with the old name, so saving its devices must not send that name back.
  await send('PATCH', `${groups}/${group}`, { groupName: 'Willow Creek' })
  await press(page, 'Choose devices')
  await page.getByRole('dialog').getByLabel('Beaver Dam').click()
  await press(page, 'Save')
  await expect(page.getByLabel('Group name')).toHaveValue('Willow Creek')
  await goBack(page)
  await expect(page.getByRole('button', { name: 'Edit Willow Creek' })).toBeVisible()
  // Asks the server itself, since the page could show the new name although the old one was saved.
  expect(findId(await send('GET', groups), 'Creek Bottom')).toBeUndefined()
  expect(findId(await send('GET', `${programs}s`), 'Morning and evening')).toBeUndefined()
})
