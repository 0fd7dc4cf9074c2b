import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn, signInHere, test } from './app'
import { addShell, follow } from './shell'
import { waitUntilKept } from './stores'

/** The message of a photo that has just been taken. */
async function newPhoto(): Promise<string> {
  const [guid] = await cloud.takePhotos(accounts.cabin, 1)
  return `quarrowcam://media/1?imageGuid=${guid}`
}

/** From then on the app opens, and so do its pages, without a network. */
const expectFilesKept = (page: Page) =>
  expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/complete')))).toBe(true)

const photo = (page: Page) => page.getByTestId('mediaDetails_pager').getByRole('img').first()

test.beforeEach(({ page }) => addShell(page))

test('a link to a photo opens it over whatever the user is doing, and nothing typed is lost', async ({ page }) => {
  await openApp(page)
  // Signed out it waits.
  await follow(page, await newPhoto())
  await signInHere(page, accounts.cabin)
  await expect(photo(page)).toBeVisible()
  // Of one there is nothing to count.
  await expect(page).toHaveTitle(/^Photo –/)
  await page.goBack()

  await page.getByTestId('deviceList_expand|Cabin Trail').tap()
  await page.getByTestId('deviceList_onDemand|Cabin Trail').tap()
  await expect(page.getByRole('menu')).toBeVisible()
  await follow(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await expect(page.getByRole('menu')).toHaveCount(0)
  await page.goBack()

  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  await page.getByLabel('New group').fill('Lake')
  await follow(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await page.goBack()
  await expect(page.getByLabel('New group')).toHaveValue('Lake')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()

  // The new group opens at once.
  await page.getByRole('button', { name: 'Choose devices' }).tap()
  await page.getByLabel('Beaver Pond').check()
  await follow(page, await newPhoto())
  await expect(photo(page)).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.goBack()
  await expect(page.getByLabel('Beaver Pond')).toBeChecked()
  await page.getByRole('button', { name: 'Save' }).tap()

  // A link that leads home leaves page by page, and each may save first.
  await page.getByLabel('Group name').fill('Water')
  await follow(page, 'com.quarrow.cam://home')
  await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_my_groups').tap()
  await expect(page.getByRole('button', { name: 'Edit Water' })).toContainText('1 device')
})

test.describe('with links that lead nowhere', () => {
  test.use({ expectedErrors: [/Deep link parsing failed/] })

  test('each link says where it leads, or why it doesn’t, and back leads to where the user was', async ({ page }) => {
    await openApp(page)
    await page.getByTestId('login-demo').tap()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
    await follow(page, await newPhoto())
    // The demo knows nothing of the user's photos.
    await expect(page.getByText('Log in to open the link.')).toBeVisible()
    await page.reload()
    const answer = page.waitForResponse(response => response.url().endsWith('/device-management/devices'))
    await signInHere(page, accounts.cabin)
    const devices = (await (await answer).json()) as { deviceId: number; name: string }[]
    const { deviceId } = devices.find(({ name }) => name === 'Pine Hollow') ?? {}

    await follow(page, 'quarrowcam://media/1?imageGuid=gone')
    await expect(page.getByText('This photo is no longer there.')).toBeVisible()
    await follow(page, 'quarrowcam://gallery/999999?minCreatedDatetime=2026')
    await expect(page.getByText('This camera isn’t in your account.')).toBeVisible()
    await follow(page, 'quarrowcam://media/?imageGuid=torn')
    await expect(page.getByText('This link doesn’t lead anywhere in the app.')).toBeVisible()
    await follow(page, 'quarrowcam://liveView/999999')

    const [from, until] = [-2, 1].map(days => new Date(Date.now() + days * 86_400_000).toISOString())
    for (let times = 0; times < 2; times++) {
      await follow(page, `quarrowcam://gallery/${deviceId}?minCreatedDatetime=${from}&maxCreatedDatetime=${until}`)
      await expect(page.getByRole('heading', { name: 'Pine Hollow', level: 1 })).toBeVisible()
    }
    await expect(page.getByRole('button', { name: /^Remove the filter/ })).toBeVisible()
    await follow(page, await newPhoto())
    await expect(photo(page)).toBeVisible()
    await page.goBack()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  })
})

test.describe('from strangers', () => {
  test.use({ expectedErrors: [/Deep link parsing failed/] })

  test('no link starts a camera, adds a device or costs anything by itself', async ({ page }) => {
    await page.route('https://stranger.example/**', route => route.fulfill({ contentType: 'text/html', body: '<a>' }))
    const answer = page.waitForResponse(response => response.url().endsWith('/device-management/devices'))
    await signIn(page, accounts.ranch)
    const devices = (await (await answer).json()) as { deviceId: number; name: string }[]
    const { deviceId } = devices.find(({ name }) => name === 'Creek Crossing') ?? {}
    const [watching, adding] = [
      `quarrowcam://liveView/${deviceId}`,
      'https://app.brackenly.example/onboarding?model=301&imei=860000000000101',
    ]
    for (const link of [watching, adding]) {
      await page.goto('https://stranger.example/')
      const address = new URL(`/open-app?link=${encodeURIComponent(link)}`, process.env.APP_URL)
      await page.evaluate(href => void setTimeout(() => location.assign(href)), address.href)
      await expect(page.getByText('This link doesn’t lead anywhere in the app.')).toBeVisible()
    }
    await page.goto('https://stranger.example/')
    await page.evaluate(src => {
      document.body.innerHTML = `<iframe src="${src}"></iframe>`
    }, process.env.APP_URL)
    await expect.poll(() => page.frames()[1]?.url()).toMatch(/^chrome-error:/)
    await page.goto('/')
    // An installed app gets them from the phone.
    for (const [link, question] of [
      [watching, 'Watch Creek Crossing live?'],
      [adding, 'Add Scout Dark …\u20600101 to your account?'],
    ] as const) {
      await follow(page, link)
      await expect(page.getByRole('dialog', { name: question })).toBeVisible()
      await page.getByRole('button', { name: 'Cancel' }).tap()
      await expect(page.getByRole('dialog')).toHaveCount(0)
    }
    expect((await cloud.liveView()).told).toEqual([])
    expect(await cloud.onboarding()).toEqual({ activations: [], starts: [] })
    await follow(page, watching)
    await page.getByRole('button', { name: 'Start live view' }).tap()
    await expect(page.getByLabel('Live picture from Creek Crossing')).toBeVisible()
  })
})

test('a notification opens its photo in the window that is open', async ({ page, context }) => {
  await context.grantPermissions(['notifications'])
  await signIn(page, accounts.cabin)
  const devTools = await context.newCDPSession(page)
  const registered = new Promise<string>(resolve =>
    devTools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations: [first] }) => {
      if (first) resolve(first.registrationId)
    }),
  )
  await devTools.send('ServiceWorker.enable')
  const registrationId = await registered
  // Until its first files are there, the worker hears nothing.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  const { origin } = new URL(page.url())
  const link = await newPhoto()
  const shown = () =>
    page.evaluate(async () => {
      const { serviceWorker } = navigator
      return (await (await serviceWorker.ready).getNotifications()).map(({ title, body }) => `${title}: ${body}`)
    })
  // A worker that is just starting may miss one.
  await expect(async () => {
    for (const data of ['A buck at the creek', JSON.stringify({ title: 'New photo', body: 'Cabin Trail', link })]) {
      await devTools.send('ServiceWorker.deliverPushMessage', { origin, registrationId, data })
    }
    await page.waitForTimeout(500)
    expect(await shown()).toEqual(
      expect.arrayContaining(['New photo: Cabin Trail', 'Quarrow Cam: A buck at the creek']),
    )
  }).toPass()
  await context.serviceWorkers()[0]?.evaluate(async () => {
    const worker = globalThis as unknown as { registration: ServiceWorkerRegistration }
    const notification = (await worker.registration.getNotifications()).find(({ data }) => data)
    const tapped = Object.assign(new Event('notificationclick'), { notification, waitUntil: () => {} })
    dispatchEvent(tapped)
  })
  await expect(photo(page)).toBeVisible()

  // Without a window it opens one, which asks the worker where it leads, and a reload doesn't lead there again.
  await page.goto('about:blank')
  await context.serviceWorkers()[0]?.evaluate(async data => {
    // Browsers let it do so only while a finger is on a notification.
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
  test.use({ expectedErrors: [/no connection|Failed to fetch|Flagsmith/], keepsApp: true })

  test('a notification that is tapped there opens its photo as soon as the line is back', async ({ page, context }) => {
    await signIn(page, accounts.cabin)
    const link = await newPhoto()
    await expectFilesKept(page)
    await context.setOffline(true)
    await follow(page, link)
    await expect(page.getByText('It opens by itself when you have a signal.')).toBeVisible()
    await context.setOffline(false)
    await expect(photo(page)).toBeVisible()
    await page.goBack()
    await expect(page.getByTestId('deviceList_view_mode')).toBeVisible()
  })

  test('a web link opens a camera’s photos', async ({ page, context }) => {
    await page.goto('/open-app?id=Pine')
    await expect(page).toHaveURL('/')
    await signInHere(page, accounts.cabin)
    await expect(page.getByText('This camera isn’t in your account.')).toBeVisible()
    const answer = page.waitForResponse(response => response.url().endsWith('/device-management/devices'))
    await page.reload()
    const devices = (await (await answer).json()) as { deviceId: number; name: string }[]
    const { deviceId } = devices.find(({ name }) => name === 'Pine Hollow') ?? {}
    await waitUntilKept(page, 'CamerasDB')
    await expectFilesKept(page)
    await context.setOffline(true)
    await page.goto(`/open-app?id=${deviceId}`)
    await expect(page.getByTestId('gallery_tab')).toHaveAttribute('aria-current', 'page')
    await expect(page.getByRole('button', { name: 'Remove the filter Pine Hollow' })).toBeVisible()
  })
})
