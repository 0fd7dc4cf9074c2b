/*
 * Plays a user who adds, edits, draws and shares markers, lines and areas in the whole app, and
 * compares the screen with what the server has stored. A test signs in, opens the map and then
 * works through the same controls as a user. `cloud.break` makes chosen requests fail, hang or
 * lose their response, either a given number of times or until `cloud.mend`. `otherPhone` sends
 * requests past the app, to read the server's data or to change it behind the app's back. Tests of
 * restarts wait until unsaved work is in the phone's storage before they reload, since anything
 * else would be lost.
 */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, password, signIn, signOut, test, expect as usualExpect } from './app'
import {
  keepCuttingDatabases,
  prepareLostDatabases,
  returnWithLostDatabases,
  returnWithoutReload,
} from './lost_databases'
import { otherPhone } from './other_phone'
import { drag, middleOf, pinch, tapTwice } from './touch'

/**
 * The user's simulated location. Markers made with `startMarker` are placed here, and the recorded
 * path leads north from here.
 */
const start = { latitude: 46.0935, longitude: -89.6412, accuracy: 5 }

// A lower resolution keeps the map fast: the test browser renders it without a graphics chip.
test.use({
  deviceScaleFactor: 1,
  geolocation: start,
  permissions: ['geolocation', 'clipboard-read', 'clipboard-write'],
  // Each time a test changes the simulated location, the browser briefly has none, which the app logs as an error.
  expectedErrors: [/fetch device location/],
})
const expect = usualExpect.configure({ timeout: 60_000 })
// Twice the timeout of a single `expect`, so one slow step doesn't use up the time of the whole
// test.
test.setTimeout(120_000)

async function openMap(page: Page): Promise<void> {
  await page.getByTestId('camera_map_tab').tap()
  // The button for new markers serves as the sign that the map's page is ready to use.
  await page.getByTestId('cameraMap_add_marker_btn').waitFor({ timeout: 60_000 })
}

/** Begins a marker named "Back gate" at the user's location, without saving it. */
async function startMarker(page: Page): Promise<void> {
  await page.getByTestId('cameraMap_add_marker_btn').tap()
  await page.getByTestId('marker_my_location').tap()
  await page.getByTestId('marker_kind|gate').tap()
  // The label is matched by its beginning, so it may contain more text after "Name".
  await page.getByLabel(/^Name/).fill('Back gate')
}

/**
 * Takes the way through the filter and the list, which works wherever the map is and whatever
 * covers the object there.
 */
async function openFromList(page: Page, kind: 'Markers' | 'Lines' | 'Areas', name: string): Promise<void> {
  await page.getByTestId('cameraMap_filter_btn').tap()
  await page.getByTestId('map_filter_list').tap()
  await page.getByRole('tab', { name: kind }).tap()
  await page.getByTestId(`map_object|${name}`).tap()
}

/**
 * Used both to select the requests that should fail and to send requests as another phone.
 */
const markerPath = 'marker-management/marker'

/** Waits until the phone has stored unsaved work that contains the text. */
const waitUntilStored = (page: Page, word: string) =>
  expect.poll(async () => (await page.evaluate(readUnsavedWork)).some(record => record.includes(word))).toBe(true)

/** Reads the unsaved markers and shapes from the phone's storage. Runs in the page. */
const readUnsavedWork = async () => {
  // Playwright sends this function to the browser as text, so it can't use anything from the
  // module around it.
  const databases = await indexedDB.databases()
  const { name = '' } = databases.find(({ name }) => name?.endsWith('.data')) ?? {}
  return new Promise<string[]>(resolve => {
    // Without a version number, the database opens as it is and isn't upgraded.
    indexedDB.open(name).onsuccess = event => {
      const db = (event.target as IDBOpenDBRequest).result
      const request = db.transaction('entries').objectStore('entries').index('box').getAll('MapWorkDB')
      request.onsuccess = () => {
        // An open connection could block the app when it upgrades or deletes this database.
        db.close()
        // The records stay JSON text, so that `waitUntilStored` can search them without knowing
        // their structure.
        resolve((request.result as { valueJson: string }[]).map(({ valueJson }) => valueJson))
      }
    }
  })
}

