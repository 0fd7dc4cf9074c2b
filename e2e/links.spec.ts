/*
 * Opens links to photos, galleries, live views and the home page in every situation in which they
 * can reach the app: signed out, signed in, in demo mode, above unsaved input, from other
 * websites, from notifications and without a network. Most tests open a link as the native app
 * would, and the others go through the web address `/open-app` or the service worker. They then
 * check which page or message appears and where going back leads. Device IDs are picked up from
 * the app's own loading of its devices, so the listener has to be there before that happens.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, signInHere, test } from './app'
import { waitUntilStored } from './browser_storage'
import { openLink, simulateNativeApp, waitForDeviceIds } from './native_app'
import { otherPhone } from './other_phone'

/** Takes a photo and returns the link of its notification. */
async function newPhoto(): Promise<string> {
  const [guid] = await cloud.takePhotos(accounts.cabin, 1)
  return `quarrowcam://media/1?imageGuid=${guid}`
}

/** Waits until the service worker has cached the app, so that it opens without a network. */
const waitUntilAppCached = (page: Page) =>
  expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/complete')))).toBe(true)

const photo = (page: Page) => page.getByTestId('mediaDetails_pager').getByRole('img').first()

// Runs before a test opens the app, so the simulation is in place when the first page loads.
test.beforeEach(({ page }) => simulateNativeApp(page))

