import { type Family, forUsers, ok, oneAfterAnother, Refusal } from '../family'
import { billingHistoryOf, owedOn, unpaidPlans } from '../money/bills'
import { createCardForm } from '../money/card_form'
import { charge } from '../money/charges'
import { addCard, type Card, paymentsOf, walletOf } from '../money/wallets'
import { hdVideosOf, offerOf } from '../world/plan_catalog'
import { midnight, monthsLater } from '../world/plans'
import { devicesNamed } from './devices'

const cardToJson = ({ isRefusing: _, ...card }: Card) => card

const userEndpoints = forUsers({
  'GET /api/v1/user-management/user/cards': call =>
    ok(
      walletOf(call, call.user)
        .cards.toSorted((one, other) => Number(other.isDefault) - Number(one.isDefault))
        .map(cardToJson),
    ),
  'GET /api/v1/user-management/user/check-payment-status': call => {
    // Unpaid plans of single devices count as debt, too, but they don't lock the app. Only `arrears` do.
    const { arrears } = walletOf(call, call.user)
    const unpaid = unpaidPlans(call)
    const details = unpaid.map(({ key, plan }) => ({
      physicalDeviceIdentifier: key,
      basicSubscriptionId: plan?.basicId,
      duration: plan?.duration,
      paymentCardId: plan?.cardId,
    }))
    return ok({ isCorrect: arrears === 0, amountOfArrears: arrears + owedOn(call, unpaid), details })
  },
  ...oneAfterAnother({
    'POST /api/v4/subscription-management/repay-arrears': async call => {
      const wallet = walletOf(call, call.user)
      const cardId = call.query.get('paymentCardId') ?? ''
      const unpaid = unpaidPlans(call)
      const amount = owedOn(call, unpaid) + wallet.arrears
      await charge(call, cardId, amount, 'Unpaid bills', { isRepayment: true })
      wallet.repaid += wallet.arrears
      wallet.arrears = 0
      for (const { plan } of unpaid) if (plan) plan.status = 'Active'
      return ok()
    },
  }),
  'GET /api/v1/subscription-management/billing-date': call => {
    const billingDates = devicesNamed(call).flatMap(({ owner, plan }) =>
      owner === call.user && plan?.status === 'Active' ? plan.expiresAt : [],
    )
    const next = billingDates.length > 0 ? new Date(Math.min(...billingDates)).toISOString() : null
    return ok({ userId: call.user.id, paymentCardId: null, nextBillingDate: next, nextPaymentDate: next })
  },
  'GET /api/v1/user-management/report/billing-history': call => ok(billingHistoryOf(call)),
  /** Receives the entries of the card form. Only the last four digits of the card number are stored. */
  'POST /card-form/cards': call => {
    const { number, expires, replaces } = call.body as { number: string; expires: string; replaces: string }
    if (number.endsWith('0002')) throw new Refusal(400, 'CardRefused')
    // Like on the real server, the new card appears in the list only after a moment.
    call.cloud.later(() => addCard(walletOf(call, call.user), number, expires, replaces))
    return ok()
  },
})

const formPages = ['mobile-add-payment-card-unified-checkout', 'mobile-add-payment-card', 'mobile-add-payment-card-cs']
/** `npm start` and the end-to-end tests set this URL, since they use free ports. */
const appUrl = () => process.env.APP_URL || 'http://localhost:4400'
const html = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }

export default {
  ...userEndpoints,
  ...Object.fromEntries(
    formPages.map(page => [
      `GET /${page}`,
      () => ({ status: 200, headers: html, body: Buffer.from(createCardForm(appUrl())) }) as ReturnType<typeof ok>,
    ]),
  ),
  'GET /control/charges': call => ok(paymentsOf(call).charges),
  'GET /control/devices/:device/plan': ({ cloud, values }) =>
    ok(cloud.world.devices.find(({ name }) => name === values.device)?.plan ?? null),
  /** Pauses a device's plan at once, as if the paid billing period had ended. */
  'POST /control/devices/:device/pause': ({ cloud, values }) => {
    const { plan } = cloud.world.devices.find(({ name }) => name === values.device) ?? {}
    if (!plan) throw new Refusal(404, 'NoSuchPlan')
    const now = Date.now()
    Object.assign(plan, { status: 'Reactivation', since: monthsLater(now, 2), expiresAt: midnight(now) })
    Object.assign(plan, { hasLiveView: false, liveSeconds: 0 })
    return ok()
  },
  /** Adds a promo code for free live view minutes to a device. */
  'POST /control/devices/:device/gift': call => {
    paymentsOf(call).gifts.add(call.values.device ?? '')
    return ok()
  },
  /** Uses up all photos and HD videos of a device's plan. */
  'POST /control/devices/:device/used-up': ({ cloud, values }) => {
    const { plan } = cloud.world.devices.find(({ name }) => name === values.device) ?? {}
    if (!plan) throw new Refusal(404, 'NoSuchPlan')
    if (plan.photosLeft !== null) plan.photosLeft = 0
    plan.hdVideosUsed = hdVideosOf(offerOf(plan.basicId))
    return ok()
  },
  /** Sets the amount that is added to the prices of new plans and features. */
  'PUT /control/mark-up': call => {
    paymentsOf(call).markUp = Number(call.body)
    return ok()
  },
  /** Makes the bank leave charges unanswered until it's set to false. */
  'PUT /control/bank-paused': call => {
    paymentsOf(call).isBankPaused.next(call.body === true)
    return ok()
  },
  /** Sets the payment cards or the unpaid amount of a user, as in {"email": "walt@example.com", "arrears": 8}. */
  'PUT /control/wallet': call => {
    const { email, ...wallet } = call.body as { email: string; arrears?: number; cards?: Card[] }
    const user = call.cloud.world.users.get(email)
    if (!user) throw new Refusal(404, 'NoSuchUser')
    Object.assign(walletOf(call, user), wallet)
    return ok()
  },
} satisfies Family