test('adds, changes and deletes a marker; keeps the input after errors, and creates no duplicate if a response is lost', async ({
  page,
}) => {
  const { cabin } = accounts
  // Counts equal names, so a marker that was saved twice gives 2.
  const count = async (name: string) => (await cloud.mapObjects(cabin)).filter(each => each === name).length
  await signIn(page, cabin)
  await openMap(page)
  await startMarker(page)
  const save = page.getByTestId('marker_save')
  // Fails just once, so the second tap on the same button gets through without filling in the form
  // again.
  await cloud.break({ match: `POST /api/v1/${markerPath}`, status: 400, times: 1 })
  await save.tap()
  await expect(page.getByText('The marker wasn’t saved')).toBeVisible()
  // The app can't tell from a lost response whether the server has stored the marker. It has to
  // finish saving without creating a second one, which the count below confirms.
  await cloud.break({ match: `POST /api/v1/${markerPath}`, line: 'lost', times: 1 })
  await save.tap()
  await expect(page.getByTestId('cameraMap_filter_btn')).toBeVisible()
  expect(await count('Back gate')).toBe(1)

  await openFromList(page, 'Markers', 'Back gate')
  await page.getByRole('button', { name: 'Edit' }).tap()
  await page.getByLabel(/^Name/).fill('Locked gate')
  await cloud.break({ match: `PATCH /api/v1/${markerPath}`, status: 400, times: 1 })
  await save.tap()
  await expect(page.getByText('The marker wasn’t saved')).toBeVisible()
  await expect(page.getByLabel(/^Name/)).toHaveValue('Locked gate')
  await save.tap()
  await expect(page.getByTestId('cameraMap_filter_btn')).toBeVisible()
  // The marker was renamed, not copied: none is left with the old name, and there is one with the
  // new name.
  expect([await count('Back gate'), await count('Locked gate')]).toEqual([0, 1])

  await openFromList(page, 'Markers', 'Locked gate')
  await page.getByRole('button', { name: 'Edit' }).tap()
  // Names are matched as parts by default, so without `exact` other buttons whose names contain
  // "Delete" would match as well.
  await page.getByRole('button', { name: 'Delete', exact: true }).tap()
  // Has no `times`, so the deletion hangs until `cloud.mend`.
  await cloud.break({ match: `DELETE /api/v1/${markerPath}`, line: 'wait' })
  // Searches within the dialog, because the form behind it has a button with the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  // The form closes after the deletion, although the user has stopped waiting for it.
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await cloud.mend()
  await expect(page.getByTestId('cameraMap_filter_btn')).toBeVisible()
  // The request went on in the background: giving up the wait doesn't cancel the deletion.
  expect(await count('Locked gate')).toBe(0)
})

test('changes the animal and the coordinates of a sighting, and closes an open question once it is saved', async ({
  page,
  localCloud,
}) => {
  const { cabin } = accounts
  await signIn(page, cabin)
  await openMap(page)
  await openFromList(page, 'Markers', 'Two does')
  await page.getByRole('button', { name: 'Edit' }).tap()
  // The form grows until it fills the screen. Meanwhile, Playwright would scroll to the button, which closes the form.
  await page.waitForFunction(() => {
    const form = document.querySelector('[data-full]')
    // Allows a difference of less than a pixel, since scroll positions can be fractions.
    return form !== null && Math.abs(form.scrollTop - form.clientHeight) < 1
  })
  await page.getByRole('button', { name: 'More', exact: true }).tap()
  await page.getByRole('dialog').getByText('Buck', { exact: true }).tap()
  await page.getByRole('button', { name: 'Move it on the map' }).tap()
  await page.getByTestId('marker_coordinates').tap()
  await page.getByLabel('Latitude').fill('46.099')
  // Keeps the request open, so that "Cancel" is tapped while the app is still saving.
  await cloud.break({ match: `PATCH /api/v1/${markerPath}`, line: 'wait' })
  await page.getByTestId('marker_save').tap()
  await page.getByRole('button', { name: 'Cancel', exact: true }).tap()
  await expect(page.getByText('Stop saving?')).toBeVisible()
  await cloud.mend()
  await expect(page.getByTestId('cameraMap_filter_btn')).toBeVisible()
  // The question has become pointless as soon as the marker is saved, so it must close without an
  // answer.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Asks the server directly. The app's own display could show the new values even if they had
  // never been sent.
  const send = await otherPhone(localCloud.url, cabin)
  const { markers } = await send('POST', '/api/v1/marker-management/category/filter', { Categories: ['all'] })
  const sighting = markers.find(({ name }: { name: string }) => name === 'Two does')
  expect(sighting).toMatchObject({ category: 'Sightings_BigGame_Buck', latitude: 46.099 })
})

