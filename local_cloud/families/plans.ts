import { forUsers, ok, Refusal } from '../family'
import { type Device, isOwnedBy } from '../world/device'
import { basicPlans, planToJson } from '../world/plans'
import { deviceOf, devicesNamed } from './devices'

const subscriptions = '/api/v4/subscription-management'

const toJson = ({ plan, key, model }: Device) => (plan ? [planToJson(plan, key, model.hasLiveView, Date.now())] : [])

export default forUsers({
  [`GET ${subscriptions}/camera-subscriptions`]: call => {
    const { query, user } = call
    const hasLapsed = query.get('includeReactivations') === 'true'
    return ok(
      devicesNamed(call, query.getAll('physicalDeviceIdentifiers[]'))
        .filter(device => isOwnedBy(device, user) && (hasLapsed || device.plan?.status !== 'Reactivation'))
        .flatMap(toJson),
    )
  },
  [`GET ${subscriptions}/camera-subscriptions/:device`]: call => {
    const [plan] = toJson(deviceOf(call))
    if (!plan) throw new Refusal(404, 'SubscriptionNotFound')
    return ok(plan)
  },
  [`GET ${subscriptions}/basic/camera-subscriptions`]: () => ok(basicPlans),
  [`GET ${subscriptions}/basic/camera-subscriptions/:plan`]: ({ values }) => {
    const plan = basicPlans.find(({ id }) => String(id) === values.plan)
    if (!plan) throw new Refusal(404, 'SubscriptionNotFound')
    return ok(plan)
  },
  'GET /api/v1/user-management/user/cards': () => ok([]),
  'GET /api/v1/user-management/user/check-payment-status': call => {
    const unpaid = devicesNamed(call).filter(
      ({ owner, plan }) => owner === call.user && plan?.status === 'ActiveNotPaid',
    )
    return ok({
      isCorrect: unpaid.length === 0,
      amountOfArrears: unpaid.length * 8,
      details: unpaid.map(({ key, plan }) => ({
        physicalDeviceIdentifier: key,
        basicSubscriptionId: plan?.basicId,
        duration: plan?.duration,
        paymentCardId: null,
      })),
    })
  },
})
