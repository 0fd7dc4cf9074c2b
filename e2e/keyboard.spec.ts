/*
 * Operates the app by keyboard and checks where the focus lands after each larger step: on the
 * heading of a new page, on the control that opened a menu or a closed view, or near an item that
 * has gone. A shared helper walks to a control key by key, so a control that can't be reached that
 * way fails the test. The focus carries over from one step to the next, so the order of the steps
 * matters. In the later tests, clicks only lead to the place under test.
 */
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, password, signIn, test } from './app'

const maxStops = 40

/** Moves the focus to a control with the Tab key, then presses Enter. */
async function press(page: Page, control: Locator, key = 'Tab'): Promise<void> {
  // The control only has to exist in the page; it doesn't have to be visible yet.
  await control.waitFor({ state: 'attached' })
  for (let stop = 0; stop < maxStops; stop++) {
    // The focus is checked before each key press, so a control that already has it gets Enter at
    // once, and one three stops away gets it after three presses. With 40 checks, a control can be
    // at most 39 presses away.
    if (await control.evaluate(element => element === document.activeElement)) return page.keyboard.press('Enter')
    await page.keyboard.press(key)
  }
  throw new Error(`${control} isn’t within ${maxStops} stops`)
}

const heading = (page: Page, name: string | RegExp) => page.getByRole('heading', { level: 1, name })

test('signs in, requests a photo, pauses a video and opens a device on the map by keyboard only', async ({ page }) => {
  await cloud.setPace(200)
  await cloud.takePhotos(accounts.cabin, 1, 'video')
  await openApp(page)
  await press(page, page.getByTestId('login-button'))
  await expect(heading(page, 'Log in')).toBeFocused()
  const email = page.getByLabel('Email')
  // The helper also sends Enter to the field; what matters here is that the focus is in it for
  // typing.
  await press(page, email)
  await page.keyboard.type(accounts.cabin.email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('wrong')
  await page.keyboard.press('Enter')
  const field = page.getByLabel('Password', { exact: true })
  await expect(field).toBeFocused()
  await expect(field).toHaveAccessibleDescription(/Wrong email or password/)
  // Selects the wrong password, so that typing replaces it instead of adding to it.
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type(password)
  await page.keyboard.press('Enter')

  await page
    .getByTestId(/deviceList_device_card/)
    .first()
    .waitFor()
  await expect(heading(page, 'Quarrow Cam')).toBeFocused()
  await expect(heading(page, 'Quarrow Cam')).toHaveCSS('outline-style', 'solid')
  await press(page, page.getByRole('button', { name: 'Skip the list' }))
  await expect(page.getByTestId('home_tab')).toBeFocused()
  // The previous step moved the focus past the list to the tab bar, so the way to a device's card
  // leads backwards.
  await press(page, page.getByTestId('deviceList_expand|Cabin Trail'), 'Shift+Tab')
  const requestButton = page.getByTestId('deviceList_onDemand|Cabin Trail')
  await press(page, requestButton)
  await expect(page.getByRole('menuitem', { name: 'Photo' })).toBeFocused()
  await page.keyboard.press('Enter')
  // The menu item that had the focus is gone after the choice, so the focus has to return to the
  // button that opened the menu.
  await expect(requestButton).toBeFocused()
  await expect(page.getByTestId('deviceList_device_card|Cabin Trail')).toContainText('Waiting for the camera')

  await page.keyboard.press('Control+End')
  await press(page, page.getByTestId('gallery_tab'))
  await expect(heading(page, /^Gallery/)).toBeFocused()
  const videoTile = page
    .getByTestId(/^gallery_page_media_item\|/)
    .filter({ has: page.getByTestId('gallery_video_playicon') })
  await press(page, videoTile.first().getByRole('button'))
  // Accepts any total from 600 to 609, so the test doesn't depend on the exact number of items.
  await expect(heading(page, /of 60\d/)).toBeFocused()
  const video = page.getByTestId('mediaDetails_video_player')
  const isPaused = () => video.evaluate((element: HTMLVideoElement) => element.paused)
  // The video has to be playing first. Otherwise, the check after the space key could pass just
  // because playback hadn't started.
  await expect.poll(isPaused).toBe(false)
  await page.keyboard.press('Space')
  await expect.poll(isPaused).toBe(true)
  await expect(page.getByRole('button', { name: 'Play' })).toBeVisible()
  const details = page.getByRole('region', { name: 'Information' })
  await press(page, page.getByRole('button', { name: 'More details' }))
  await expect(details).toBeFocused()
  // Each Escape closes one layer: the first the details, the second the opened video. The focus
  // goes back to the control that opened the layer.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'More details' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(videoTile.first().getByRole('button')).toBeFocused()

  await page.keyboard.press('Control+End')
  await press(page, page.getByTestId('camera_map_tab'))
  await expect(heading(page, 'Map')).toBeFocused()
  const device = page.getByRole('list', { name: 'Your devices' }).getByRole('button', { name: 'Beaver Pond' })
  await press(page, device)
  await expect(page.getByTestId('cameraMap_card|Beaver Pond')).toBeInViewport()
  await page.keyboard.press('Escape')
  await expect(device).toBeFocused()

  await press(page, page.getByTestId('profile_tab'))
  await press(page, page.getByTestId('accountLogOut'))
  await press(page, page.getByRole('dialog').getByRole('button', { name: 'Log out' }))
  await page.getByTestId('login-button').waitFor()
  // The button that was pressed no longer exists after logging out, so the focus moves to the main
  // area of the start page.
  await expect(page.getByRole('main')).toBeFocused()
})

test('keeps the keyboard focus in a calendar dialog after choosing a year', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('gallery_tab').click()
  await page.getByTestId('gallery_page_filter').click()
  // Pressing the key through the locator focuses the button first, so the dialog opens from the
  // keyboard as well.
  await page.getByRole('button', { name: /^Date/ }).press('Enter')
  const dialog = page.getByRole('dialog')
  await press(page, dialog.getByRole('button', { name: /choose a year/ }))
  await press(page, dialog.getByRole('button', { name: '2025', exact: true }))
  await expect(dialog).toBeFocused()
})

test('keeps the keyboard focus near an item that is moved or deleted', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await page.getByTestId('profile_tab').click()
  await page.getByRole('button', { name: 'My groups' }).click()
  const move = page.getByRole('button', { name: 'Move Creek Bottom' })
  await press(page, move)
  // Within the menu, the arrow keys move the focus, not Tab.
  await press(page, page.getByRole('menuitem', { name: 'Down one' }), 'ArrowDown')
  // Positions count from zero, so the group is now second. Its button is found by name, wherever
  // the group moves.
  await expect(page.getByRole('listitem').nth(1)).toContainText('Creek Bottom')
  await expect(move).toBeFocused()

  await press(page, page.getByRole('button', { name: 'Delete Creek Bottom' }))
  await press(page, page.getByRole('dialog').getByRole('button', { name: 'Delete' }))
  await expect(move).toHaveCount(0)
  // The deleted group took its focused button with it, so the focus is expected on the same button
  // of a remaining group.
  await expect(page.getByRole('button', { name: 'Move Food Plots' })).toBeFocused()
})