/** Adds a location to a photo's metadata, as phones do. */
function withLocation(file: string): Buffer {
  // The photo in the repository is used as a base, and gets its location in memory only.
  const photo = readFileSync(file)
  const place = Buffer.from('Exif\0\0 46.096 N 89.642 W')
  // The header of a JPEG's Exif segment. The length counts its own two bytes: the text has 24
  // bytes, so 26 is written. The high byte is fixed at 0, so the text may have at most 253 bytes.
  const segment = Buffer.from([0xff, 0xe1, 0, place.length + 2])
  // A JPEG has to begin with its two-byte start marker. The new segment follows right after it,
  // before all others.
  return Buffer.concat([photo.subarray(0, 2), segment, place, photo.subarray(2)])
}

test.describe('databases that the phone refuses', () => {
  test.use({ expectedErrors: [/fetch device location|database/i] })

  test('reloads the app while a marker is edited, but not before a new photo is saved', async ({ page }) => {
    // Has to run before the app opens its first database, so it comes before signing in.
    await prepareLostDatabases(page)
    await signIn(page, accounts.cabin)
    await openMap(page)
    await startMarker(page)
    const name = page.getByLabel(/^Name/)
    // The reload discards the page's memory. Without this wait, the marker might not be in the
    // storage yet.
    await waitUntilStored(page, 'Back gate')
    await returnWithLostDatabases(page, 'refused')
    // The page was loaded anew, so the test has to go back to the map, where the unsaved marker
    // opens again.
    await page.getByTestId('camera_map_tab').tap()
    await expect(name).toHaveValue('Back gate')

    // The phone's camera opens, which sends the app to the background.
    await page.getByRole('button', { name: 'More details' }).tap()
    // Starts to listen before the tap, or the event could be missed.
    const picker = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add photos' }).tap()
    // The file picker belongs to the current page. If the app reloaded now, the photo chosen next
    // would have nowhere to go.
    await returnWithoutReload(page)
    await (await picker).setFiles('public/assets/demo/buck.jpg')
    const photo = page.getByRole('button', { name: 'Delete photo 1' })
    await expect(photo).toBeVisible()
    // The photo is in the form, but a refused database can't store it. A reload would lose it, so
    // the app has to go on without one.
    await returnWithoutReload(page)
    await expect(photo).toBeVisible()
    await page.getByTestId('marker_save').tap()
    // The databases are still refused, as only a reload ends that. Saving to the server must work
    // without them.
    await expect.poll(() => cloud.mapObjects(accounts.cabin)).toContain('Back gate')
  })
})

test('restores an unsaved marker with its photo after a restart', async ({ page }) => {
  // Closes the open connections every 1.5 seconds, also after the reload, so each step has to cope
  // with a lost database.
  await keepCuttingDatabases(page)
  const { cabin } = accounts
  await signIn(page, cabin)
  await openMap(page)
  await startMarker(page)
  await page.getByRole('button', { name: 'More details' }).tap()
  await page
    .getByTestId('marker_photo_picker')
    .setInputFiles({ name: 'IMG_1.JPG', mimeType: 'image/jpeg', buffer: withLocation('public/assets/demo/buck.jpg') })
  const photo = page.getByRole('button', { name: 'Delete photo 1' })
  await expect(photo).toBeVisible()
  const savedPhoto = await photo.getByRole('presentation').evaluate(async each => {
    const file = await fetch((each as HTMLImageElement).src)
    // Latin-1 turns each byte into one character. This makes it possible to search the binary file
    // for text.
    return new TextDecoder('latin1').decode(await file.arrayBuffer())
  })
  expect(savedPhoto.slice(0, 200)).toMatch(/JFIF/)
  // The location that `withLocation` wrote into the file must not leave the phone with the photo.
  expect(savedPhoto).not.toContain('46.096 N')
  // Waits for the photo itself, which is stored as a data URL. The marker's name alone may be
  // stored earlier.
  await waitUntilStored(page, 'data:image')

  await page.reload()
  await page.getByTestId('camera_map_tab').tap()
  await expect(page.getByLabel(/^Name/)).toHaveValue('Back gate')
  await expect(page.getByRole('button', { name: 'Delete photo 1' })).toBeVisible()
  await page.getByTestId('marker_save').tap()
  await expect(page.getByTestId('cameraMap_tools_btn')).toBeVisible()
  expect(await cloud.mapObjects(cabin)).toContain('Back gate')
  await openFromList(page, 'Markers', 'Back gate')
  // Saved photos have an "Open" button, while those in the form have "Delete". So this proves that
  // the photo arrived with the marker.
  await expect(page.getByRole('button', { name: 'Open photo 1' })).toBeVisible()
})

