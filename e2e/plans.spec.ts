/*
 * Buys, pauses and repairs plans through the app's pages, and compares what the local cloud has
 * charged with the price that the page showed. In a typical purchase, `cloud` prepares the card,
 * the user signs in and opens a plan, `pay` confirms and returns the displayed price, and
 * `amounts` lists the charges. Changes on the server and faults in the connection are often set
 * between these steps, so that they hit one particular request or make the displayed data
 * outdated. Tests that tap fixed coordinates stop the animations first and continue them
 * afterwards.
 */
import type { Page } from '@playwright/test'
import { accounts, cloud, expect, leaveAndReturn, signIn, test } from './app'
import { openLink, simulateNativeApp, tapNotification, waitForDeviceIds } from './native_app'
import { otherPhone, shareDevice } from './other_phone'
import { drag, middleOf, stopAnimations, tapTwice } from './touch'

// Users pay exactly the amount they have seen, and only once.

const user = accounts.cabin
/**
 * A locator searches again at each use, so the same call also finds the button after its price has
 * changed. The button's text contains the amount, which `pay` reads.
 */
const payButton = (page: Page) => page.getByTestId('subscriptionReceipt_confirmSubscription')
/**
 * Keeps one entry for each charge, so a comparison covers both the amounts and their number: `[]`
 * means that nothing was charged, and a price charged twice would appear twice.
 */
const amounts = async () => (await cloud.charges()).map(({ amount }) => amount)

/**
 * Needs a signed-in user and a page on which the profile tab can be reached. The device's name is
 * part of the test ID, so it must match exactly. The function returns once the head of the plan is
 * there, so callers can use the page at once.
 */
async function openPlan(page: Page, device: string): Promise<void> {
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await page.getByTestId(`plans_${device}`).tap()
  await page.getByTestId('plan_head').waitFor()
}

/** Makes the app ask for a payment card before it shows the plans. */
const showCardFirst = () => cloud.setFlag('new_subscription_onboarding_flow', false)

/**
 * Needs an open card form, whose fields are inside an iframe and can't be found from the page
 * itself. Expiry date and CVC are the same for each card, so a test chooses the card's behavior by
 * its number alone: the one ending in 0004 counts as about to expire. The function doesn't wait
 * for the card to be saved. Callers must wait for what follows.
 */
async function fillCard(page: Page, number: string): Promise<void> {
  const form = page.frameLocator('iframe')
  await form.getByLabel('Card number').fill(number)
  await form.getByLabel('Expires').fill('09/32')
  await form.getByLabel('CVC').fill('123')
  await form.getByRole('button', { name: 'Save card' }).tap()
}

/** Answers the question whether to pay with the new card, which the app asks after the form. */
const payWithNewCard = (page: Page, amount: string) =>
  page
    .getByRole('dialog', { name: `Pay ${amount} with Visa •••• 1111?` })
    .getByRole('button', { name: 'Pay', exact: true })
    .tap()

/** Signs in a user who has a payment card, and opens the price overview of the unlimited plan for Beaver Pond. */
async function chooseUnlimited(page: Page, card: string): Promise<void> {
  // `card` holds the last four digits. The card is set before the user signs in, so the app knows
  // it when it opens the price overview and doesn't ask for one.
  await cloud.setWallet(user, [card])
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  // Returns when the price is visible, but before the user agrees to the terms. Tests use this gap
  // to raise prices, replace the card or set a fault while the page still shows the old state.
  await expect(payButton(page)).toContainText('Pay $')
}

/**
 * Agrees to the terms, taps “Pay” and returns the price that the button showed. It needs a page
 * with exactly one checkbox, since Playwright refuses to act on an ambiguous locator. It doesn't
 * wait for the result, because callers expect different ones: success, a refusal or no answer.
 */
async function pay(page: Page): Promise<number> {
  await page.getByRole('checkbox').check()
  // Reads the price before the tap, since the button may change or disappear afterwards. From “Pay
  // $0.25”, the expression takes “0.25”, which becomes 0.25. Without a number in the text the
  // result is NaN, which equals no charged amount, so the comparison in the test fails.
  const price = Number(/[\d.]+/.exec((await payButton(page).textContent()) ?? '')?.[0])
  await payButton(page).tap()
  return price
}

test('charges exactly the confirmed price when a user adds a first card and upgrades', async ({ page }) => {
  const log: string[] = []
  // Listens from the start, so that the check at the end also covers messages logged while the
  // card form was open.
  page.on('console', entry => log.push(entry.text()))
  await showCardFirst()
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Add card' }).tap()
  // This card needs a confirmation by the bank, whose page opens inside the form. Going back still closes the whole
  // form.
  await page.frameLocator('iframe').getByLabel('Card number').fill('4000')
  await page.goBack()
  await page.getByRole('dialog', { name: 'Discard your changes?' }).getByRole('button', { name: 'Discard' }).tap()
  await expect(page.getByTestId('plan_head')).toBeVisible()
  // Discarding has closed the form, so the user starts again from the plan and enters the whole
  // number of another card.
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Add card' }).tap()
  await fillCard(page, '4000 0000 0000 0005')
  await page.frameLocator('iframe').getByRole('button', { name: 'It’s me' }).tap()

  await page.getByTestId('plan_3_monthly').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  // Tapping “Pay” without agreeing to the terms shows what is missing.
  await payButton(page).tap()
  await expect(page.getByRole('alert').getByText('agree to the terms')).toBeVisible()
  // The incomplete attempt must not have charged anything. Checking this here separates it from
  // the real payment, after which exactly one amount is expected.
  expect(await amounts()).toEqual([])
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
  await page.goBack()
  await expect(page.getByTestId('plan_head')).toContainText('Unlimited +')

  // Spreading `localStorage` copies its entries into a plain object, so the text contains the keys
  // as well as the values. The optional spaces in the pattern find the card number both as it was
  // typed and without gaps.
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(stored).not.toMatch(/accessToken|4000 ?0000 ?0000/)
  expect(log.join()).not.toMatch(/4000 ?0000 ?0000/)
})