test('opens a linked photo above any page, and keeps unsaved input', async ({ page }) => {
  await openApp(page)
  // If the user isn't signed in yet, the app opens the link after the sign-in.
  await openLink(page, await newPhoto())
  await signInHere(page, accounts.cabin)
  await expect(photo(page)).toBeVisible()
  // With a single photo, the title has no counter.
  await expect(page).toHaveTitle(/^Photo –/)
  await page.goBack()

  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await page.getByTestId('deviceList_onDemand|Cabin Trail').tap()
  await expect(page.getByRole('menu')).toBeVisible()
  // The menu is still open here. The photo has to replace it, and going back must not bring it up
  // again.
  await openLink(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await expect(page.getByRole('menu')).toHaveCount(0)
  await page.goBack()

  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  // This name isn't saved yet, so it would be lost if the link reloaded the app or replaced the
  // page.
  await page.getByLabel('New group').fill('Lake')
  await openLink(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await page.goBack()
  await expect(page.getByLabel('New group')).toHaveValue('Lake')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()

  // After adding a group, its page opens by itself.
  await page.getByRole('button', { name: 'Choose devices' }).tap()
  await page.getByLabel('Beaver Pond').check()
  // This link can't be opened above the dialog.
  await openLink(page, 'com.quarrow.cam://home')
  await expect(page.getByText('Finish this first, then tap the link again.')).toBeVisible()
  // Unlike the link to the home page, a photo doesn't need the dialog to be finished. Locators by
  // role skip hidden elements, so the count of 0 means that the dialog is out of the way. It comes
  // back with its checkbox still checked.
  await openLink(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.goBack()
  await expect(page.getByLabel('Beaver Pond')).toBeChecked()
  await page.getByRole('button', { name: 'Save' }).tap()

  // A link to the home page closes the open pages one by one, so that each can save its changes.
  await page.getByLabel('Group name').fill('Water')
  await openLink(page, 'com.quarrow.cam://home')
  await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  // The new name shows that the group's page saved its input while the link closed it, and the one
  // device is Beaver Pond, chosen in the dialog.
  await expect(page.getByRole('button', { name: 'Edit Water' })).toContainText('1 device')
})

test('plays a high-quality video that is opened by its link', async ({ page, localCloud }) => {
  await cloud.setWallet(accounts.cabin, ['4471'])
  const [guid] = await cloud.takePhotos(accounts.cabin, 1, 'videoPreview')
  const phone = await otherPhone(localCloud.url, accounts.cabin)
  await cloud.setPace(1)
  // Another phone of the same account requests the high-quality version, so this page first meets
  // the video through the link.
  await phone('PATCH', `/api/v1/file-manager/images/${guid}/hq/request?force=true`)
  await signIn(page, accounts.cabin)
  await openLink(page, `quarrowcam://media/1?imageGuid=${guid}`)
  const video = page.getByTestId('mediaDetails_video_player')
  // A visible player could still be stuck, so the position has to get past half a second.
  await expect.poll(() => video.evaluate((each: HTMLVideoElement) => each.currentTime)).toBeGreaterThan(0.5)
})

test('closes no page that is asking whether to discard input', async ({ page }) => {
  await signIn(page, accounts.cabin)
  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await page.getByTestId('deviceList_settings|Cabin Trail').tap()
  // The emptied name is an unsaved change, so going back asks a question instead of leaving the
  // page.
  await page.getByTestId('settings_device_name').fill('')
  await page.goBack()
  const question = page.getByRole('dialog', { name: /^Discard/ })
  await question.waitFor()
  // Going home would have to close the page that is asking, so the app refuses the link and leaves
  // the question open.
  await openLink(page, 'com.quarrow.cam://home')
  await expect(page.getByText('Finish this first, then tap the link again.')).toBeVisible()
  await expect(question).toBeVisible()
  // A linked photo opens above the question, and going back returns to it.
  await openLink(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await page.goBack()
  await expect(question).toBeVisible()
})

test.describe('after the server has ended the session', () => {
  // Requests of an ended session fail, so errors that end in 401 or 403 are part of this test.
  test.use({ expectedErrors: [/40[13]$/] })

  test('opens a link after the next sign-in', async ({ page }) => {
    await signIn(page, accounts.cabin)
    const link = await newPhoto()
    // The photo exists before the session ends. The app learns of the end while it opens the link,
    // and has to keep the link until the user has signed in again.
    await cloud.revoke()
    await openLink(page, link)
    await expect(page.getByText('You’ve been logged out')).toBeVisible()
    await signInHere(page, accounts.cabin)
    await expect(photo(page)).toBeVisible()
  })
})

test.describe('with invalid links', () => {
  test.use({ expectedErrors: [/Deep link parsing failed/] })

  test('opens the linked page or explains why it can’t, and goes back to the previous page', async ({ page }) => {
    await openApp(page)
    await page.getByTestId('login-demo').tap()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
    await openLink(page, await newPhoto())
    // The user's photos aren't available in demo mode.
    await expect(page.getByText('Log in to open the link.')).toBeVisible()
    await page.reload()
    // Not awaited yet, because it has to listen before the sign-in makes the app load its devices.
    // Awaiting it here would block the test.
    const deviceIds = waitForDeviceIds(page)
    await signInHere(page, accounts.cabin)
    const deviceId = (await deviceIds).get('Pine Hollow')

    // Each kind of failure has its own explanation: a photo that doesn't exist, a camera of nobody
    // in this account, and a path without its number.
    await openLink(page, 'quarrowcam://media/1?imageGuid=gone')
    await expect(page.getByText('This photo or video is no longer there.')).toBeVisible()
    await openLink(page, 'quarrowcam://gallery/999999?minCreatedDatetime=2026')
    await expect(page.getByText('This camera isn’t in your account.')).toBeVisible()
    await openLink(page, 'quarrowcam://media/?imageGuid=torn')
    await expect(page.getByText('This link doesn’t lead anywhere in the app.')).toBeVisible()
    await openLink(page, 'quarrowcam://liveView/999999')

    // A day has 86,400,000 ms, so the range begins 48 hours ago and ends 24 hours from now.
    const [from, until] = [-2, 1].map(days => new Date(Date.now() + days * 86_400_000).toISOString())
    // The second time, the gallery is already open. The check of the heading fails if it finds two
    // matches, so the page must not be shown twice.
    for (let times = 0; times < 2; times++) {
      await openLink(page, `quarrowcam://gallery/${deviceId}?minCreatedDatetime=${from}&maxCreatedDatetime=${until}`)
      await expect(page.getByRole('heading', { name: 'Pine Hollow', level: 1 })).toBeVisible()
    }
    await expect(page.getByRole('button', { name: /^Remove the filter/ })).toBeVisible()
    await openLink(page, await newPhoto())
    await expect(photo(page)).toBeVisible()
    // One step back from the photo leads to the list of cameras, not to the gallery that the
    // earlier link had opened.
    await page.goBack()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  })
})

test.describe('from other websites', () => {
  test.use({ expectedErrors: [/Deep link parsing failed/] })

  test('requires a confirmation before a link starts a camera or adds a device', async ({ page }) => {
    // The test itself answers for the other website, so no network is needed and the page still
    // has a foreign origin.
    await page.route('https://stranger.example/**', route => route.fulfill({ contentType: 'text/html', body: '<a>' }))
    const deviceIds = waitForDeviceIds(page)
    await signIn(page, accounts.ranch)
    const deviceId = (await deviceIds).get('Creek Crossing')
    const [liveViewLink, addDeviceLink] = [
      `quarrowcam://liveView/${deviceId}`,
      'https://app.brackenly.example/onboarding?model=301&imei=860000000000101',
    ]
    for (const link of [liveViewLink, addDeviceLink]) {
      await page.goto('https://stranger.example/')
      // Without the encoding, `&imei=…` would become a parameter of `/open-app` and be cut off
      // from the link.
      const address = new URL(`/open-app?link=${encodeURIComponent(link)}`, process.env.APP_URL)
      // The website has to start the navigation itself, since `page.goto` would count as an
      // address typed by the user. The timer lets `evaluate` return before the page goes away.
      // Otherwise, the call could fail with its destroyed context.
      await page.evaluate(href => void setTimeout(() => location.assign(href)), address.href)
      await expect(page.getByText('This link doesn’t lead anywhere in the app.')).toBeVisible()
    }
    await page.goto('https://stranger.example/')
    await page.evaluate(src => {
      document.body.innerHTML = `<iframe src="${src}"></iframe>`
    }, process.env.APP_URL)
    // The first frame is the page itself, so the second is the embedded app. Chromium shows an
    // internal error page there if a website may not embed an address.
    await expect.poll(() => page.frames()[1]?.url()).toMatch(/^chrome-error:/)
    await page.goto('/')
    // If the app is installed, the phone passes these links to it instead of opening them in a browser.
    for (const [link, question] of [
      [liveViewLink, 'Watch Creek Crossing live?'],
      [addDeviceLink, 'Add Scout Dark …\u20600101 to your account?'],
    ] as const) {
      // The question for the new device shows just the end of its number: 0101 of 860000000000101.
      // The escaped character before it is an invisible word joiner, which is part of the expected
      // name.
      await openLink(page, link)
      await expect(page.getByRole('dialog', { name: question })).toBeVisible()
      await page.getByRole('button', { name: 'Cancel' }).tap()
      await expect(page.getByRole('dialog')).toHaveCount(0)
    }
    // There is nothing to confirm for a camera without a plan.
    await openLink(page, `quarrowcam://liveView/${(await deviceIds).get('Truck Box Spare')}`)
    await expect(page.getByTestId('plan_head')).toContainText('No plan')
    await page.goBack()
    // Neither the two canceled questions nor the camera without a plan may have had an effect: no
    // camera was told anything, and no device was being added.
    expect((await cloud.liveView()).told).toEqual([])
    expect(await cloud.onboarding()).toEqual({ activations: [], starts: [] })
    // A newer link closes the question of the previous one.
    await openLink(page, addDeviceLink)
    await expect(page.getByRole('dialog', { name: 'Add Scout Dark' })).toBeVisible()
    await openLink(page, liveViewLink)
    await page.getByRole('button', { name: 'Start live view' }).tap()
    await expect(page.getByLabel('Live picture from Creek Crossing')).toBeVisible()
  })
})

test('opens a tapped notification’s photo in the open window, or in a new one', async ({ page, context }) => {
  await context.grantPermissions(['notifications'])
  await signIn(page, accounts.cabin)
  const devTools = await context.newCDPSession(page)
  // The listener comes before `enable`, because the browser may report the registrations as soon
  // as the domain is enabled. A report without registrations is skipped.
  const registered = new Promise<string>(resolve =>
    devTools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations: [first] }) => {
      if (first) resolve(first.registrationId)
    }),
  )
  await devTools.send('ServiceWorker.enable')
  const registrationId = await registered
  // The service worker receives messages only once it has cached its first files.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  const { origin } = new URL(page.url())
  const link = await newPhoto()
  const shown = () =>
    page.evaluate(async () => {
      const { serviceWorker } = navigator
      return (await (await serviceWorker.ready).getNotifications()).map(({ title, body }) => `${title}: ${body}`)
    })
  // Repeat this until both notifications appear, since a service worker that is just starting may miss a message.
  await expect(async () => {
    // A message can be plain text or JSON. The plain one is expected under the app's name, the
    // other under its own title.
    for (const data of ['A buck at the creek', JSON.stringify({ title: 'New photo', body: 'Cabin Trail', link })]) {
      await devTools.send('ServiceWorker.deliverPushMessage', { origin, registrationId, data })
    }
    await page.waitForTimeout(500)
    // Repeated attempts can deliver a message more than once, so additional notifications are
    // accepted.
    expect(await shown()).toEqual(
      expect.arrayContaining(['New photo: Cabin Trail', 'Quarrow Cam: A buck at the creek']),
    )
  }).toPass()
  // A test can't tap a notification of the system. Instead, this code runs in the service worker,
  // picks the notification that carries data and dispatches a plain event with the members of a
  // real one.
  await context.serviceWorkers()[0]?.evaluate(async () => {
    const worker = globalThis as unknown as { registration: ServiceWorkerRegistration }
    const notification = (await worker.registration.getNotifications()).find(({ data }) => data)
    const event = Object.assign(new Event('notificationclick'), { notification, waitUntil: () => {} })
    dispatchEvent(event)
  })
  await expect(photo(page)).toBeVisible()

  // If no window is open, the service worker opens one. The new window then requests the link from the service worker.
  // Reloading the window doesn't open the link again.
  await page.goto('about:blank')
  await context.serviceWorkers()[0]?.evaluate(async data => {
    // Replaces the functions that open windows, because browsers allow them only after a real tap on a notification.
    Object.defineProperty(globalThis, 'clients', { value: { matchAll: async () => [], openWindow: async () => {} } })
    const notification = { data, close: () => {} }
    dispatchEvent(Object.assign(new Event('notificationclick'), { notification, waitUntil: () => {} }))
  }, link)
  await page.goto('/')
  await expect(photo(page)).toBeVisible()
  await page.reload()
  await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  await expect(photo(page)).toHaveCount(0)
})

test.describe('without a network', () => {
  test.use({ expectedErrors: [/no connection|Failed to fetch|Flagsmith/], cachesApp: true })

  test('opens a notification’s photo as soon as the connection is back', async ({ page, context }) => {
    await signIn(page, accounts.cabin)
    const link = await newPhoto()
    await waitUntilAppCached(page)
    await context.setOffline(true)
    await openLink(page, link)
    await expect(page.getByText('It opens by itself when you have a signal.')).toBeVisible()
    // Nothing is tapped after this. The app has to remember the link and open it by itself.
    await context.setOffline(false)
    await expect(photo(page)).toBeVisible()
    await page.goBack()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  })

  test('opens a camera’s photos from a web link', async ({ page, context }) => {
    // `Pine` isn't the ID of a device. The address is replaced even before the sign-in, but the
    // link is kept, and its explanation follows afterwards.
    await page.goto('/open-app?id=Pine')
    await expect(page).toHaveURL('/')
    await signInHere(page, accounts.cabin)
    await expect(page.getByText('This camera isn’t in your account.')).toBeVisible()
    const deviceIds = waitForDeviceIds(page)
    // The reload makes the app load its devices again, this time with the listener in place. Both
    // the devices and the app itself have to be stored before the network goes, because the link
    // below starts the app anew.
    await page.reload()
    const deviceId = (await deviceIds).get('Pine Hollow')
    await waitUntilStored(page, 'CamerasDB')
    await waitUntilAppCached(page)
    await context.setOffline(true)
    await page.goto(`/open-app?id=${deviceId}`)
    await expect(page.getByTestId('gallery_tab')).toHaveAttribute('aria-current', 'page')
    await expect(page.getByRole('button', { name: 'Remove the filter Pine Hollow' })).toBeVisible()
  })
})
