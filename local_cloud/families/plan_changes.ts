import { parseTimeSpan } from '../../src/models/camera/time_span'
import { type Family, forUsers, ok, oneAfterAnother, Refusal, type UserCall } from '../family'
import { charge } from '../money/charges'
import { checkCode, freeLiveView, laterDetails } from '../money/promo_codes'
import { applyPlanChange, giveLiveView, type PlanChange, quote } from '../money/quotes'
import { marketFor } from '../money/wallets'
import { liveViewSeconds, offerOf, vatOf } from '../world/plan_catalog'
import { isRunning, monthsLater, type Plan } from '../world/plans'
import { deviceOf, ownDevices, requireDevice } from './devices'
import { bundleQuote, packagePrice } from './prices'

const v1 = '/api/v1/subscription-management/camera-subscriptions'
const v3 = '/api/v3/subscription-management/camera-subscriptions'
const v4 = '/api/v4/subscription-management'

interface PlanRequest {
  readonly basicSubscriptionId: number
  readonly physicalDeviceIdentifier: string
  readonly paymentCardId: string
  readonly duration?: number
  readonly promoCodes?: readonly string[]
  readonly liveViewDuration?: string
}

/**
 * Returns the feature that a request buys: a renewal if the device has live view time, but less than requested, or live
 * view for a device without it. Canceled live view leaves its time until the end of the month.
 */
function featureToBuy(plan: Plan | undefined, requestedSeconds: number | undefined): PlanChange['feature'] {
  if (requestedSeconds === undefined) return undefined
  if (plan && plan.liveSeconds > 0 && requestedSeconds > plan.liveSeconds) return 'LiveViewRenewal'
  return plan?.hasLiveView ? undefined : 'LiveView'
}

function planOf(call: UserCall): Plan {
  const { plan } = deviceOf(call)
  if (!plan) throw new Refusal(400, 'NotSubscribed')
  return plan
}

function pause(plan: Plan, months: number): void {
  if (plan.status === 'Reactivation')
    plan.since = months > 0 ? monthsLater(Date.now(), months) : Number.POSITIVE_INFINITY
  else {
    plan.status = 'ExpiringActive'
    plan.next = undefined
    plan.resumesAt = months > 0 ? monthsLater(plan.expiresAt, months) : undefined
  }
}

/** Endpoints that change plans, and charge for them where necessary. */
const endpoints: Family<UserCall> = {
  'PUT /api/v2/subscription-management/camera-subscriptions': async call => {
    const body = call.body as PlanRequest
    const device = requireDevice(call, body.physicalDeviceIdentifier)
    const planChange: PlanChange = {
      device,
      basicId: body.basicSubscriptionId,
      duration: body.duration ?? 1,
      feature: featureToBuy(device.plan, parseTimeSpan(body.liveViewDuration)),
      promoCodes: body.promoCodes ?? [],
    }
    const price = quote(call, planChange)
    const description =
      price.kind === 'stays' && planChange.feature ? planChange.feature : offerOf(planChange.basicId).displayName
    await charge(call, body.paymentCardId, price.dueWithVat, description, { device: device.key })
    applyPlanChange(call, planChange, price, body.paymentCardId)
    return ok({
      currentSubscription: {
        physicalDeviceIdentifier: device.key,
        amount: price.dueWithVat,
        discountAmount: price.credit + price.promo,
        date: price.nextAt,
        billingTrigger: price.kind === 'later' ? 'Date' : 'Immediately',
        subscriptionType: 'CameraSubscription',
        basicSubscriptionId: planChange.basicId,
        additionalPhotos: 0,
        additionalMonths: 0,
        regularAmount: price.regular,
      },
      updatedSubscriptions: [],
    })
  },
  [`PUT ${v4}/bundle/camera-subscriptions`]: async call => {
    const body = call.body as {
      basicSubscriptionId: number
      physicalDeviceIdentifiers: string[]
      paymentCardId: string
      promoCodes: string[] | null
    }
    const devices = body.physicalDeviceIdentifiers.map(key => requireDevice(call, key))
    const addedDevices = devices.filter(({ plan }) => !isRunning(plan) || plan.basicId !== body.basicSubscriptionId)
    const { regular, due } = bundleQuote(call, devices.length, body.promoCodes ?? [])
    if (addedDevices.length > 0)
      await charge(call, body.paymentCardId, due, offerOf(body.basicSubscriptionId).displayName)
    for (const device of addedDevices) {
      const planChange = { device, basicId: body.basicSubscriptionId, duration: 1 }
      const nextAt = monthsLater(Date.now(), 1)
      applyPlanChange(call, planChange, { ...quote(call, planChange), kind: 'changes', nextAt }, body.paymentCardId)
    }
    return ok({ currentSubscriptionBundle: { generalSizeOfBundle: devices.length, regularAmount: regular } })
  },
  'PUT /api/v1/user-management/buy-additional-package': async call => {
    const body = call.body as { paymentCardId: string; additionalTransmissions: number }
    const market = marketFor(call, call.user)
    const net = (body.additionalTransmissions / 30) * (packagePrice + market.markUp)
    await charge(
      call,
      body.paymentCardId,
      vatOf(net, market)?.grossAmount ?? net,
      `${body.additionalTransmissions} videos`,
    )
    for (const { plan } of ownDevices(call)) if (plan) plan.additionalVideos += body.additionalTransmissions
    return ok()
  },
  [`POST ${v4}/camera-subscriptions/:device/feature-subscriptions/:feature`]: call => {
    const plan = planOf(call)
    plan.hasLiveView = true
    plan.liveSeconds ||= liveViewSeconds
    return ok()
  },
  [`DELETE ${v4}/camera-subscriptions/:device/feature-subscriptions/:feature`]: call => {
    planOf(call).hasLiveView = false
    return ok()
  },
  [`DELETE ${v3}/:device`]: call => {
    pause(planOf(call), Number(call.query.get('period')))
    return ok()
  },
  [`PUT ${v3}/update-reactivation-period/:device`]: call => {
    pause(planOf(call), Number(call.query.get('period')))
    return ok()
  },
  [`PUT ${v3}/update-reactivation-plan`]: call => {
    const body = call.body as PlanRequest
    const { plan } = requireDevice(call, body.physicalDeviceIdentifier)
    if (!plan) throw new Refusal(400, 'NotSubscribed')
    plan.basicId = body.basicSubscriptionId
    plan.duration = body.duration ?? 1
    plan.cardId = body.paymentCardId
    return ok()
  },
  [`PUT ${v1}/:device/cancel-unsubscribing`]: call => {
    const plan = planOf(call)
    if (plan.status !== 'ExpiringActive') throw new Refusal(400, 'InvalidSubscriptionAction')
    plan.status = 'Active'
    plan.resumesAt = undefined
    return ok()
  },
  [`PUT ${v1}/:device/cancel-downgrading`]: call => {
    const plan = planOf(call)
    plan.status = 'Active'
    plan.next = undefined
    return ok()
  },
  [`PATCH ${v1}/:device/payment-card`]: call => {
    planOf(call).cardId = String(call.body)
    return ok()
  },
  [`POST ${v1}/:device/promo-codes`]: call => {
    const plan = planOf(call)
    for (const code of call.body as string[]) {
      if (plan.promoCodes.includes(code)) throw new Refusal(400, 'PromoCodeAlreadyActivated')
      if (laterDetails([code]).length > 0) plan.promoCodes.push(code)
      checkCode(code)
      plan.promoCodes.push(code)
      if (code === freeLiveView) giveLiveView(plan)
    }
    return ok()
  },
}

export default forUsers(oneAfterAnother(endpoints))
