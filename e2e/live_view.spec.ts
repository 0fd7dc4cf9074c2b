/*
 * Watches cameras of the local cloud and compares what the page shows with what the cloud has
 * recorded: what its cameras were told, and how many viewers are left. The central rule is that a
 * camera that was started is also stopped, and not twice, whether the user leaves by a button, a
 * link, a reload or a closed window. Other tests cover shared cameras, interruptions, the
 * selection of a zone, and saving photos and recordings. They poll the cloud, because a stop may
 * arrive after the page has already changed.
 */
import { networkInterfaces } from 'node:os'
import type { Locator, Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { openLink, simulateNativeApp, tapNotification, waitForDeviceIds } from './native_app'
import { otherPhone, shareDevice } from './other_phone'
import { savedFiles, setNextSharing, simulateHomeScreenApp, simulateSafari } from './safari'
import { drag, middleOf } from './touch'

// Uses a real WebRTC connection between the browser and a camera of the local cloud.

const hasNetwork = Object.values(networkInterfaces()).some(list => list?.some(({ internal }) => !internal))
// `internal` marks loopback addresses, so a machine that has nothing else is skipped.
test.skip(!hasNetwork, 'Browsers can’t connect to a camera on a machine without a network interface')

/**
 * Matches a video only once it is marked as shown, so waiting for it means more than waiting for
 * the element.
 */
const liveVideo = (page: Page) => page.locator('video[data-shown="true"]')

async function openLiveView(page: Page, camera: string): Promise<void> {
  const button = page.getByRole('button', { name: `Live view from ${camera}` })
  if (!(await button.isVisible())) await page.getByTestId(`deviceList_expand|${camera}`).tap()
  await button.tap()
}

async function watch(page: Page, camera: string): Promise<void> {
  await openLiveView(page, camera)
  await expect(liveVideo(page)).toBeVisible()
}

/**
 * A frozen picture fails because the position has to advance within half a second. A width of 0
 * would mean that no picture has arrived.
 */
async function expectToPlay(video: Locator): Promise<void> {
  const { time, size } = await video.evaluate(async (video: HTMLVideoElement) => {
    const before = video.currentTime
    await new Promise(resolve => setTimeout(resolve, 500))
    return { time: video.currentTime - before, size: video.videoWidth }
  })
  expect(time).toBeGreaterThan(0)
  expect(size).toBeGreaterThan(0)
}

/**
 * Asks the cloud rather than the page, so a request that got lost on its way isn't mistaken for a
 * stopped camera.
 */
const stops = async () => (await cloud.liveView()).told.filter(({ what }) => what === 'stop')

for (const { browser, isSafari } of [
  { browser: 'Chromium', isSafari: false },
  { browser: 'Safari', isSafari: true },
]) {
  test(`plays live video in ${browser}, and stops the camera exactly once however the user leaves`, async ({
    page,
  }) => {
    if (isSafari) await simulateSafari(page)
    await signIn(page, accounts.ranch)
    // Each camera is left in its own way, and the expected number of stops grows from 1 to 3 with
    // them.
    const waysToLeave = {
      'Creek Crossing': () => page.getByRole('button', { name: 'End live view' }).tap(),
      'Beaver Dam': () => page.goBack(),
      // The request that is sent while the page closes gets lost. The app repeats it at its next start.
      'Sycamore Bend': async () => {
        // Just one request is lost, so the repeated one gets through after the reload.
        await cloud.break({ match: '/stop', line: 'page', times: 1 })
        await page.reload()
      },
    }
    let leaveCount = 0
    for (const [camera, leave] of Object.entries(waysToLeave)) {
      await watch(page, camera)
      await expect(page.getByRole('status').filter({ hasText: /^Live$/ })).toBeAttached()
      await expectToPlay(liveVideo(page))
      // The video starts without sound here. Turning the sound on must not halt it, so playback is
      // measured again.
      if (isSafari) {
        await page.getByRole('button', { name: 'Turn on sound' }).tap()
        expect(await liveVideo(page).evaluate((video: HTMLVideoElement) => video.muted)).toBe(false)
        await expectToPlay(liveVideo(page))
      }
      await leave()
      leaveCount++
      await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
      await expect.poll(async () => (await stops()).length).toBe(leaveCount)
      await expect.poll(async () => (await cloud.liveView()).viewers).toBe(0)
    }
    // The polls above end as soon as the number is right, and would miss a second stop that comes
    // late. After all three cameras, there must still be three stops and three starts.
    expect(await stops()).toHaveLength(leaveCount)
    expect((await cloud.liveView()).told.filter(({ what }) => what === 'start')).toHaveLength(leaveCount)
  })
}

test('continues while the app opens in another window, which stops the camera if the first one is closed', async ({
  page,
  context,
}) => {
  await signIn(page, accounts.ranch)
  await watch(page, 'Creek Crossing')
  const otherWindow = await context.newPage()
  await otherWindow.goto('/')
  await otherWindow.getByTestId('home_tab').waitFor()
  // Gives the second window time to do harm. At its start, the app repeats stops that got lost,
  // and it must not take the running live view of the first window for one of these.
  await otherWindow.waitForTimeout(2000)
  await expectToPlay(liveVideo(page))
  expect(await stops()).toEqual([])
  // The first window's own request gets lost while it closes, so the stop that is counted below
  // has to come from the other window.
  await cloud.break({ match: '/stop', line: 'page', times: 1 })
  await page.close()
  await expect.poll(async () => (await stops()).length).toBe(1)
})

test('shows live video after a tap if an iPhone is in Low Power Mode', async ({ page }) => {
  await simulateSafari(page, { isInLowPowerMode: true })
  await signIn(page, accounts.ranch)
  await openLiveView(page, 'Creek Crossing')
  const button = page.getByRole('button', { name: 'Show live picture' })
  await button.waitFor()
  // Longer than the app waits for a picture before it reconnects. It must not reconnect while it waits for the tap.
  await page.waitForTimeout(10_000)
  await button.tap()
  // The connection should have lasted through the wait, so the tap just has to start the video.
  // The short limit leaves little time for anything else.
  await expect(liveVideo(page)).toBeVisible({ timeout: 2000 })
  await expect(button).toBeHidden()
  await expectToPlay(liveVideo(page))
})

test('opens a camera’s live view from a notification, and replaces it when another one is tapped', async ({ page }) => {
  const deviceIds = waitForDeviceIds(page)
  await signIn(page, accounts.ranch)
  for (const camera of ['Creek Crossing', 'Beaver Dam']) {
    const deviceId = (await deviceIds).get(camera)
    // Taps two identical notifications. The second tap must not open the live view again.
    for (let times = 0; times < 2; times++) await tapNotification(page, `quarrowcam://liveView/${deviceId}`)
    await expect(page.getByRole('heading', { name: camera })).toBeVisible()
    await expect(page.getByLabel(`Live picture from ${camera}`)).toHaveAttribute('data-shown', 'true')
  }
  // Four taps have opened two live views. So far, only the first camera is stopped, because the
  // second one has taken its place.
  await expect.poll(async () => (await stops()).length).toBe(1)
  await page.goBack()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  await expect.poll(async () => (await cloud.liveView()).viewers).toBe(0)
})

test('opens no live view of a shared camera from a notification', async ({ page }) => {
  await cloud.offer('Creek Crossing', accounts.cabin)
  await signIn(page, accounts.cabin)
  // Waits for the first list of devices, so that the next one contains the shared camera.
  await expect(page.getByTestId(/deviceList_device_card/).first()).toBeVisible()
  const deviceIds = waitForDeviceIds(page)
  await page.getByTestId('deviceList_invite|Creek Crossing').getByRole('button', { name: 'Accept' }).tap()
  // This message would replace the next one if it came later.
  await expect(page.getByText('is now one of your devices')).toBeVisible()
  await tapNotification(page, `quarrowcam://liveView/${(await deviceIds).get('Creek Crossing')}`)
  await expect(page.getByText('but not watch it live')).toBeVisible()
  // The app has to refuse before it contacts the camera, not after starting it.
  expect((await cloud.liveView()).told).toEqual([])
})

test('offers nothing that a shared camera with a paused plan can’t do, and says why', async ({ page, localCloud }) => {
  await shareDevice(localCloud.url, 'Creek Crossing', accounts.ranch, accounts.cabin)
  await cloud.pausePlan('Creek Crossing')
  const deviceIds = waitForDeviceIds(page)
  await signIn(page, accounts.cabin)
  const card = page.getByTestId('deviceList_device_card|Creek Crossing')
  await expect(card).toContainText('Plan is paused')
  await card.getByTestId('deviceList_expand|Creek Crossing').tap()
  // The pattern would also find buttons for live view and capturing. A list of texts has to match
  // in number too, so exactly these two may be there.
  await expect(card.getByRole('button', { name: /^(Settings|Remove|Live view|Capture)/ })).toHaveText([
    'Settings',
    'Remove',
  ])
  await tapNotification(page, `quarrowcam://liveView/${(await deviceIds).get('Creek Crossing')}`)
  await expect(page.getByRole('dialog')).toContainText('The camera’s owner can choose or resume one.')
})

test('ends the live view of a shared camera when its owner stops sharing it', async ({ page, localCloud }) => {
  const { stopSharing } = await shareDevice(localCloud.url, 'Creek Crossing', accounts.ranch, accounts.cabin)
  await signIn(page, accounts.cabin)
  await watch(page, 'Creek Crossing')
  // The viewer does nothing here. The app has to notice the change, leave the live view and drop
  // the camera from the list, while the user's own camera stays.
  await stopSharing()
  await expect(page.getByText('You can’t watch this camera anymore')).toBeVisible()
  await expect(page.getByTestId('deviceList_device_card|Cabin Trail')).toBeVisible()
  await expect(page.getByTestId('deviceList_device_card|Creek Crossing')).toHaveCount(0)
})

test('doesn’t interrupt somebody who has just started the same camera', async ({ page, localCloud }) => {
  await shareDevice(localCloud.url, 'Creek Crossing', accounts.ranch, accounts.cabin)
  const deviceIds = waitForDeviceIds(page)
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_expand|Creek Crossing').tap()
  const ownersPhone = await otherPhone(localCloud.url, accounts.ranch)
  // The owner starts the camera after this page has loaded its list, so the app can't know about
  // it from there.
  await ownersPhone('POST', `/api/v1/iot/liveview/${(await deviceIds).get('Creek Crossing')}/start`)
  await openLiveView(page, 'Creek Crossing')
  await expect(page.getByRole('dialog')).toContainText('Someone is watching')
  await page.getByRole('button', { name: 'OK' }).tap()
  // The one start is the owner's. The app has sent no start of its own, and no stop when the
  // dialog was closed, which would have ended the owner's live view.
  expect((await cloud.liveView()).told.map(({ what }) => what)).toEqual(['start'])
})

test.describe('with a weak signal', () => {
  // Matches any error that has a text, because this test breaks requests on purpose.
  test.use({ expectedErrors: [/./] })

  test('starts a camera again that didn’t get the request to stop', async ({ page }) => {
    await signIn(page, accounts.ranch)
    await cloud.setLiveView({ answersAfterMs: null })
    await openLiveView(page, 'Creek Crossing')
    // The first start has to reach the camera before the setting changes, so that it falls under
    // the earlier one.
    await expect.poll(async () => (await cloud.liveView()).told.length).toBe(1)
    await cloud.setLiveView({ answersAfterMs: 0 })
    for (const match of ['/stop', 'POST /api/v2/device-management/devices']) await cloud.break({ match, line: 'cut' })
    // The stop for the first start doesn't get through, so the camera isn't told that the viewer
    // has left. The next tap has to lead to a picture all the same.
    await page.reload()
    await page.getByRole('button', { name: 'Live view from Creek Crossing' }).tap()
    await expect(liveVideo(page)).toBeVisible()
  })
})

test('ends live view when a link opens another page', async ({ page }) => {
  await simulateNativeApp(page)
  await signIn(page, accounts.ranch)
  await watch(page, 'Creek Crossing')
  const [guid] = await cloud.takePhotos(accounts.ranch, 1)
  await openLink(page, `quarrowcam://media/1?imageGuid=${guid}`)
  await expect.poll(stops).toHaveLength(1)
  await expect(page.getByTestId('mediaDetails_pager').getByRole('img').first()).toBeVisible()
  // Going back from the photo leads to the list. The live view that the link has ended must not
  // start again.
  await page.goBack()
  await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()

  await watch(page, 'Beaver Dam')
  await openLink(page, 'com.quarrow.cam://home')
  await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  // The number includes the stop of Creek Crossing from above, so Beaver Dam adds just one.
  await expect.poll(stops).toHaveLength(2)
})

test('reconnects after a short interruption, and ends live view with a message after a long one', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await watch(page, 'Creek Crossing')
  // This interruption ends as soon as the app has reported it. The later one isn't ended, so the
  // app has to give up.
  await cloud.setLiveView({ isLineCut: true })
  await expect(page.getByText('Reconnecting')).toBeVisible()
  await cloud.setLiveView({ isLineCut: false })
  await expect(page.getByText('Reconnecting')).toBeHidden()
  await expect(liveVideo(page)).toBeVisible()

  await page.getByRole('button', { name: 'Record video' }).press('Enter')
  await expect(page.getByRole('timer', { name: 'Recording' })).toContainText('0:02')
  // Both waits begin before the connection is cut. The app then finishes and saves the recording
  // by itself, and a download or a short message could be over before a later wait began.
  const video = page.waitForEvent('download')
  const savedMessage = page.getByText('Video saved').waitFor()
  await cloud.setLiveView({ isLineCut: true })
  await expect(page.getByText('The connection to the camera was lost')).toBeVisible({ timeout: 30_000 })
  expect((await video).suggestedFilename()).toMatch(/^recording_/)
  await savedMessage
  // Reconnecting after the short interruption must not have stopped the camera, so there is one
  // stop for the whole test.
  await expect.poll(async () => (await stops()).length).toBe(1)
})