test('warns at an unpaid bill that logging out deletes an unsaved marker, but doesn’t ask if nothing is lost', async ({
  page,
}) => {
  const { cabin } = accounts
  await signIn(page, cabin)
  await openMap(page)
  await startMarker(page)
  await waitUntilStored(page, 'Back gate')
  await cloud.setWallet(cabin, ['0003'], 8)
  // The app learns about the changed account only when it starts again. The bill then covers the
  // map, and the unsaved marker can't be seen.
  await page.reload()
  const bill = page.getByRole('heading', { name: 'Your last bill is unpaid' })
  const logOut = page.getByRole('button', { name: 'Log out' })
  const question = page.getByRole('dialog', { name: 'Log out?' })
  await bill.waitFor()
  await logOut.tap()
  await expect(question).toContainText('it will be lost')
  await question.getByRole('button', { name: 'Cancel' }).tap()
  // Canceling must leave the user at the bill, still signed in and with the marker kept.
  await expect(question).toHaveCount(0)
  await expect(bill).toBeVisible()
  await logOut.tap()
  await question.getByRole('button', { name: 'Log out' }).tap()
  await page.getByTestId('login-button').waitFor()

  await page.getByTestId('login-button').tap()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByTestId('loginPageForm-login-button').tap()
  // The first logout deleted the marker, so there is nothing left to lose. The login page must
  // follow directly; an open question would stop the test here.
  await logOut.tap()
  await page.getByTestId('login-button').waitFor()
})

test('restores an unfinished line with its points after a restart', async ({ page, localCloud }) => {
  const { cabin } = accounts
  await signIn(page, cabin)
  await openMap(page)
  await page.getByTestId('cameraMap_tools_btn').tap()
  await page.getByTestId('map_tool|line').tap()
  // Draws the line far away from the cameras. The map opens at the cameras after a restart, so it has to move to the
  // restored line.
  for (let step = 0; step < 8; step++) {
    // Each press moves the map a little, and the pause lets it come to rest before the next one.
    await page.getByRole('region', { name: 'Drawn map' }).press('ArrowLeft')
    await page.waitForTimeout(400)
  }
  // Adds the first point at the center of the map; the tap on the next line sets the second one
  // elsewhere.
  await page.getByTestId('map_add_point').tap()
  await page.touchscreen.tap(120, 300)
  // The second element is only for screen readers, and updated later.
  const length = page.getByText(/^Length/).first()
  // Takes the first number from the text, so "Length: 52.5 yd" gives 52.5. Without a number, the
  // result is 0.
  const yards = async () => Number(/[\d.]+/.exec((await length.textContent()) ?? ''))
  const yardsBefore = await yards()
  // In the stored JSON, this sequence separates two objects of a list, so both points have been
  // saved once it appears.
  await waitUntilStored(page, '},{')
  await page.reload()
  await page.getByTestId('camera_map_tab').tap()
  // After the reload, the map is centered on the line. The next point is added at this center.
  await page.getByTestId('map_add_point').tap()
  await expect.poll(yards).toBeGreaterThan(yardsBefore)
  // From the middle of the line, the third point adds about half of its length: 100 yards become
  // about 150. If the map had opened at the distant cameras, the line would be far longer than
  // twice.
  expect(await yards()).toBeLessThan(2 * yardsBefore)
  await page.getByRole('button', { name: 'Undo' }).tap()
  // The undo has to give exactly the old length, so the two restored points are unchanged.
  await expect.poll(yards).toBe(yardsBefore)
  const lengthBefore = await length.textContent()
  await page.getByRole('region', { name: 'Drawn map' }).press('ArrowRight')
  await page.waitForTimeout(500)
  // Moving the map alone must not change the line.
  await expect(length).toHaveText(lengthBefore ?? '')
  await page.getByTestId('map_drawing_done').tap()
  await page.getByLabel(/^Name/).fill('New fence')
  await page.getByTestId('map_tool_save').tap()
  await expect(page.getByTestId('cameraMap_tools_btn')).toBeVisible()
  const send = await otherPhone(localCloud.url, cabin)
  const { mapTools } = await send('POST', '/api/v1/marker-management/category/filter', { Categories: ['all'] })
  const { shape } = mapTools.find(({ name }: { name: string }) => name === 'New fence')
  // The points are separated by commas. Two parts mean that the undone third point wasn't saved.
  expect(shape.split(',')).toHaveLength(2)
})

