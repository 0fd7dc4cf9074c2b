import { type Family, forUsers, ok, Refusal } from '../family'
import { billingHistoryOf, owedOn, unpaidPlans } from '../money/bills'
import { cardForm } from '../money/card_form'
import { charge } from '../money/quotes'
import { addCard, type Card, tillOf, walletOf } from '../money/wallets'
import { devicesNamed } from './devices'

const cardToJson = ({ isRefusing: _, ...card }: Card) => card

const forPayers = forUsers({
  'GET /api/v1/user-management/user/cards': call =>
    ok(
      walletOf(call, call.user)
        .cards.toSorted((one, other) => Number(other.isDefault) - Number(one.isDefault))
        .map(cardToJson),
    ),
  'GET /api/v1/user-management/user/check-payment-status': call => {
    // The bill of a single device is owed as well, but doesn't lock its owner out.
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
  'GET /api/v1/subscription-management/billing-date': call => {
    const ends = devicesNamed(call).flatMap(({ owner, plan }) =>
      owner === call.user && plan?.status === 'Active' ? plan.expiresAt : [],
    )
    const next = ends.length > 0 ? new Date(Math.min(...ends)).toISOString() : null
    return ok({ userId: call.user.id, paymentCardId: null, nextBillingDate: next, nextPaymentDate: next })
  },
  'GET /api/v1/user-management/report/billing-history': call => ok(billingHistoryOf(call)),
  /** What the card form sends. A number never gets any further than this. */
  'POST /card-form/cards': call => {
    const { number, expires, replaces } = call.body as { number: string; expires: string; replaces: string }
    if (number.endsWith('0002')) throw new Refusal(400, 'CardRefused')
    // The cloud lists the card a moment after the form is done.
    call.cloud.later(() => addCard(walletOf(call, call.user), number, expires, replaces))
    return ok()
  },
})

const formPages = ['mobile-add-payment-card-unified-checkout', 'mobile-add-payment-card', 'mobile-add-payment-card-cs']
const html = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }

export default {
  ...forPayers,
  ...Object.fromEntries(
    formPages.map(page => [
      `GET /${page}`,
      () => ({ status: 200, headers: html, body: Buffer.from(cardForm) }) as ReturnType<typeof ok>,
    ]),
  ),
  'GET /control/charges': call => ok(tillOf(call).charges),
  'GET /control/devices/:device/plan': ({ cloud, values }) =>
    ok(cloud.world.devices.find(({ name }) => name === values.device)?.plan ?? null),
  /** Brings free live minutes along. */
  'POST /control/devices/:device/gift': call => {
    tillOf(call).gifts.add(call.values.device ?? '')
    return ok()
  },
  /** A device's plan has nothing left. */
  'POST /control/devices/:device/used-up': ({ cloud, values }) => {
    const { plan } = cloud.world.devices.find(({ name }) => name === values.device) ?? {}
    if (!plan) throw new Refusal(404, 'NoSuchPlan')
    plan.photosLeft = 0
    return ok()
  },
  /** What all prices go up by from now on. */
  'PUT /control/mark-up': call => {
    tillOf(call).markUp = Number(call.body)
    return ok()
  },
  /** Milliseconds that the bank takes for each charge from now on. */
  'PUT /control/bank-pace': call => {
    tillOf(call).bankMs = Number(call.body)
    return ok()
  },
  /** Cards and debts of a user, as in {"email": "walt@example.com", "arrears": 8}. */
  'PUT /control/wallet': call => {
    const { email, ...wallet } = call.body as { email: string; arrears?: number; cards?: Card[] }
    const user = call.cloud.world.users.get(email)
    if (!user) throw new Refusal(404, 'NoSuchUser')
    Object.assign(walletOf(call, user), wallet)
    return ok()
  },
} satisfies Family