test('explains why a camera has ended the live view', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await watch(page, 'Creek Crossing')
  // The app has to turn the given reason into a dialog about the battery, and still stop the
  // camera.
  await cloud.setLiveViewState('StreamFailed', 'LowBattNight')
  await expect(page.getByRole('dialog', { name: 'Battery too low' })).toBeVisible()
  await expect.poll(stops).toHaveLength(1)
})

test('turns a panoramic camera to the selected zone, and saves a photo', async ({ page }) => {
  await signIn(page, accounts.ranch)
  const card = page.getByTestId('deviceList_expand|Bean Field')
  // Scrolls on by 400 pixels until the card is in view. The short limit of 100 ms keeps a failed
  // look from delaying the next scroll.
  await expect(async () => {
    await page.getByTestId('camerasPage-list-container').evaluate(list => list.scrollBy(0, 400))
    await expect(card).toBeInViewport({ timeout: 100 })
  }).toPass()
  await watch(page, 'Bean Field')

  // The wait has to begin before the tap, or a fast download could be missed.
  const photo = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Take photo' }).tap()
  expect((await photo).suggestedFilename()).toMatch(/^Image_.*\.png$/)

  const wheel = page.getByRole('region', { name: 'Where the camera looks' })
  await wheel.getByRole('button', { name: 'Zone 3' }).press('Enter')
  await expect.poll(async () => (await cloud.liveView()).told).toContainEqual({ what: 'rotate', body: 'Zone3' })
  // A finger that slides over the wheel selects the zone where it is lifted.
  await expect(wheel.locator('[data-look="active"]')).toHaveText('3')
  const [from, to] = [await middleOf(wheel.getByLabel('Zone 1')), await middleOf(wheel.getByLabel('Zone 2'))]
  // `drag` takes a distance, not a destination. For example, if the middles were at x = 100 and x
  // = 180, it would get 80.
  await drag(page, from, [to[0] - from[0], to[1] - from[1]])
  await expect.poll(async () => (await cloud.liveView()).told).toContainEqual({ what: 'rotate', body: 'Zone2' })
  // Turning the phone to landscape must keep both the selected zone and the running video.
  await page.setViewportSize({ width: 844, height: 390 })
  await expect(page.getByText('Zone 2', { exact: true })).toBeVisible()
  await expect(liveVideo(page)).toBeVisible()
})

