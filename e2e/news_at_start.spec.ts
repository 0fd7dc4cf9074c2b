import { accounts, cloud, expect, newPhone, signIn, test } from './app'

test.use({ storageState: newPhone, expectedErrors: [/feedback wasn't sent/] })

test('shows the news one after the other when the app opens, and each only once', async ({ page }) => {
  await cloud.runOutOfPhotos('Cabin Trail')
  await cloud.letReport('Beaver Pond', ['FeedbackRequired', 'SdCardNotMounted'])
  await signIn(page, accounts.cabin)
  const list = page.getByTestId('camerasPage-list-container')
  const gotIt = page.getByRole('button', { name: 'Got it' })
  const dialogs = page.getByRole('dialog')

  // Problems that keep a camera from working come first.
  await expect(dialogs).toContainText('Beaver Pond')
  await cloud.letReport('Beaver Pond', ['FeedbackRequired'])
  await page.getByRole('button', { name: 'OK' }).tap()
  await expect(page.getByText('12 photos left for Cabin Trail')).toBeVisible()
  await expect(list).toBeHidden()
  await gotIt.tap()
  await expect(page.getByRole('heading', { name: 'Weather on your map' })).toBeVisible()
  await expect(dialogs).toHaveCount(0)
  await gotIt.tap()
  await expect(list).toBeVisible()

  // The app shows news once a day, so it asks for feedback only on another day. To simulate that, the test sets the day
  // of the last news to a date long ago.
  await page.evaluate(() => localStorage.setItem('last_news_day', '"2026-01-01"'))
  await page.reload()
  await expect(dialogs).toContainText('How do you like the app?')
  await page.getByRole('button', { name: 'Send feedback' }).tap()
  await page.getByRole('textbox').fill('A darker map for the night, please.')
  await cloud.break({ match: 'user-feedback', status: 400, times: 1 })
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  await expect(page.getByRole('alert')).toContainText('Try again')
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  await expect(page.getByText('Your feedback has arrived')).toBeVisible()

  await expect(list).toBeVisible()

  await page.reload()
  await expect(list).toBeVisible()
  // Waits until the app has sent all requests for news.
  const countRequests = async () => (await cloud.requests()).filter(request => request.includes('low-number-of')).length
  await expect.poll(countRequests).toBeGreaterThanOrEqual(3)
  await page.waitForTimeout(1500)
  await expect(list).toBeVisible()
  await expect(dialogs).toHaveCount(0)
})

test('shows a share offer above the open list of cameras as soon as the phone is notified', async ({ page }) => {
  await page.addInitScript(() => Object.assign(globalThis, { quarrowHost: { invoke: async () => undefined } }))
  await signIn(page, accounts.cabin)
  await page.getByRole('button', { name: 'Got it' }).tap()
  await expect(page.getByTestId(/^deviceList_device_card/)).toHaveCount(3)
  await cloud.offer('Saddle Stand', accounts.cabin)
  await page.evaluate(() => {
    const { quarrowHost } = globalThis as unknown as { quarrowHost: { onCall: (method: string) => void } }
    quarrowHost.onCall('breadCrumb')
  })
  await expect(page.getByText('wants to share “Saddle Stand” with you')).toBeVisible()
})
