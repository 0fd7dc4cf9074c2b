import type { Page } from '@playwright/test'
import { accounts, cloud, expect, signIn, test } from './app'
import { tapTwice } from './fingers'

// What people pay is what they have seen, and they pay it once.

const user = accounts.cabin
const payButton = (page: Page) => page.getByTestId('subscriptionReceipt_confirmSubscription')
const amounts = async () => (await cloud.charges()).map(({ amount }) => amount)

async function openPlan(page: Page, device: string): Promise<void> {
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_plans').tap()
  await page.getByTestId(`plans_${device}`).tap()
  await page.getByTestId('plan_head').waitFor()
}

/** The design in which a card is asked for before the plans are shown. */
const showCardFirst = () => cloud.setFlag('new_subscription_onboarding_flow', false)

async function fillCard(page: Page, number: string): Promise<void> {
  const form = page.frameLocator('iframe')
  await form.getByLabel('Card number').fill(number)
  await form.getByLabel('Expires').fill('09/32')
  await form.getByLabel('CVC').fill('123')
  await form.getByRole('button', { name: 'Save card' }).tap()
}

/** With a card in the wallet, from the start of the app to the price of the unlimited plan for Beaver Pond. */
async function chooseUnlimited(page: Page, card: string): Promise<void> {
  await cloud.setWallet(user, [card])
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(payButton(page)).toContainText('Pay $')
}

async function pay(page: Page): Promise<number> {
  await page.getByRole('checkbox').check()
  const price = Number(/[\d.]+/.exec((await payButton(page).textContent()) ?? '')?.[0])
  await payButton(page).tap()
  return price
}

test('the first card and a larger plan: what was confirmed is what is charged', async ({ page }) => {
  const log: string[] = []
  page.on('console', entry => log.push(entry.text()))
  await showCardFirst()
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Add card' }).tap()
  // One that needs the bank's word: its page comes inside the form, and back still leads out of all of it.
  await page.frameLocator('iframe').getByLabel('Card number').waitFor()
  await page.goBack()
  await expect(page.getByTestId('plan_head')).toBeVisible()
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Add card' }).tap()
  await fillCard(page, '4000 0000 0000 0005')
  await page.frameLocator('iframe').getByRole('button', { name: 'It’s me' }).tap()

  await page.getByTestId('plan_3_monthly').tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  // A tap before the terms are agreed to leads to them.
  await payButton(page).tap()
  await expect(page.getByRole('alert').getByText('agree to the terms')).toBeVisible()
  expect(await amounts()).toEqual([])
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
  await page.goBack()
  await expect(page.getByTestId('plan_head')).toContainText('Unlimited +')

  const kept = await page.evaluate(() => JSON.stringify({ ...localStorage }))
  expect(kept).not.toMatch(/accessToken|4000 ?0000 ?0000/)
  expect(log.join()).not.toMatch(/4000 ?0000 ?0000/)
})