test('opens a marker by keyboard, and reports invalid coordinates while they are typed', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openMap(page)
  const gate = page.getByRole('button', { name: 'Creek gate' })
  await gate.press('Enter')
  await expect(page.getByRole('region', { name: 'Creek gate' })).toBeFocused()
  await page.keyboard.press('Escape')
  // Closing the details returns the focus to where it came from. Otherwise, keyboard users would
  // have to start again at the top of the page.
  await expect(gate).toBeFocused()

  await page.getByTestId('cameraMap_add_marker_btn').tap()
  await page.getByTestId('marker_coordinates').tap()
  await page.getByTestId('marker_kind|gate').tap()
  await page.getByLabel('Latitude').fill('95')
  // Uses a decimal comma, as in many countries. Correcting just the latitude enables the button
  // below, so this value has to be accepted.
  await page.getByLabel('Longitude').fill('-89,64')
  await page.getByLabel('Longitude').blur()
  await expect(page.getByText('Between -90 and 90')).toBeVisible()
  await expect(page.getByTestId('marker_save')).toBeDisabled()
  await page.getByLabel('Latitude').fill('46.09')
  const save = page.getByTestId('marker_save')
  await expect(save).toBeEnabled()

  // On a small screen, the form is longer than the visible part, so the focused control has to be
  // scrolled into view.
  await page.setViewportSize({ width: 360, height: 640 })
  const more = page.getByRole('button', { name: 'More details' })
  await page.getByLabel('Longitude').focus()
  await page.keyboard.press('Tab')
  await expect(more).toBeFocused()
  // A control that isn't displayed has no box. `NaN` then makes the comparison fail instead of
  // passing by chance.
  const topOf = async (control: Locator) => (await control.boundingBox())?.y ?? Number.NaN
  // The focused button must be at least 44 px higher than the save button, so that the latter
  // doesn't cover it.
  expect(await topOf(more)).toBeLessThan((await topOf(save)) - 44)
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  // The opened details follow directly in the tab order, so their first field is reached with one
  // key.
  await expect(page.getByLabel('Story')).toBeFocused()
})

test('closes a saved soil, even if the user reads about soils meanwhile', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openMap(page)
  await openFromList(page, 'Areas', 'Clover plot')
  await page.getByTestId('map_tool_soils').tap()
  await page.getByRole('button', { name: 'Sherless fine sandy loam' }).tap()
  // Two seconds in which the user can open the explanation while the soil is still being saved.
  await cloud.break({ match: 'marker-management/maptool', delayMs: 2000, times: 1 })
  const save = page.getByRole('button', { name: 'Save as an area' })
  await save.tap()
  await page.getByRole('button', { name: 'About these numbers' }).tap()
  await expect(page.getByText('The soil was saved as an area.')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).tap()
  // The button belongs to the soil's page. When it is gone, the page has closed, although
  // something else was open when the response came.
  await expect(save).toBeHidden()
})

