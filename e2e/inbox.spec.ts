/*
 * Tests the inbox from the user's side and compares it with what the cloud received. The tests
 * read, follow and delete messages, open one that is already gone from the server, and render one
 * with hostile HTML. They reach the inbox through the notifications button of the device list, and
 * the request log of the cloud shows what the app really loaded. Listeners for a request, response
 * or popup are set up before the step that triggers it, because they don't report earlier events.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, openApp, signIn, signInHere, signOut, test } from './app'
import { sendFromNativeApp, simulateNativeApp } from './native_app'

/**
 * A test ID given as a string must match completely, so these two locators tell the states of the
 * button apart. Tests that don't care about the state use a pattern that matches both.
 */
const unread = (page: Page) => page.getByTestId('deviceList_notifications_unread')
const allRead = (page: Page) => page.getByTestId('deviceList_notifications')

test('opens messages, follows their links and deletes them', async ({ page }) => {
  await simulateNativeApp(page)
  await openApp(page)
  // An urgent message appears as soon as the home page opens, and disappears by itself.
  await sendFromNativeApp(page, 'inAppMessage', 'The gate is open')
  await signInHere(page, accounts.cabin)
  await expect(page.getByText('The gate is open')).toBeVisible()
  // This waits until the message has gone by itself; nothing here closes it.
  await expect(page.getByText('The gate is open')).toHaveCount(0)
  await unread(page).tap()
  const rows = page.getByRole('listitem')
  await expect(rows).toHaveCount(3)
  await rows.first().getByRole('button').tap()
  await page.getByRole('button', { name: 'Open its settings' }).tap()
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: 'Delete' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(rows).toHaveCount(2)
  // The message's content was loaded only once and then kept, because outdoors a second request might fail.
  expect((await cloud.requests()).filter(request => request.endsWith('/content'))).toHaveLength(1)
  // The button is disabled when no unread message is left, which the button on the home page then
  // confirms.
  await expect(page.getByRole('button', { name: 'Mark all as read' })).toBeDisabled()
  await page.goBack()
  await expect(allRead(page)).toBeVisible()

  // A new message shows immediately, and only to its recipient.
  await cloud.sendMessage(accounts.cabin, { title: 'For Hannah', html: '<p>Hello Hannah</p>' })
  await expect(unread(page)).toBeVisible()
  await signOut(page)
  await signInHere(page, accounts.europe)
  await page.getByTestId(/^deviceList_notifications/).tap()
  await expect(rows).toHaveCount(3)
  await expect(page.getByText('For Hannah')).toHaveCount(0)
})

test.describe('a message that was deleted on another phone', () => {
  test.use({ expectedErrors: [/Read message/] })

  test('disappears when the user opens it', async ({ page }) => {
    // The pattern ends at "inbox", so it matches the list of messages but not a longer path such
    // as ".../inbox/5/content".
    const response = page.waitForResponse(/\/push\/channels\/[^/]+\/inbox$/)
    await signIn(page, accounts.cabin)
    await page.getByTestId(/^deviceList_notifications/).tap()
    const rows = page.getByRole('listitem')
    await expect(rows).toHaveCount(3)
    // The first entry of the response has to be the message in the first row, because that row is
    // opened below.
    const [newest] = (await (await response).json()) as { readonly id: string }[]
    // The request comes from the test and not from the page, so the app still lists the message
    // until the user opens it.
    await fetch(`${(await response).url()}/${newest?.id}`, { method: 'DELETE' })
    await rows.first().getByRole('button').tap()
    await expect(page.getByText('was deleted on another phone')).toBeVisible()
    await expect(rows).toHaveCount(2)
  })
})

test.describe('a malicious message', () => {
  test.use({ expectedErrors: [/Content Security Policy|Blocked script|sandbox/] })

  test('can’t run scripts, navigate by itself or load anything but images', async ({ page }) => {
    // This also signs the user in. The message's URLs then point to the cloud itself, so that its
    // request log can show which of them were loaded.
    const { origin } = new URL(await cloudUrl(page))
    const attack = 'parent.document.title = "taken"'
    await cloud.sendMessage(accounts.cabin, {
      title: 'You have won',
      html: `<script>${attack}</script><img src="${origin}/seen.png" onerror='${attack}'>
        <link rel="stylesheet" href="${origin}/style.css"><iframe src="${origin}/frame"></iframe>
        <meta http-equiv="refresh" content="0;url=${origin}/refresh"><a href='javascript:${attack}'>Script</a>
        <form action="${origin}/form"><button>Send</button></form><a href="${origin}/away" target="_top">Away</a>
        <p style="min-height: 100vh; color: black">It would like to fill the screen.</p>`,
    })
    await page.getByTestId(/^deviceList_notifications/).tap()
    await page.getByRole('button', { name: /You have won/ }).tap()
    const message = page.frameLocator('iframe[title="You have won"]')
    // The message's links are found as buttons of the page, outside the frame, while the form's
    // button below is inside it.
    await page.getByRole('button', { name: 'Script' }).tap()
    await expect(page.getByText('The link didn’t open')).toBeVisible()
    // A link to an external page opens in a new window, and only when the user taps it.
    const externalPage = page.waitForEvent('popup')
    await page.getByRole('button', { name: 'Away' }).tap()
    await (await externalPage).close()
    await message.getByRole('button', { name: 'Send' }).tap()
    // The image is the one resource that may load. Its arrival shows that the content was rendered
    // and that requests from it reach the log; without that, the empty list below would prove
    // little.
    await expect.poll(async () => (await cloud.requests()).some(request => request.endsWith('/seen.png'))).toBe(true)
    const blockedRequests = (await cloud.requests()).filter(request =>
      /\/(style\.css|frame|refresh|form)$/.test(request),
    )
    expect(blockedRequests).toEqual([])
    expect(await page.title()).not.toBe('taken')
    await expect(page.getByRole('heading', { name: 'You have won' })).toBeVisible()
    // A message with black text needs a white background.
    await expect(message.locator('html')).toHaveCSS('background-color', 'rgb(255, 255, 255)')
    // The paragraph is as high as the frame, so a frame that adapts to its content could grow
    // forever: with 16 px of margins, 600 px would become 616, then 632. Ten animation frames are
    // enough to notice that.
    const growth = await page.locator('iframe').evaluate(async frame => {
      const before = frame.clientHeight
      for (let frames = 0; frames < 10; frames++) await new Promise(requestAnimationFrame)
      return frame.clientHeight - before
    })
    expect(growth).toBe(0)
  })
})

/** Signs in, and returns the URL to which the app sends its request for the user's devices. */
async function cloudUrl(page: Page): Promise<string> {
  const request = page.waitForRequest(/device-management\/devices/)
  await simulateNativeApp(page)
  await signIn(page, accounts.cabin)
  return (await request).url()
}

test('messages are accessible', async ({ page }) => {
  // Triples the time limit of this test.
  test.slow()
  await signIn(page, accounts.cabin)
  await page.getByTestId(/^deviceList_notifications/).tap()
  // Without a row to wait for, the check could run on a page that is still loading.
  await page.getByRole('listitem').first().waitFor()
  await expectAccessible(page)
})
