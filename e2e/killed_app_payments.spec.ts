/*
 * Kills the browser while a payment is held up at the local cloud's bank, and checks that the
 * restarted app reports the result and that there is exactly one charge. The bank is paused before
 * the payment and resumed only after the restarted app has shown that it is still waiting, so the
 * kill falls in between. The table of purchases yields one test per entry, and a separate test
 * covers an unpaid bill.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, openApp, signIn } from './app'
import { test } from './killable_browser'

// Phones end apps without warning. Users still pay only once, and hear how their payment went.

const user = accounts.cabin

async function pay(page: Page): Promise<void> {
  await page.getByRole('checkbox').check()
  await page.getByTestId('subscriptionReceipt_confirmSubscription').tap()
}

async function choosePlan(page: Page): Promise<void> {
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await page.getByTestId('plans_Beaver Pond').tap()
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
}

async function requestVideo(page: Page, choice: string): Promise<void> {
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  const capture = card.getByRole('button', { name: 'Capture now' })
  await card.waitFor()
  // `isVisible` doesn't wait and returns false for a card that isn't rendered yet, so the card has
  // to be awaited first.
  if (!(await capture.isVisible())) await card.getByTestId(/^deviceList_expand/).tap()
  await capture.tap()
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  await page.getByRole('button', { name: choice }).tap()
}

interface Purchase {
  readonly choose: (page: Page) => Promise<void>
  /**
   * Any part of an entry in the cloud's list of requests, since it is compared with `includes`.
   */
  readonly request: string
  readonly result: string
}

const purchases: Readonly<Record<string, Purchase>> = {
  'a plan': {
    choose: choosePlan,
    request: 'PUT /api/v2/subscription-management/camera-subscriptions',
    result: 'Unlimited + for Beaver Pond is paid',
  },
  'a package of videos': {
    choose: page => requestVideo(page, '30 videos'),
    request: 'PUT /api/v1/user-management/buy-additional-package',
    result: 'The package of 30 videos is paid',
  },
  'a single video': {
    choose: page => requestVideo(page, 'One video'),
    request: 'ondemand',
    result: 'The video from Cabin Trail was ordered.',
  },
}

for (const [name, { choose, request, result }] of Object.entries(purchases)) {
  test(`charges ${name} once, although the app is ended while the bank works`, async ({ browserOnDisk }) => {
    const countRequests = async () => (await cloud.requests()).filter(each => each.includes(request)).length
    await cloud.setWallet(user, ['4471'])
    await cloud.pauseBank()
    const page = await browserOnDisk.start()
    await signIn(page, user)
    await choose(page)
    // Choosing may already send matching requests. If there is one by now, the poll below waits
    // for the second, which belongs to the payment.
    const previousRequests = await countRequests()
    await pay(page)
    await expect.poll(countRequests).toBeGreaterThan(previousRequests)
    await browserOnDisk.kill()

    const restarted = await browserOnDisk.start()
    await openApp(restarted)
    // The user tries to buy the same thing again while the bank is still paused. The app must show
    // the check of the first payment instead of taking a second one.
    await choose(restarted)
    await expect(restarted.getByRole('heading', { name: 'Checking your last payment' })).toBeVisible()
    await cloud.resumeBank()
    await expect(restarted.getByText(result)).toBeVisible()
    expect(await cloud.charges()).toHaveLength(1)
  })
}

test('reports the result of a bill that was being paid when the app was ended', async ({ browserOnDisk }) => {
  await cloud.setWallet(user, ['4471'], 8)
  await cloud.pauseBank()
  const page = await browserOnDisk.start()
  await signIn(page, user)
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  // The kill has to come after this request has arrived. Otherwise, there would be no payment
  // whose result the app could report.
  await expect.poll(cloud.requests).toContain('POST /api/v4/subscription-management/repay-arrears')
  await browserOnDisk.kill()

  const restarted = await browserOnDisk.start()
  await openApp(restarted)
  await expect(restarted.getByRole('heading', { name: 'Paying your bill…' })).toBeVisible()
  await cloud.resumeBank()
  await expect(restarted.getByText('Your bill is paid')).toBeVisible()
  await expect(restarted.getByTestId('camerasPage-list-container')).toBeVisible()
  expect(await cloud.charges()).toHaveLength(1)
})