test('shows prices before it asks for a card, and explains the discount for a second camera', async ({ page }) => {
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await expect(page.getByText('2nd camera')).toContainText('Your price')
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(page.getByText('Your 2nd camera on this plan costs less')).toBeVisible()
  // Without a card, the price overview is already visible and offers to add one. The user hasn't
  // tapped “Pay” yet, so saving the card leads back to the usual confirmation by `pay`, not to the
  // question that `payWithNewCard` answers.
  await page.getByRole('button', { name: 'Add a card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

// “lost” drops the response after the server has acted, “twice” delivers the request two times,
// and “page” keeps it from reaching the server. The first two must end with a single charge, the
// last one with none.
for (const [line, outcome] of [
  ['lost', 'All set'],
  ['page', 'All set'],
  ['twice', 'All set'],
] as const) {
  test(`never charges a plan twice despite the fault “${line}”`, async ({ page }) => {
    await chooseUnlimited(page, '4471')
    // The fault is set after the price overview has loaded. It names the method too, so that it
    // hits the order and not requests that only read plans. Because of `times: 1`, later requests
    // of the app go through.
    await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line, times: 1 })
    if (line === 'page') {
      // The order didn't reach the server, but the app can't know that for a while. Until then it blocks further
      // payments, so that nobody pays twice.
      await pay(page)
      await expect(page.getByText('No answer has come yet')).toBeVisible()
      expect(await amounts()).toEqual([])
      // The “page” case ends while the app is still waiting, so the checks of a finished payment
      // below don't apply to it.
      return
    }
    const price = await pay(page)
    await expect(page.getByRole('heading', { name: outcome })).toBeVisible()
    expect(await amounts()).toEqual([price])
  })
}

test('asks for confirmation if the price has risen, and charges once on a double tap', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  // The prices rise after the overview has loaded, so the button still shows the old price when
  // `pay` taps it. The server must not charge either price until the user has seen the new one.
  await cloud.raisePrices(2)
  const oldPrice = await pay(page)
  await expect(page.getByText('The price has changed')).toBeVisible()
  expect(await amounts()).toEqual([])
  await expect(payButton(page)).not.toContainText(String(oldPrice))
  // `pay` isn't used a second time, because it would tap right away. Here the new price is only
  // read, and the double tap follows separately.
  const price = Number(/[\d.]+/.exec((await payButton(page).textContent()) ?? '')?.[0])
  expect(price).toBeGreaterThan(oldPrice)
  // The app ignores taps on a price that has just appeared.
  await payButton(page).tap({ trial: true })
  // If both taps led to an order, the list of charges would contain the price twice.
  await tapTwice(page, payButton(page))
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('charges a plan once although the browser sends the payment again by itself', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  // Holds the first order open at the bank, so that the second copy arrives while the first one is
  // unfinished.
  await cloud.pauseBank()
  const order = 'PUT /api/v2/subscription-management/camera-subscriptions'
  await cloud.break({ match: order, line: 'resent', times: 1 })
  const price = await pay(page)
  // Waits until both copies have arrived before the bank continues. If it continued earlier, the
  // second copy might meet an order that is already finished, which is a different case.
  await expect.poll(async () => (await cloud.requests()).filter(request => request === order)).toHaveLength(2)
  await cloud.resumeBank()
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('reports the result of a payment after the app was closed', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  // With “silent”, the server carries out the order, but the app gets no response to it. It has to
  // find out the result in another way.
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  const price = await pay(page)
  await expect(page.getByText('Paying…')).toBeVisible()
  // The reload must wait for the charge. Otherwise it could abort the request before the server
  // has received it, and there would be no payment to report.
  await expect.poll(amounts).toEqual([price])
  await page.reload()
  await expect(page.getByText('Unlimited + for Beaver Pond is paid')).toBeVisible()
  // Checked again after the reload, because an app that forgot about the order could have sent it
  // a second time.
  expect(await amounts()).toEqual([price])
})

test('lets the user leave during a slow payment, and reports the result later', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  const price = await pay(page)
  // Unlike the reload in the previous test, this keeps the app running. It has to go on looking
  // for the result although the page that started the payment is closed.
  await page.getByRole('button', { name: 'Leave' }).tap()
  await expect(page.getByText('Unlimited + for Beaver Pond is paid')).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test.describe('a payment whose result is shown offline', () => {
  // Without a connection, the app logs errors with this text. They are part of this scenario, so
  // the test declares them as expected.
  test.use({ expectedErrors: [/found no connection/] })

  test('is confirmed', async ({ page, context }) => {
    await chooseUnlimited(page, '4471')
    // The app loads the code of the next page as soon as the price is shown.
    await page.waitForLoadState('networkidle')
    // Lets the order reach the server, cuts the connection and only then hands over the response.
    // This sequence matters: the app learns that the payment succeeded, but each request it sends
    // afterwards fails. Requests with other methods pass unchanged.
    await page.route('**/subscription-management/camera-subscriptions', async route => {
      if (route.request().method() !== 'PUT') return route.continue()
      const response = await route.fetch()
      await context.setOffline(true)
      await route.fulfill({ response })
    })
    // Starts to listen before the payment, since the message could otherwise be logged before
    // anyone waits for it. The promise is awaited further below.
    const failedRefresh = page.waitForEvent('console', entry => entry.text().includes('Failed to refresh data'))
    const price = await pay(page)
    await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
    await expect(page.getByText(`You paid $${price}.`)).toBeVisible()
    // The list of cameras can't be updated now. A message about that would look as if the payment had failed.
    await failedRefresh
    // A test can't wait for something that must not appear. So it gives the message half a second
    // after the failed refresh, and then counts once.
    await page.waitForTimeout(500)
    expect(await page.getByText('Try again when you have a connection').count()).toBe(0)
  })
})

test('asks for another card if the bank declines one or if it is about to expire', async ({ page }) => {
  // The bank declines the card ending in 0003. The price is kept, because the question about the
  // new card further below must name the same amount.
  await chooseUnlimited(page, '0003')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  await page.getByRole('button', { name: 'Change card' }).tap()
  await fillCard(page, '4000 0000 0000 0004')
  // This card is about to expire. The app shows it, but pays nothing until the user taps “Pay” again.
  await expect(page.getByText('Visa •••• 0004')).toBeVisible()
  // The terms are still accepted from the first attempt, so a tap on the button is enough. With a
  // card about to expire, it leads to a question instead of a payment.
  await payButton(page).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Replace card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  // The user has already confirmed the purchase, so the app only asks about the card.
  await payWithNewCard(page, `$${price}`)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  // The declined attempt leaves no entry among the charges, so the single one comes from the last
  // card.
  expect(await cloud.charges()).toHaveLength(1)
})

test('closes all pages of a purchase if its camera was removed on another phone', async ({ page, localCloud }) => {
  // The price overview must be open before the camera disappears. The other phone talks to the
  // cloud directly, so this page still offers a purchase for a camera that no longer exists.
  await chooseUnlimited(page, '4471')
  const phone = await otherPhone(localCloud.url, user)
  const devices: readonly { name: string; physicalDeviceIdentifier: string }[] = await phone(
    'POST',
    '/api/v2/device-management/devices',
    {},
  )
  // The server addresses devices by an identifier, while the tests know them by name. The list is
  // requested as the same user, so it contains the camera.
  const id = devices.find(({ name }) => name === 'Beaver Pond')?.physicalDeviceIdentifier
  await phone('PUT', '/api/v1/device-management/devices/sync', [
    { physicalDeviceIdentifier: id, actionType: 'Removed', syncContent: {} },
  ])
  await pay(page)
  await expect(page.getByText('Beaver Pond was removed')).toBeVisible()
  // Another camera's entry is visible, so the app has returned to the list of plans, past the
  // pages of the purchase and of the removed camera.
  await expect(page.getByTestId('plans_Cabin Trail')).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('shows the current card before it’s charged if the card was replaced on another phone', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  // Replaces the card while the overview still shows the old one. The next payment must not
  // silently use a card that the user hasn't seen there.
  await cloud.setWallet(user, ['1111'])
  await pay(page)
  await page.getByRole('button', { name: 'Try again' }).tap()
  await expect(page.getByText('Your payment card has changed')).toBeVisible()
  await expect(page.getByTestId('subscriptionReceipt_summary')).toContainText('Visa •••• 1111')
  expect(await amounts()).toEqual([])
  // Tapped directly, because the terms are still accepted from the first attempt.
  await payButton(page).tap()
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  // Compares the card instead of the amount, since the question is which one was charged. The
  // array must also match in length, so there is exactly one charge.
  expect(await cloud.charges()).toMatchObject([{ cardId: 'card-1111' }])
})

test('cancels live view only after the new plan is paid, and keeps a promo code during a slow payment', async ({
  page,
}) => {
  await showCardFirst()
  // The declined card makes the first attempt fail, so the test can see what has happened to live
  // view by then.
  await cloud.setWallet(accounts.ranch, ['0003'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Creek Crossing')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await page.getByTestId('availablePlans_live_view').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(page.getByText('Live view ends for Creek Crossing')).toBeVisible()
  await page.getByTestId('receiptContent_promo_code_add_btn').tap()
  await page.getByRole('textbox', { name: 'Promo code' }).fill('later10')
  await page.getByRole('button', { name: 'Apply' }).tap()
  await page.getByRole('dialog', { name: 'Code accepted' }).getByRole('button', { name: 'OK' }).tap()
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  // If live view were cancelled before the payment, the user would have lost it here without
  // getting the new plan.
  await expect.poll(async () => (await cloud.plan('Creek Crossing')).hasLiveView).toBe(true)

  // The second attempt succeeds at the bank, but its response doesn't come. The promo code has to
  // survive until the app finds out the result, although the user has left the page by then.
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  await page.getByRole('button', { name: 'Change card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await payWithNewCard(page, `$${price}`)
  await page.getByRole('button', { name: 'Leave' }).tap()
  // All pages of the purchase close, because the list of plans would offer the same plan again.
  await expect(page.getByTestId('plan_head')).toBeVisible()
  await expect(page.getByText('Unlimited + for Creek Crossing is paid')).toBeVisible()
  await expect(page.getByTestId('plan_head')).toContainText('10% off')
  // Once the purchase is reported as paid, live view must be gone, whereas it was still there
  // after the declined attempt.
  expect((await cloud.plan('Creek Crossing')).hasLiveView).toBe(false)
  expect(await cloud.charges()).toHaveLength(1)
})

test.describe('a promo code that is refused after the payment', () => {
  // The app logs this error when it redeems the code in vain, which this test provokes.
  test.use({ expectedErrors: [/promo code was not redeemed/] })
  test('is reported in a dialog', async ({ page }) => {
    await chooseUnlimited(page, '4471')
    await page.getByTestId('receiptContent_promo_code_add_btn').tap()
    await page.getByRole('textbox', { name: 'Promo code' }).fill('later10')
    await page.getByRole('button', { name: 'Apply' }).tap()
    await page.getByRole('dialog', { name: 'Code accepted' }).getByRole('button', { name: 'OK' }).tap()
    // Set after the code was accepted, so that checking the code still works and only redeeming it
    // fails. At that moment the plan is already paid.
    await cloud.break({ match: 'promo-codes', status: 400, code: 'PromoCodeExpired' })
    const price = await pay(page)
    const notice = page.getByRole('dialog', { name: 'Your code wasn’t redeemed' })
    await expect(notice).toContainText('This code has expired')
    await notice.getByRole('button', { name: 'OK' }).tap()
    // The refused code doesn't undo the purchase: the page of success is still there behind the
    // dialog, and the displayed price was charged once.
    await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
    expect(await amounts()).toEqual([price])
  })
})

test('asks for an unpaid bill to be paid before anything else', async ({ page }) => {
  // The last argument is the unpaid amount, here $8. The card is one that the bank declines, so
  // the first attempt to pay the bill fails.
  await cloud.setWallet(user, ['0003'], 8)
  await signIn(page, user)
  await expect(page.getByText('$8 couldn’t be charged')).toBeVisible()
  // Going back must not lead past the bill. The cameras only appear after it has been paid.
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Your last bill is unpaid' })).toBeVisible()
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  await expect(page.getByText('Your bill wasn’t paid')).toBeVisible()
  // The new card is charged, but the response is lost.
  await cloud.break({ match: 'repay-arrears', line: 'lost' })
  await page.getByRole('button', { name: 'Pay with another card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await payWithNewCard(page, '$8')
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  // One entry of 8 shows that neither the declined card nor the lost response has led to another
  // charge.
  expect(await amounts()).toEqual([8])
})

test('charges nothing if another bill becomes due before the user pays the shown amount', async ({ page }) => {
  await cloud.setWallet(user, ['4471'], 8)
  await signIn(page, user)
  const payEight = page.getByRole('button', { name: 'Pay $8' })
  await payEight.waitFor()
  // The user now owes $20, but the page still shows the $8 it loaded before. `payEight` is found
  // by that amount, so it is the outdated button that gets tapped.
  await cloud.setWallet(user, ['4471'], 20)
  await payEight.tap()
  await expect(page.getByText('You owe $20 now, so nothing was charged')).toBeVisible()
  expect(await amounts()).toEqual([])
  // The higher amount needs a tap of its own. The single charge of 20 also shows that the first
  // tap didn't pay a part of it.
  await page.getByRole('button', { name: 'Pay $20' }).tap()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  expect(await amounts()).toEqual([20])
})

test('doesn’t offer to pay a bill again that is being paid', async ({ page }) => {
  await cloud.setWallet(user, ['4471'], 8)
  // Keeps the payment open until the test continues it, so there is time to stop waiting and look
  // at the bill.
  await cloud.pauseBank()
  await signIn(page, user)
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  await expect(page.getByText('Paying your bill. Your bank may take a minute')).toBeVisible()
  // This only ends the waiting, not the payment. The button must stay hidden until the bank has
  // answered, because a second tap could pay the same bill again.
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await expect(page.getByRole('heading', { name: 'Paying your bill…' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Pay $8' })).toBeHidden()
  await cloud.resumeBank()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  expect(await amounts()).toEqual([8])
})

test('reports a card that the bank declines late', async ({ page }) => {
  await chooseUnlimited(page, '0003')
  // The bank pauses only after the price overview is open, and continues when the app has already
  // said that no answer has come. The refusal thus arrives in a state in which the app can no
  // longer rely on a quick response.
  await cloud.pauseBank()
  await pay(page)
  await expect(page.getByText('No answer has come yet')).toBeVisible()
  await cloud.resumeBank()
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('updates the billing history after a payment for which the user didn’t wait', async ({ page }) => {
  // This account already owes $8, so no wallet has to be prepared. The bank pauses before the
  // payment, which gives the user time to stop waiting.
  await cloud.pauseBank()
  await signIn(page, accounts.ranch)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_billing_history').tap()
  await expect(page.getByText('You owe $8.00')).toBeVisible()
  await page.getByTestId('payDebt').tap()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  // The user stays on the billing history and doesn't reload it. The page has to remove the debt
  // and the “Not paid” entry by itself when the payment ends.
  await cloud.resumeBank()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  await expect(page.getByText('You owe')).toBeHidden()
  await expect(page.getByText('Not paid')).toBeHidden()
})

test('lets the user load the ways to pay again if they didn’t load', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  // The bill becomes due after the app has found out that nothing is owed.
  await cloud.setWallet(user, ['4471'], 8)
  // Only the request for the payment status fails. The billing history still opens, but can't tell
  // how the bill can be paid.
  await cloud.break({ match: 'check-payment-status', status: 500 })
  // Data that have just loaded aren't loaded again.
  await page.waitForTimeout(3000)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_billing_history').tap()
  await expect(page.getByText('The ways to pay didn’t load')).toBeVisible()
  await cloud.mend()
  // Both taps below use this point. The first one hits “Try again”, and the second one hits what
  // has replaced it, as a finger would that taps twice.
  const [x, y] = await middleOf(page.getByRole('button', { name: 'Try again' }))
  const continueAnimations = await stopAnimations(page)
  await page.touchscreen.tap(x, y)
  await expect(page.getByRole('button', { name: 'Pay $8.00' })).toBeVisible()
  // A tap on a button that has only just appeared must not pay. The regular tap below still has to
  // find “Pay $8.00”, which shows that no payment has started yet.
  await page.touchscreen.tap(x, y)
  await continueAnimations()
  await page.getByRole('button', { name: 'Pay $8.00' }).tap()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
})

test('doesn’t charge the old card if an error that comes and goes moves “Pay” under the finger', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Otter Slide')
  const payWithOtherCard = page.getByRole('button', { name: 'Pay with another card' })
  // Remembers where “Pay with another card” is while the page is undisturbed. The error message
  // shifts the buttons, so another one may be at this point later.
  const [x, y] = await middleOf(payWithOtherCard)
  // After a shorter time, the return wouldn't load the plan again.
  await page.waitForTimeout(3000)
  // The fault hits one request only: the first load after the return fails, and the app's own
  // second attempt succeeds. This makes the message appear and disappear again.
  await cloud.break({ match: 'camera-subscriptions/', status: 500, times: 1 })
  const continueAnimations = await stopAnimations(page)
  await leaveAndReturn(page)
  await expect(page.getByText('The plan didn’t load')).toBeVisible()
  await page.touchscreen.tap(x, y)
  // The plan loads again by itself.
  await expect(page.getByText('The plan didn’t load')).toBeHidden()
  // Measured only now, since the buttons have moved back. The tap follows at once, before the user
  // could have noticed what is under the finger.
  await page.touchscreen.tap(...(await middleOf(page.getByTestId('payDebt'))))
  await continueAnimations()
  await payWithOtherCard.tap()
  await expect(page.getByRole('heading', { name: 'Replace card' })).toBeVisible()
  // Reaching the card form shows that the page still works. Neither of the two early taps may have
  // charged the old card.
  expect(await amounts()).toEqual([])
})

test('charges no amount that has only just appeared under the finger', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Otter Slide')
  const payBill = page.getByTestId('payDebt')
  await expect(payBill).toHaveText('Pay $8')
  const [x, y] = await middleOf(payBill)
  // After a shorter time, the return wouldn't load the amount again.
  await page.waitForTimeout(3000)
  // Adds another unpaid bill of $12. With the $8 already shown, the button changes to $20 when the
  // app returns.
  await cloud.setWallet(accounts.ranch, ['4471'], 12)
  const continueAnimations = await stopAnimations(page)
  await leaveAndReturn(page)
  await expect(payBill).toHaveText('Pay $20')
  // Aims at the place where the user saw $8. The $20 there are new, so the tap must be ignored and
  // the user must still be able to choose another card.
  await page.touchscreen.tap(x, y)
  await continueAnimations()
  await page.getByRole('button', { name: 'Pay with another card' }).tap()
  await expect(page.getByRole('heading', { name: 'Replace card' })).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('doesn’t pay a new price that has only just appeared under the finger', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  // Ticks the box without `pay`, because this test needs taps at a fixed point instead of taps on
  // whichever place the button has moved to.
  await page.getByRole('checkbox').check()
  await cloud.raisePrices(2)
  // A trial tap waits until the button can be tapped, but doesn't tap it. Only then is its
  // position measured, so that the first real tap hits it.
  await payButton(page).tap({ trial: true })
  const [x, y] = await middleOf(payButton(page))
  const continueAnimations = await stopAnimations(page)
  await page.touchscreen.tap(x, y)
  await expect(page.getByText('The price has changed')).toBeVisible()
  // 300 ms are about the pause between two quick taps. After this time the new price must still be
  // protected, although it's already visible.
  await page.waitForTimeout(300)
  await page.touchscreen.tap(x, y)
  await continueAnimations()
  await page.getByRole('button', { name: 'Change: Visa' }).tap()
  // The card can still be changed, so no payment is running. The empty list of charges confirms
  // it.
  await expect(page.getByRole('heading', { name: 'Replace card' })).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('offers to pay an unpaid plan with its card although the server lists no bill', async ({ page }) => {
  // Answers with an empty list of bills, while the plan itself is still marked as unpaid. The
  // offer to pay must therefore come from the plan's own data.
  await page.route(/check-payment-status/, route => route.fulfill({ json: { isCorrect: true, details: [] } }))
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Otter Slide')
  const payNow = page.getByRole('button', { name: 'Pay now' })
  await expect(payNow).toBeVisible()
  await page.goBack()
  // Playwright asks the route added last first, so this one replaces the empty answer with a
  // failed request. The app must offer the payment in this case too.
  await page.route(/check-payment-status/, route => route.abort())
  await page.getByTestId('plans_Otter Slide').tap()
  await expect(payNow).toBeVisible()
})

test('says that a new card will be listed later if the user stops waiting for it', async ({ page }) => {
  // Makes the cloud so slow that the new card isn't confirmed while the test runs. The user can
  // then stop waiting in the middle of it.
  await cloud.setPace(60_000)
  await chooseUnlimited(page, '4471')
  await page.getByRole('button', { name: 'Change: Visa' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await expect(page.getByText('Saving your card…')).toBeVisible()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  // The page of the purchase now reloads the cards. The message stays meanwhile.
  await expect(page.getByTestId('subscriptionReceipt_summary')).toContainText('4471')
  await expect(page.getByText('Your new card will be listed in a few minutes.')).toBeVisible()
})

test('offers to pay an unpaid bill after the card was replaced', async ({ page }) => {
  await cloud.setWallet(user, ['0003'])
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_billing_info').tap()
  await expect(page.getByTestId('billingInfo_card')).toContainText('0003')
  // The bill becomes due after the page has shown the card, so the app only learns of it in the
  // course of the replacement.
  await cloud.setWallet(user, ['0003'], 8)
  await page.getByRole('button', { name: 'Replace card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  // Saving the card doesn't pay the bill by itself. The app asks first and names the $8, and the
  // charge follows from this answer.
  await payWithNewCard(page, '$8')
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  expect(await amounts()).toEqual([8])
})

test('sells a video that the plan doesn’t include, and then requests it again', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  const requestVideo = async () => {
    await card.getByRole('button', { name: 'Capture now' }).tap()
    await page.getByRole('menuitem', { name: 'Video' }).tap()
  }
  // The card must be expanded before its capture button can be used. The test ID continues after
  // the matched beginning, so a pattern is used.
  await card.getByTestId(/^deviceList_expand/).tap()
  await requestVideo()
  await expect(page.getByRole('dialog', { name: 'Buy this video?' })).toContainText(
    'The plan doesn’t include it: one costs $0.25, 30 cost $6.',
  )
  await page.getByRole('button', { name: 'One video' }).tap()
  // `pay` also works here, since this overview has the same checkbox and button as the one for
  // plans. Afterwards the app requests the video without being asked again: the card is waiting
  // for the camera although the user has opened the menu only once.
  await pay(page)
  await expect(card).toContainText('Waiting for the camera')
  expect(await amounts()).toEqual([0.25])
})

test('says that the plan’s HD videos are used up before it sells more', async ({ page }) => {
  await cloud.useUpPlan('Hochsitz Südhang')
  // Takes two photos with a video preview and skips the first identifier. The second one goes into
  // the link that opens this photo directly.
  const [, guid] = await cloud.takePhotos(accounts.europe, 2, 'videoPreview')
  await simulateNativeApp(page)
  await signIn(page, accounts.europe)
  await openLink(page, `quarrowcam://media/1?imageGuid=${guid}`)
  await page.getByRole('button', { name: 'Get HD video' }).tap()
  await expect(
    page.getByText('The plan’s HD videos are used up. You can buy more: one costs €0.30, 30 cost €7.14.'),
  ).toBeVisible()
})

test('sells no video for a camera whose plan was paused on another phone', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_app_settings').tap()
  // With this setting, the app would buy a missing video without a question. A paused plan must
  // stop it nevertheless, or the user would pay for something that the camera can't deliver.
  await page.getByRole('switch', { name: 'Buy videos without asking' }).tap()
  await page.goBack()
  await page.getByTestId('home_tab').tap()
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  await card.getByTestId(/^deviceList_expand/).tap()
  await card.getByRole('button', { name: 'Capture now' }).tap()
  // The plan is paused while the menu is already open, so the app still believes that it's
  // running. It only finds out when it requests the video.
  await cloud.pausePlan('Cabin Trail')
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  await expect(page.getByTestId('plan_head')).toContainText('Starts again on')
  await expect(page.getByText('Cabin Trail needs an active plan for this')).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('tells a friend of the owner why they can’t get a video', async ({ page, localCloud }) => {
  // The device is shared and the invitation accepted before the friend signs in, so it's already
  // among their cameras. The functions that this returns aren't needed here.
  await shareDevice(localCloud.url, 'Duck Pond', accounts.ranch, user)
  await signIn(page, user)
  const card = page.getByTestId('deviceList_device_card|Duck Pond')
  const capture = card.getByRole('button', { name: 'Capture now' })
  await card.getByTestId(/^deviceList_expand/).tap()
  await capture.tap()
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  // The owner of a camera is offered a video to buy in this situation. A friend only gets an
  // explanation, because the plan isn't theirs.
  await expect(page.getByText('The plan of Duck Pond doesn’t include this video')).toBeVisible()
  await capture.tap()
  // The second round pauses the plan behind the open menu. The message changes from what the plan
  // lacks to whom the friend can ask.
  await cloud.pausePlan('Duck Pond')
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  await expect(page.getByText('Ask its owner to check the plan')).toBeVisible()
})

test('warns the user if a video package may have been charged twice', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  await card.getByTestId(/^deviceList_expand/).tap()
  await card.getByRole('button', { name: 'Capture now' }).tap()
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  await page.getByRole('button', { name: '30 videos' }).tap()
  // Set after the package was chosen, so that it hits the purchase. A repeated order of a package
  // may be charged again, so the app can't promise a single payment as it does for plans and has
  // to warn the user.
  await cloud.break({ match: 'buy-additional-package', line: 'twice', times: 1 })
  await pay(page)
  await expect(page.getByRole('dialog')).toContainText('You may have paid twice')
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).tap()
  await expect(page.getByText('30 videos added')).toBeVisible()
  // In spite of the warning, the purchase counts: the videos are added, and the request that led
  // to it continues.
  await expect(card).toContainText('Waiting for the camera')
})

test('sells no live view for a camera without a running plan, or whose model has none', async ({ page }) => {
  // Buying live view for a paused plan would also charge for the plan.
  await cloud.setWallet(accounts.ranch, ['4471'])
  await cloud.pausePlan('Creek Crossing')
  // Starts to wait before the sign-in, because the identifiers come from what the app loads then.
  // The promise is awaited several times below, which gives the same map each time.
  const deviceIds = waitForDeviceIds(page)
  await signIn(page, accounts.ranch)
  const card = page.getByTestId('deviceList_device_card|Creek Crossing')
  await card.getByTestId(/^deviceList_expand/).tap()
  await expect(card).toContainText('Plan is paused')
  await expect(card.getByTestId('deviceList_live_view|Creek Crossing')).toBeHidden()
  // The card hides the button, but a notification can still lead to live view. Three cases follow:
  // a paused plan and a missing one open the page of the plan, while a model without live view
  // only gets a message.
  await tapNotification(page, `quarrowcam://liveView/${(await deviceIds).get('Creek Crossing')}`)
  await expect(page.getByTestId('plan_head')).toContainText('Starts again on')
  await page.goBack()
  await tapNotification(page, `quarrowcam://liveView/${(await deviceIds).get('Truck Box Spare')}`)
  await expect(page.getByTestId('plan_head')).toContainText('No plan')
  await page.goBack()
  await tapNotification(page, `quarrowcam://liveView/${(await deviceIds).get('Willow Tank')}`)
  await expect(page.getByText('Willow Tank has no live view.')).toBeVisible()
})

test('shows a pause without an end date, and lets the user set one', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Duck Pond')
  await page.getByRole('button', { name: 'Pause the plan' }).tap()
  await expect(page.getByText('Live view ends when it pauses')).toBeVisible()
  // This choice has no end date, as the text below confirms. `suspend_3` further down sets one.
  await page.getByTestId('suspend_0').tap()
  await page.getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('button', { name: 'Skip' }).tap()
  const plan = page.getByTestId('plan_head')
  // Label and value are separate elements without a space between them, so their texts join
  // directly.
  await expect(plan).toContainText('Starts again onWhen you want')
  await plan.getByRole('button', { name: 'Change the pause' }).tap()
  await page.getByTestId('suspend_3').tap()
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(plan).not.toContainText('When you want')
})

test('says that a pause has replaced the change to a smaller plan', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  await openPlan(page, 'Cabin Trail')
  // Runs twice. The first change is cancelled by keeping the plan, and the second one remains, so
  // that the pause has something to replace. The smaller plan only starts later, which is why the
  // old one can still be kept.
  const chooseSmallerPlan = async () => {
    await page.getByRole('button', { name: 'Change plan' }).tap()
    await page.getByTestId('plan_1_monthly').tap()
    await page.getByRole('button', { name: 'Next' }).tap()
    await expect(page.getByText('Until then you keep your current plan')).toBeVisible()
    await pay(page)
    await page.getByTestId('yourPlanWasUpdatedFinishButton').tap()
  }
  await chooseSmallerPlan()
  await page.getByRole('button', { name: 'Keep 1000 Photos' }).tap()
  await expect(page.getByText('Cabin Trail keeps its plan')).toBeVisible()
  await chooseSmallerPlan()
  await page.getByRole('button', { name: 'Pause the plan' }).tap()
  // Holds back the reload of the plan after the pause. Naming GET lets the pause itself reach the
  // server, so the page shows the old state while the new one is already saved.
  await cloud.break({ match: 'GET /api/v4/subscription-management/camera-subscriptions/', line: 'wait' })
  await page.getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  // Until the plan has loaded, the page still offers to keep it. That must not cancel the pause.
  await page.getByRole('button', { name: 'Keep 1000 Photos' }).tap()
  await cloud.mend()
  // The message names both changes, so the tap on “Keep” in between has cancelled neither the
  // pause nor its report.
  await expect(page.getByText('The pause is saved. It replaces the change to 300 Photos.')).toBeVisible()
  await expect(page.getByTestId('plan_head')).toContainText('Pauses on')
})

test('doesn’t move the devices when the next charge appears above them', async ({ page }) => {
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  // Holds back the date of the next charge, so the devices are shown before it. Its line appears
  // above them only after `mend`.
  await cloud.break({ match: 'GET /api/v1/subscription-management/billing-date', line: 'wait' })
  await page.getByTestId('account_plans').tap()
  const device = page.getByTestId('plans_Pine Hollow')
  await expect(device).toContainText('a month')
  // Resolves once the page has stopped moving.
  await device.tap({ trial: true })
  const place = await device.boundingBox()
  await cloud.mend()
  await expect(page.getByText('Next charge on')).toBeVisible()
  // Compares position and size. A device that moved at this moment could make the user tap the
  // wrong one.
  expect(await device.boundingBox()).toEqual(place)

  // Its space isn't kept if it didn't load.
  await cloud.break({ match: 'GET /api/v1/subscription-management/billing-date', status: 500 })
  await page.goBack()
  await page.getByTestId('account_plans').tap()
  // Opening the list again with a failed request shows the opposite case: without the date, the
  // devices are higher up than before. The poll allows for the time that the page needs to settle.
  await expect.poll(async () => (await device.boundingBox())?.y).toBeLessThan(place?.y ?? 0)
})

test('doesn’t bring back the previous plan if the refreshed list of plans arrives after a pause', async ({ page }) => {
  await showCardFirst()
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await expect(page.getByTestId('plans_Pine Hollow')).toContainText('a month')
  // These responses contain the plans from before the pause, but only arrive after it.
  const lateResponses: (() => Promise<void>)[] = []
  // Fetches each response at once, when the plans are still unpaused, but stores a function that
  // delivers it later. This separates the time at which the data were read from the time at which
  // they arrive.
  await page.route(/camera-subscriptions\?/, async route => {
    const response = await route.fetch()
    // Rejects if the app has aborted the request.
    lateResponses.push(() => route.fulfill({ response }).catch(() => {}))
  })
  await drag(page, [195, 300], [0, 300])
  // Pulling the page down requests the plans again. Both responses must have been fetched before
  // the pause, or they would already contain it and prove nothing.
  await expect.poll(() => lateResponses.length).toBe(2)
  await page.getByTestId('plans_Pine Hollow').tap()
  await page.getByTestId('plan_pause').tap()
  await page.getByTestId('suspend_3').tap()
  await page.getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  await expect(page.getByTestId('plan_head')).toContainText('starts again on')
  // The pause is visible by now, so each delivery offers the app an outdated plan. The half second
  // below gives it time to take them in before the text is checked again.
  for (const respond of lateResponses) await respond()
  await page.waitForTimeout(500)
  await expect(page.getByTestId('plan_head')).toContainText('starts again on')
})

test('pauses a plan, cancels the pause, and removes the device', async ({ page }) => {
  await showCardFirst()
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  await openPlan(page, 'Pine Hollow')
  await page.getByTestId('plan_pause').tap()
  await page.getByTestId('suspend_3').tap()
  // Used twice, because the first attempt is refused by the fault above. The chosen end date is
  // still selected then, so only the two confirmations are repeated.
  const pause = async () => {
    await page.getByRole('button', { name: 'Pause' }).tap()
    await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  }
  await cloud.break({ match: 'DELETE /api/v3/subscription-management', status: 400, times: 1 })
  await pause()
  await expect(page.getByText('The plan stays as it was.')).toBeVisible()
  await pause()
  await expect(page.getByTestId('plan_head')).toContainText('starts again on')
  // The device's card also shows the pause and lets the user cancel it. If the user taps there by accident and then
  // declines, the plan stays paused.
  await page.goBack()
  // The first step back leads to the list of plans and the second one to the profile, from which
  // the home tab can be reached.
  await page.goBack()
  await page.getByTestId('home_tab').tap()
  const card = page.getByTestId('deviceList_device_card|Pine Hollow')
  await expect(card).toContainText('Plan pauses on')
  await card.getByTestId('deviceList_plan|Pine Hollow').tap()
  // Both the device's card and the page of the plan open a dialog with this name. The locator
  // searches anew each time, so it serves for both.
  const question = page.getByRole('dialog', { name: 'Keep Pine Hollow running?' })
  await expect(question).toContainText(/for \$\d+ a month/)
  await question.getByRole('button', { name: 'Keep the pause' }).tap()
  await openPlan(page, 'Pine Hollow')
  await expect(page.getByTestId('plan_head')).toContainText('starts again on')
  await page.getByRole('button', { name: 'Cancel the pause' }).tap()
  await question.getByRole('button', { name: 'Cancel the pause' }).tap()
  await expect(page.getByTestId('plan_head')).toContainText('The next charge is on')

  await page.getByTestId('removeCamera').tap()
  await page.getByRole('checkbox').check()
  // Runs twice as well. The checkbox above is ticked only once, since its state survives the
  // refused removal.
  const remove = async () => {
    await page.getByTestId('removeCameraOffboardingConfirm').tap()
    await page.getByTestId('offboardingSurveyListItem').first().tap()
    await page.getByTestId('confirmOffboardingCameraRemove').tap()
  }
  // The server reports refused devices in a successful response.
  const refusedDevices = [{ error: { code: 'NotAllowed' } }]
  // Answers the first removal in place of the cloud, so nothing is removed there. After that the
  // route has expired, and the second attempt reaches the cloud.
  await page.route('**/devices/sync', route => route.fulfill({ json: refusedDevices }), { times: 1 })
  await remove()
  await expect(page.getByText('Pine Hollow wasn’t removed')).toBeVisible()
  await remove()
  await expect(page.getByText('Pine Hollow was removed')).toBeVisible()
  await expect(page.getByTestId('plans_Pine Hollow')).toHaveCount(0)
  // Neither the pause nor its cancellation nor the removal costs anything.
  expect(await amounts()).toEqual([])
})

test('doesn’t remove a device while its photos are being moved', async ({ page }) => {
  const activeDeviceReplacement = { oldDevicePhysicalId: '608_1', status: 'MediaTransferInProgress' }
  // Keeps the cloud's real list and adds a running transfer to each device. `response` supplies
  // status and headers, and `json` replaces the body.
  await page.route(/device-management\/devices$/, async route => {
    const response = await route.fetch()
    const devices: object[] = await response.json()
    await route.fulfill({ response, json: devices.map(device => ({ ...device, activeDeviceReplacement })) })
  })
  await signIn(page, user)
  await openPlan(page, 'Pine Hollow')
  await page.getByTestId('removeCamera').tap()
  await expect(page.getByRole('dialog', { name: 'Photos are still moving' })).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).tap()
  // Closing the notice leads back to the plan, and the removal has not begun.
  await expect(page.getByTestId('plan_head')).toBeVisible()
})

test('opens the payment only after the user has confirmed that other prices may change', async ({ page }) => {
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Bean Field')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  // Both kinds of plans lead to the same notice, but a bundle has one more page, on which its
  // devices are chosen.
  for (const plan of ['1000 Photos', 'Bundle of 3']) {
    await page.getByRole('radio', { name: plan }).tap()
    await page.getByRole('button', { name: 'Next' }).tap()
    if (plan === 'Bundle of 3') {
      await page.getByRole('checkbox', { name: 'All', exact: true }).tap()
      await page.getByRole('button', { name: 'Next' }).tap()
    }
    const notice = page.getByRole('dialog', { name: 'Devices on a plan share a discount' })
    await notice.waitFor()
    // Going back closes the notice without opening the payment, so “Next” has to show it again.
    await page.goBack()
    await expect(notice).toBeHidden()
    await page.getByRole('button', { name: 'Next' }).tap()
    await notice.waitFor()
    // Taps near the top of the screen, away from the notice. It must stay open, because the next
    // line still needs its button.
    await page.touchscreen.tap(200, 60)
    await notice.getByRole('button', { name: 'OK' }).tap()
    await payButton(page).waitFor()
    await page.goBack()
  }
})

test('starts a bundle, and later adds a camera to it, whose prepaid year ends at once', async ({ page }) => {
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  const chooseBundle = async () => {
    await page.getByRole('button', { name: 'Change plan' }).tap()
    await page.getByRole('tab', { name: 'Monthly' }).tap()
    await page.getByTestId('plan_4_monthly').tap()
    await page.getByRole('button', { name: 'Next' }).tap()
  }
  const payFor = async (receipt: string) => {
    await expect(page.getByText(receipt)).toBeVisible()
    // The previous page, which also has checkboxes, may still be moving out.
    await expect(page.getByRole('checkbox')).toHaveCount(1)
    await pay(page)
    await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  }
  await openPlan(page, 'Cedar Knob')
  await chooseBundle()
  await expect(page.getByText('Cedar Knob has a yearly plan and isn’t part of this bundle.')).toBeVisible()
  // Chosen in another order than the receipt lists them, which starts with Beaver Dam. Cedar Knob
  // isn't among them because of its yearly plan.
  for (const name of ['Turnip Patch', 'Beaver Dam', 'Duck Pond']) await page.getByRole('checkbox', { name }).tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).tap()
  await payFor('Beaver Dam, Turnip Patch, Duck Pond · Billed every month')
  await page.getByTestId('yourPlanWasUpdatedFinishButton').tap()

  // The bundle exists now, so the same steps lead straight to the receipt, without a choice of
  // devices.
  await chooseBundle()
  await payFor('The yearly plan of Cedar Knob ends today.')
  await expect(page.getByText('Until then you keep your current plan')).toBeHidden()
  // The first three devices cost 21 together, and Cedar Knob adds 7 as the fourth. The dialog
  // further below names the same two prices.
  expect(await amounts()).toEqual([21, 7])
  await page.getByTestId('yourPlanWasUpdatedFinishButton').tap()
  await page.getByRole('button', { name: 'Pause the plan' }).tap()
  await expect(page.getByText(/nothing is sent.* You still pay for the bundle/)).toBeVisible()
  await page.getByRole('button', { name: 'Pause', exact: true }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('button', { name: 'Cancel the pause' }).tap()
  const question = page.getByRole('dialog', { name: 'Keep Cedar Knob running?' })
  await expect(question).toContainText('It continues for $21 a month for 3 devices, $7 for each additional one')
  await question.getByRole('button', { name: 'Cancel the pause' }).tap()
  await page.getByTestId('removeCamera').tap()
  await expect(page.getByRole('heading', { name: 'You can also keep it' })).toBeVisible()
})

test('returns to the device’s plan after a purchase with the other receipt variant', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  // Set before the sign-in, so that the whole purchase uses the other variant. Its last page is
  // headed “Confirmed” instead of “All set”.
  await cloud.setFlag('new_onboarding_flow', true)
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await page.getByTestId('plans_Cabin Trail').tap()
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByRole('tab', { name: 'Yearly' }).tap()
  await page.getByTestId('plan_3_annual').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(page.getByTestId('subscriptionReceipt_paymentSchedule')).toContainText('Every year')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'Confirmed' })).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Cabin Trail' })).toBeVisible()
  await expect(page.getByText('$120 a year', { exact: true })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('buys live view minutes once and keeps live view although responses are lost', async ({ page }) => {
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Cane Thicket')
  await page.getByRole('button', { name: 'Buy minutes' }).tap()
  await expect(payButton(page)).toContainText('Pay $')
  // The minutes are ordered with the same request as a plan. The server charges them, but the
  // response is lost, so the app must find out by itself that they were bought.
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'lost', times: 1 })
  const price = await pay(page)
  await expect(page.getByText('Cane Thicket has new live minutes')).toBeVisible()
  await page.getByRole('button', { name: 'End live view' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'End live view' }).tap()
  // Keeping live view uses another request, whose response is lost too. It costs nothing, so the
  // list of charges still has only the price of the minutes.
  await cloud.break({ match: 'POST /api/v4/subscription-management/camera-subscriptions', line: 'lost', times: 1 })
  await page.getByRole('button', { name: 'Keep live view' }).tap()
  await expect(page.getByText('Live view is on for Cane Thicket')).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('continues with the memory card and the settings after a camera’s first plan', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Skinning Shed')
  await page.getByRole('button', { name: 'Choose a plan' }).tap()
  // No plan is tapped before, so one must already be selected when the page opens.
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(payButton(page)).toContainText('Pay $')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
  // Searches for “Next” inside the button. This makes sure that the purchase continues with
  // further steps here, although the button has the same test ID as when it only closes the page.
  await page.getByTestId('yourPlanWasUpdatedFinishButton').getByText('Next').tap()
  await page.getByRole('dialog', { name: 'Erase the memory card?' }).getByRole('button', { name: 'Keep it' }).tap()
  await expect(page.getByRole('button', { name: 'Copy settings' })).toBeVisible()
})

test('pays a device’s unpaid charge with a new card, and redeems a promo code', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Otter Slide')
  await expect(page.getByTestId('plan_head')).toContainText('The last charge didn’t go through')
  // A plan with an unpaid charge can't be changed. The app says so instead of offering plans, and
  // the user goes back to pay first.
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await expect(page.getByRole('heading', { name: 'can’t be changed now' })).toBeVisible()
  await page.goBack()
  // Only a button that speaks of paying may charge the new card.
  await expect(page.getByRole('button', { name: 'Change: ' })).toBeHidden()
  await page.getByRole('button', { name: 'Pay with another card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await payWithNewCard(page, '$8')
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  expect(await amounts()).toEqual([8])
  // The button to change the card returns once nothing is owed, because a new card then no longer
  // leads to a charge.
  await expect(page.getByRole('button', { name: 'Change: ' })).toBeVisible()

  await page.getByRole('button', { name: 'Redeem a promo code' }).tap()
  await page.getByRole('textbox', { name: 'Promo code' }).fill('freemonth')
  await page.getByRole('button', { name: 'Apply' }).tap()
  // After an error, the promo code is still in the field.
  await cloud.break({ match: 'promo-codes', status: 503, times: 1 })
  // The code was accepted before the fault was set, so only redeeming it fails. The next attempt
  // below works without typing it again.
  await page.getByRole('button', { name: 'Redeem', exact: true }).tap()
  await expect(page.getByText('The code wasn’t redeemed')).toBeVisible()
  // The server receives the request twice. The second time, it answers that the code has already been used, but the app
  // must still report success.
  await cloud.break({ match: 'promo-codes', line: 'twice', times: 1 })
  await page.getByRole('button', { name: 'Redeem', exact: true }).tap()
  await expect(page.getByRole('heading', { name: 'Code redeemed' })).toBeVisible()
  await page.goBack()
  await expect(page.getByTestId('plan_head')).toBeVisible()
})