test('merges changes to a marker from two phones', async ({ page, localCloud }) => {
  const { cabin } = accounts
  const send = await otherPhone(localCloud.url, cabin)
  const rename = async (from: string, to: string) => {
    // Reads the marker anew for each change, so the request contains the latest fields and differs
    // from them only in the name.
    const { markers } = await send('POST', '/api/v1/marker-management/category/filter', { Categories: ['all'] })
    const { markerId, ...fields } = markers.find(({ name }: { name: string }) => name === from)
    await send('PATCH', `/api/v1/${markerPath}/${markerId}`, { ...fields, name: to })
  }
  await signIn(page, cabin)
  await openMap(page)
  const gate = page.getByRole('button', { name: 'Creek gate' })
  // The app has to know the old name before the other phone changes it; otherwise there would be
  // no conflict.
  await gate.waitFor()
  await rename('Creek gate', 'Old gate')
  await gate.press('Enter')
  await expect(page.getByRole('region', { name: 'Old gate' })).toBeVisible()
  await rename('Old gate', 'Iron gate')
  await page.getByRole('button', { name: 'Share' }).tap()
  // The link isn't copied at first, since the user would share something else than what was on the
  // screen. The new state is shown, and a second tap shares it.
  await expect(page.getByText('It was changed or deleted on another phone.')).toBeVisible()
  await expect(page.getByRole('region', { name: 'Iron gate' })).toBeVisible()
  await page.getByRole('button', { name: 'Share' }).tap()
  await expect(page.getByText('Link copied')).toBeVisible()
  await page.getByRole('button', { name: 'Edit' }).tap()
  // The field's label depends on the kind of marker, so either one is accepted.
  await page.getByLabel('Notes').or(page.getByLabel('Story')).fill('The chain is on the left.')
  // Both phones now change the same marker, but different fields: this one the text, the other one
  // the name.
  await rename('Iron gate', 'Oak gate')
  await page.getByTestId('marker_save').tap()
  await expect(page.getByRole('button', { name: 'Oak gate' })).toBeVisible()
  await page.getByRole('button', { name: 'Oak gate' }).press('Enter')
  // Together with the new name above, this shows that neither change has overwritten the other.
  await expect(page.getByText('The chain is on the left.')).toBeVisible()
})

test('photos of markers, drawing and the map filter are accessible', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openMap(page)
  await page.getByRole('button', { name: 'Ten-pointer' }).press('Enter')
  // The check covers what is on the page at that moment, so it has to wait for the photos.
  await page.getByRole('button', { name: 'Open photo 1' }).waitFor()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Edit' }).tap()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await page.getByTestId('cameraMap_tools_btn').tap()
  await page.getByTestId('map_tool|area').tap()
  await expectAccessible(page)
  // Leaves the drawing mode first, because the filter is opened from the normal map.
  await page.getByRole('button', { name: 'Stop drawing' }).tap()
  await page.getByTestId('cameraMap_filter_btn').tap()
  await page.getByTestId('map_filter_list').waitFor()
  await expectAccessible(page)
  await page.getByTestId('map_filter_list').tap()
  await page.getByTestId('map_object|Ten-pointer').waitFor()
  await expectAccessible(page)
})

test('enlarges a photo of a marker, and goes on to the next one', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await openMap(page)
  await page.getByRole('button', { name: 'Ten-pointer' }).press('Enter')
  await page.getByRole('button', { name: 'Open photo 1' }).tap()
  const photo = page.getByRole('img', { name: 'Photo 1 of 2' })
  const middle = await middleOf(photo)
  const width = async () => Math.round((await photo.boundingBox())?.width ?? 0)
  // The fingers move from 60 to 120 px apart, which doubles the photo from 390 to 780 px.
  await pinch(page, middle, 60, 120)
  expect(await width()).toBe(780)
  await drag(page, middle, [150, 0])
  // The enlarged photo stops with its left edge at the edge of the screen. The drag moves within
  // the photo and doesn't turn to another one.
  await expect.poll(async () => (await photo.boundingBox())?.x).toBe(0)
  await tapTwice(page, page.getByRole('region', { name: 'Photos (2)' }))
  expect(await width()).toBe(390)
  // At its normal size, the photo has nothing to pan, so a similar drag now goes on to the next
  // one.
  await drag(page, middle, [-200, 0])
  await expect(page.getByRole('heading', { name: 'Photo 2 of 2' })).toBeVisible()
})

test('shows only the stored markers to a user whose markers the server refuses', async ({ page }) => {
  // Matches all requests for markers, whatever their method, and lasts until `cloud.mend`.
  const refuse = () => cloud.break({ match: 'marker-management', status: 403, code: 'NotAllowedForUserSubscription' })
  // Refused from the start, so the phone has no stored markers and the list is empty.
  await refuse()
  await signIn(page, accounts.cabin)
  await openMap(page)
  await page.getByTestId('cameraMap_filter_btn').tap()
  await page.getByTestId('map_filter_list').tap()
  await expect(page.getByText('No markers here')).toBeVisible()
  await cloud.mend()
  await page.reload()
  await openMap(page)
  const marker = page.getByRole('button', { name: 'Ten-pointer' })
  // The markers must have been loaded once before they are refused again, as the app can then show
  // only what it has stored.
  await marker.waitFor()
  await refuse()
  await marker.press('Enter')
  await expect(page.getByText('More details come with a camera’s active plan.')).toBeVisible()
})