test('prices are shown before a card is asked for, also why a second camera costs less', async ({ page }) => {
  await signIn(page, user)
  await openPlan(page, 'Beaver Pond')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await page.getByTestId('plan_3_monthly').tap()
  await expect(page.getByText('2nd camera')).toContainText('Your price')
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(page.getByText('Your 2nd camera on this plan costs less')).toBeVisible()
  await page.getByRole('button', { name: 'Add a card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

for (const [line, outcome] of [
  ['lost', 'All set'],
  ['page', 'All set'],
  ['twice', 'All set'],
] as const) {
  test(`a plan is paid once, although its answer is ${line}`, async ({ page }) => {
    await chooseUnlimited(page, '4471')
    await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line, times: 1 })
    if (line === 'page') {
      // Nothing was ordered: that is only certain after a while, and until then nobody pays again.
      await pay(page)
      await expect(page.getByText('No answer has come yet')).toBeVisible()
      expect(await amounts()).toEqual([])
      return
    }
    const price = await pay(page)
    await expect(page.getByRole('heading', { name: outcome })).toBeVisible()
    expect(await amounts()).toEqual([price])
  })
}

test('a price that has gone up is shown first, and two quick taps pay once', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  await cloud.raisePrices(2)
  const former = await pay(page)
  await expect(page.getByText('The price has changed')).toBeVisible()
  expect(await amounts()).toEqual([])
  await expect(payButton(page)).not.toContainText(String(former))
  const price = Number(/[\d.]+/.exec((await payButton(page).textContent()) ?? '')?.[0])
  expect(price).toBeGreaterThan(former)
  await tapTwice(page, payButton(page))
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('who closes the app while it pays hears how it ended', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  const price = await pay(page)
  await expect(page.getByText('Paying…')).toBeVisible()
  await expect.poll(amounts).toEqual([price])
  await page.reload()
  await expect(page.getByText('Unlimited + for Beaver Pond is paid')).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('who doesn’t want to wait for a slow bank leaves, and hears how it ended', async ({ page }) => {
  await chooseUnlimited(page, '4471')
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  const price = await pay(page)
  await page.getByRole('button', { name: 'Leave' }).tap()
  await expect(page.getByText('Unlimited + for Beaver Pond is paid')).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('a card that the bank refuses, or that is about to expire, gives way to another', async ({ page }) => {
  await chooseUnlimited(page, '0003')
  await pay(page)
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  await page.getByRole('button', { name: 'Change card' }).tap()
  await fillCard(page, '4000 0000 0000 0004')
  // That one is no better, and paying waits for another tap.
  await expect(page.getByText('Visa •••• 0004')).toBeVisible()
  await payButton(page).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Replace card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  // It had been confirmed by then.
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await cloud.charges()).toHaveLength(1)
})

test('live view goes only with a plan that is paid, and a code for later isn’t lost on a slow bank', async ({
  page,
}) => {
  await showCardFirst()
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
  await pay(page)
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  await expect.poll(async () => (await cloud.plan('Creek Crossing')).hasLiveView).toBe(true)

  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'silent', times: 1 })
  await page.getByRole('button', { name: 'Change card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await page.getByRole('button', { name: 'Leave' }).tap()
  // All of the way closes: the choice would offer the same plan again.
  await expect(page.getByTestId('plan_head')).toBeVisible()
  await expect(page.getByText('Unlimited + for Creek Crossing is paid')).toBeVisible()
  await expect(page.getByTestId('plan_head')).toContainText('10% off')
  expect((await cloud.plan('Creek Crossing')).hasLiveView).toBe(false)
  expect(await cloud.charges()).toHaveLength(1)
})

test.describe('a code that the cloud refuses once the plan is paid', () => {
  test.use({ expectedErrors: [/promo code was not redeemed/] })
  test('is told of, and waits to be read', async ({ page }) => {
    await chooseUnlimited(page, '4471')
    await page.getByTestId('receiptContent_promo_code_add_btn').tap()
    await page.getByRole('textbox', { name: 'Promo code' }).fill('later10')
    await page.getByRole('button', { name: 'Apply' }).tap()
    await page.getByRole('dialog', { name: 'Code accepted' }).getByRole('button', { name: 'OK' }).tap()
    await cloud.break({ match: 'promo-codes', status: 400, code: 'PromoCodeExpired' })
    const price = await pay(page)
    const notice = page.getByRole('dialog', { name: 'Your code wasn’t redeemed' })
    await expect(notice).toContainText('This code has expired')
    await notice.getByRole('button', { name: 'OK' }).tap()
    await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
    expect(await amounts()).toEqual([price])
  })
})

test('an unpaid bill comes before all else', async ({ page }) => {
  await cloud.setWallet(user, ['0003'], 8)
  await signIn(page, user)
  await expect(page.getByText('$8 couldn’t be charged')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Your last bill is unpaid' })).toBeVisible()
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  await expect(page.getByText('Your bill wasn’t paid')).toBeVisible()
  // The new one pays, although nobody hears of it.
  await cloud.break({ match: 'repay-arrears', line: 'lost' })
  await page.getByRole('button', { name: 'Use another card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  expect(await amounts()).toEqual([8])
})

test('a slow bank is asked once for a bill, however often the user taps', async ({ page }) => {
  await cloud.setWallet(user, ['4471'], 8)
  await cloud.setBankPace(17_000)
  await signIn(page, user)
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  await expect(page.getByText('Your bank may take a minute')).toBeVisible()
  await page.getByRole('button', { name: 'Stop waiting' }).tap()
  await page.getByRole('button', { name: 'Pay $8' }).tap()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  await expect(page.getByTestId('camerasPage-list-container')).toBeVisible()
  expect(await amounts()).toEqual([8])
})

test('a slow bank that declines a card is heard', async ({ page }) => {
  await chooseUnlimited(page, '0003')
  await cloud.setBankPace(17_000)
  await pay(page)
  await expect(page.getByText('No answer has come yet')).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Your bank declined the card' })).toBeVisible()
  expect(await amounts()).toEqual([])
})

test('a bill that fails later is paid as soon as the card is replaced', async ({ page }) => {
  await cloud.setWallet(user, ['0003'])
  await signIn(page, user)
  await page.getByTestId('profile_tab').tap()
  await page.getByTestId('account_billing_info').tap()
  await expect(page.getByTestId('billingInfo_card')).toContainText('0003')
  await cloud.setWallet(user, ['0003'], 8)
  await page.getByRole('button', { name: 'Replace card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await page.getByRole('dialog', { name: 'Pay $8 now?' }).getByRole('button', { name: 'Pay', exact: true }).tap()
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  expect(await amounts()).toEqual([8])
})

test('a video beyond the plan: the camera is asked again once it is paid for', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await cloud.useUpPlan('Cabin Trail')
  await signIn(page, user)
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  const askForVideo = async () => {
    await card.getByRole('button', { name: 'Capture now' }).tap()
    await page.getByRole('menuitem', { name: 'Video' }).tap()
  }
  await card.getByTestId(/^deviceList_expand/).tap()
  await askForVideo()
  await expect(page.getByRole('dialog')).toContainText('one costs $0.25')
  await page.getByRole('button', { name: 'One video' }).tap()
  await pay(page)
  await expect(card).toContainText('Waiting for the camera')
  expect(await amounts()).toEqual([0.25])
})

test('packages that were booked twice are told of', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
  await cloud.useUpPlan('Cabin Trail')
  await signIn(page, user)
  const card = page.getByTestId('deviceList_device_card|Cabin Trail')
  await card.getByTestId(/^deviceList_expand/).tap()
  await card.getByRole('button', { name: 'Capture now' }).tap()
  await page.getByRole('menuitem', { name: 'Video' }).tap()
  await page.getByRole('button', { name: '30 videos' }).tap()
  await cloud.break({ match: 'buy-additional-package', line: 'twice', times: 1 })
  await pay(page)
  await expect(page.getByRole('dialog')).toContainText('You may have paid twice')
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).tap()
  await expect(page.getByText('30 videos added')).toBeVisible()
  await expect(card).toContainText('Waiting for the camera')
})

test('a pause without an end is shown, and can be given one', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Duck Pond')
  await page.getByRole('button', { name: 'Pause the plan' }).tap()
  await page.getByTestId('suspend_0').tap()
  await page.getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('button', { name: 'Skip' }).tap()
  const plan = page.getByTestId('plan_head')
  await expect(plan).toContainText('Starts again onWhen you want')
  await plan.getByRole('button', { name: 'Change the pause' }).tap()
  await page.getByTestId('suspend_3').tap()
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect(plan).not.toContainText('When you want')
})

test('a plan pauses for the winter, can be kept after all, and its device be removed', async ({ page }) => {
  await showCardFirst()
  await cloud.setWallet(user, ['4471'])
  await signIn(page, user)
  await openPlan(page, 'Pine Hollow')
  await page.getByTestId('plan_pause').tap()
  await page.getByTestId('suspend_3').tap()
  await page.getByRole('button', { name: 'Pause' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pause' }).tap()
  await expect(page.getByTestId('plan_head')).toContainText('starts again on')
  // The card says the same, and a stray tap there ends nothing.
  await page.goBack()
  await page.goBack()
  await page.getByTestId('home_tab').tap()
  const card = page.getByTestId('deviceList_device_card|Pine Hollow')
  await expect(card).toContainText('Plan pauses on')
  await card.getByTestId('deviceList_plan|Pine Hollow').tap()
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
  await page.getByTestId('removeCameraOffboardingConfirm').tap()
  await page.getByTestId('offboardingSurveyListItem').first().tap()
  await page.getByTestId('confirmOffboardingCameraRemove').tap()
  await expect(page.getByText('Pine Hollow was removed')).toBeVisible()
  await expect(page.getByTestId('plans_Pine Hollow')).toHaveCount(0)
  expect(await amounts()).toEqual([])
})

test('with the other receipt a change ends on the device’s plan', async ({ page }) => {
  await cloud.setWallet(user, ['4471'])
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

test('live minutes are bought once, and live view is kept, although the answers get lost', async ({ page }) => {
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Cane Thicket')
  await page.getByRole('button', { name: 'Buy minutes' }).tap()
  await expect(payButton(page)).toContainText('Pay $')
  await cloud.break({ match: 'PUT /api/v2/subscription-management/camera-subscriptions', line: 'lost', times: 1 })
  const price = await pay(page)
  await expect(page.getByText('Cane Thicket has new live minutes')).toBeVisible()
  await page.getByRole('button', { name: 'End live view' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'End live view' }).tap()
  await cloud.break({ match: 'POST /api/v4/subscription-management/camera-subscriptions', line: 'lost', times: 1 })
  await page.getByRole('button', { name: 'Keep live view' }).tap()
  await expect(page.getByText('Live view is on for Cane Thicket')).toBeVisible()
  expect(await amounts()).toEqual([price])
})

test('a camera’s first plan leads on to its memory and its settings', async ({ page }) => {
  await cloud.setFlag('settings_transfer', true)
  await cloud.setWallet(accounts.ranch, ['4471'])
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Skinning Shed')
  await page.getByRole('button', { name: 'Choose a plan' }).tap()
  await page.getByRole('button', { name: 'Next' }).tap()
  await expect(payButton(page)).toContainText('Pay $')
  const price = await pay(page)
  await expect(page.getByRole('heading', { name: 'All set' })).toBeVisible()
  expect(await amounts()).toEqual([price])
  await page.getByTestId('yourPlanWasUpdatedFinishButton').getByText('Next').tap()
  await page.getByRole('dialog', { name: 'Erase the memory card?' }).getByRole('button', { name: 'Keep it' }).tap()
  await expect(page.getByRole('button', { name: 'Copy settings' })).toBeVisible()
})

test('a new card pays what a device owes, and a code is redeemed for its plan', async ({ page }) => {
  await signIn(page, accounts.ranch)
  await openPlan(page, 'Otter Slide')
  await expect(page.getByTestId('plan_head')).toContainText('The last charge didn’t go through')
  await page.getByRole('button', { name: 'Change plan' }).tap()
  await expect(page.getByRole('heading', { name: 'can’t be changed now' })).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: 'Replace card' }).tap()
  await fillCard(page, '4000 0000 0000 1111')
  await expect(page.getByText('Your bill is paid')).toBeVisible()
  expect(await amounts()).toEqual([8])

  await page.getByRole('button', { name: 'Redeem a promo code' }).tap()
  await page.getByRole('textbox', { name: 'Promo code' }).fill('freemonth')
  await page.getByRole('button', { name: 'Apply' }).tap()
  // After a failure the code needn't be typed again.
  await cloud.break({ match: 'promo-codes', status: 503, times: 1 })
  await page.getByRole('button', { name: 'Redeem', exact: true }).tap()
  await expect(page.getByText('The code wasn’t redeemed')).toBeVisible()
  // The second of two requests finds the code used.
  await cloud.break({ match: 'promo-codes', line: 'twice', times: 1 })
  await page.getByRole('button', { name: 'Redeem', exact: true }).tap()
  await expect(page.getByRole('heading', { name: 'Code redeemed' })).toBeVisible()
  await page.goBack()
  await expect(page.getByTestId('plan_head')).toBeVisible()
})
