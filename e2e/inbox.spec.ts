import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility'
import { accounts, cloud, expect, openApp, signIn, signInHere, signOut, test } from './app'
import { addShell, tell } from './shell'

const unread = (page: Page) => page.getByTestId('deviceList_notifications_unread')
const allRead = (page: Page) => page.getByTestId('deviceList_notifications')

test('messages are read with a tap, do what their links say, and go when they are deleted', async ({ page }) => {
  await addShell(page)
  await openApp(page)
  // What can't wait shows as soon as the home is there, and goes by itself.
  await tell(page, 'inAppMessage', 'The gate is open')
  await signInHere(page, accounts.cabin)
  await expect(page.getByText('The gate is open')).toBeVisible()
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
  // Outdoors it might not come a second time.
  expect((await cloud.requests()).filter(request => request.endsWith('/content'))).toHaveLength(1)
  await expect(page.getByRole('button', { name: 'Mark all as read' })).toBeDisabled()
  await page.goBack()
  await expect(allRead(page)).toBeVisible()

  // A new one is heard of at once, by the user whom it is for.
  await cloud.sendMessage(accounts.cabin, { title: 'For Hannah', html: '<p>Hello Hannah</p>' })
  await expect(unread(page)).toBeVisible()
  await signOut(page)
  await signInHere(page, accounts.europe)
  await page.getByTestId(/^deviceList_notifications/).tap()
  await expect(rows).toHaveCount(3)
  await expect(page.getByText('For Hannah')).toHaveCount(0)
})

test.describe('a hostile message', () => {
  test.use({ expectedErrors: [/Content Security Policy|Blocked script|sandbox/] })

  test('runs nothing, leads nowhere by itself, and fetches nothing but its pictures', async ({ page }) => {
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
    await page.getByRole('button', { name: 'Script' }).tap()
    await expect(page.getByText('The link didn’t open')).toBeVisible()
    // A page outside opens in a window of its own, and only at a tap.
    const outside = page.waitForEvent('popup')
    await page.getByRole('button', { name: 'Away' }).tap()
    await (await outside).close()
    await message.getByRole('button', { name: 'Send' }).tap()
    await expect.poll(async () => (await cloud.requests()).some(request => request.endsWith('/seen.png'))).toBe(true)
    const asked = (await cloud.requests()).filter(request => /\/(style\.css|frame|refresh|form)$/.test(request))
    expect(asked).toEqual([])
    expect(await page.title()).not.toBe('taken')
    await expect(page.getByRole('heading', { name: 'You have won' })).toBeVisible()
    // Black words are for white paper.
    await expect(message.locator('html')).toHaveCSS('background-color', 'rgb(255, 255, 255)')
    const growth = await page.locator('iframe').evaluate(async frame => {
      const before = frame.clientHeight
      for (let frames = 0; frames < 10; frames++) await new Promise(requestAnimationFrame)
      return frame.clientHeight - before
    })
    expect(growth).toBe(0)
  })
})

/** Signs in on the way. */
async function cloudUrl(page: Page): Promise<string> {
  const request = page.waitForRequest(/device-management\/devices/)
  await addShell(page)
  await signIn(page, accounts.cabin)
  return (await request).url()
}

test('messages are sound by ear', async ({ page }) => {
  test.slow()
  await signIn(page, accounts.cabin)
  await page.getByTestId(/^deviceList_notifications/).tap()
  await page.getByRole('listitem').first().waitFor()
  await expectAccessible(page)
})