test('continues a recorded path after a restart, and shares it with another user by link', async ({
  page,
  context,
}) => {
  const { cabin, ranch } = accounts
  // Counts on through both walks, so the second one continues where the first one ended instead of
  // returning to the start.
  let north = 0
  const walk = async () => {
    for (let step = 0; step < 4; step++) {
      // A step of 0.0002 degrees to the north is about 22 meters, or 24 yards.
      await context.setGeolocation({ ...start, latitude: start.latitude + ++north * 0.0002 })
      await page.waitForTimeout(500)
    }
  }
  await signIn(page, cabin)
  await openMap(page)
  await page.getByTestId('cameraMap_tools_btn').tap()
  await page.getByTestId('map_tool|walk').tap()
  // Before GPS is ready, the phone only knows the nearest cell tower.
  await context.setGeolocation({ ...start, latitude: start.latitude + 0.008, accuracy: 1400 })
  await page.getByTestId('walk_start').tap()
  // An accuracy of 1400 meters is too vague for a path, so this location must not become its first
  // point.
  await expect(page.getByText('Waiting for GPS…')).toBeVisible()
  await walk()
  // Four locations make three steps, about 73 yards, so two digits are expected. With the distant
  // cell tower as a point, it would be more than 900 yards.
  await expect(page.getByText(/^Length: \d\d\.\d* yd/)).toBeVisible()

  // Signing out would delete the path.
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('accountLogOut').tap()
  await expect(page.getByRole('dialog')).toContainText('it will be lost')

  // Reloads with the question still open. Neither the question nor the reload may delete the path.
  await page.reload()
  await page.getByTestId('camera_map_tab').tap()
  await page.getByRole('button', { name: 'Resume' }).tap()
  await walk()
  await page.getByTestId('walk_finish').tap()
  await page.getByTestId('map_tool_save').tap()
  // Without a name, the path isn't saved, and the form stays open for it.
  await expect(page.getByText('Give the path a name')).toBeVisible()
  await page.getByLabel('Name').fill('Ridge path')
  await page.getByTestId('map_tool_save').tap()
  await openFromList(page, 'Lines', 'Ridge path')
  await page.getByRole('button', { name: 'Share' }).tap()
  await expect(page.getByText('Link copied')).toBeVisible()
  const message = await page.evaluate(() => navigator.clipboard.readText())
  // Only the path and the query of the link are used, so it opens in the app under test whatever
  // host it names.
  const { pathname, search } = new URL(/https?:\S+/.exec(message)?.[0] ?? '')

  await page.goBack()
  await signOut(page)
  await signIn(page, ranch)
  await page.goto(pathname + search)
  await page.getByTestId('map_tool_edit').tap()
  await expect(page.getByText('It’s yours now')).toBeVisible()
  // The second user gets an own copy in the own account, not just a view of the path.
  expect(await cloud.mapObjects(ranch)).toContain('Ridge path')
})

test('opens a tapped marker among two thousand', async ({ page }) => {
  // Has to come before signing in, so that the app loads all markers at its start.
  await cloud.addMarkers(accounts.cabin, 2000)
  await signIn(page, accounts.cabin)
  await openMap(page)
  await expect(async () => {
    // The tap is repeated until it opens a marker, since the first ones may come before the
    // markers are drawn. The short timeout of 2 seconds keeps a missed tap from using up the usual
    // 60.
    await page.touchscreen.tap(195, 350)
    await expect(page.getByRole('button', { name: 'Directions' })).toBeVisible({ timeout: 2000 })
  }).toPass()
  await page.getByRole('button', { name: 'Edit' }).tap()
  await expect(page.getByTestId('marker_save')).toBeVisible()
})

test('the list of markers, a marker and its form are accessible', async ({ page }) => {
  // Triples the time limit to six minutes, since four pages are checked one after the other.
  test.slow()
  await signIn(page, accounts.cabin)
  await openMap(page)
  await page.getByTestId('cameraMap_filter_btn').tap()
  await page.getByTestId('map_filter_list').waitFor()
  await expectAccessible(page)
  await page.getByTestId('map_filter_list').tap()
  // Any marker will do, so the test doesn't depend on the names or their order.
  const marker = page.getByTestId(/^map_object/).first()
  await marker.waitFor()
  await expectAccessible(page)
  await marker.tap()
  await page.getByRole('button', { name: 'Edit' }).waitFor()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Edit' }).tap()
  await page.getByTestId('marker_save').waitFor()
  await expectAccessible(page)
})