test('saves photos and recordings through the share sheet if the app is on an iPhone’s home screen', async ({
  page,
}) => {
  await simulateHomeScreenApp(page)
  await signIn(page, accounts.ranch)
  await watch(page, 'Creek Crossing')
  // The first share sheet is closed without saving. The app must not report success then, but
  // offer the photo again.
  await setNextSharing(page, 'closed')
  await page.getByRole('button', { name: 'Take photo' }).tap()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Save this photo?')
  await expect(page.getByText('Photo saved')).toBeHidden()
  await dialog.getByRole('button', { name: 'Save', exact: true }).tap()
  await expect(page.getByText('Photo saved')).toBeVisible()
  // The closed sheet has left no file, so the photo is there once and not twice.
  expect(await savedFiles(page)).toEqual([expect.stringMatching(/\.png$/)])
  // The outcome of these two shares is never reported. The second round shows that the app isn't
  // left waiting for the first one. The counts include the photo from above.
  for (const count of [2, 3]) {
    await setNextSharing(page, 'neverReported')
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect.poll(() => savedFiles(page)).toHaveLength(count)
  }

  await page.getByRole('button', { name: 'Record video' }).press('Enter')
  await expect(page.getByRole('timer', { name: 'Recording' })).toContainText('0:01')
  // Leaving the page ends the recording when the user's last tap no longer allows sharing. The app
  // therefore has to ask on the next page, where a tap on the button permits it.
  await setNextSharing(page, 'needsTap')
  await page.goBack()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  await expect(dialog).toContainText('Save this video?')
  await dialog.getByRole('button', { name: 'Save', exact: true }).tap()
  await expect(page.getByText('Video saved')).toBeVisible()
  // Three photos and one video.
  expect(await savedFiles(page)).toHaveLength(4)
})
