import { forUsers, ok, Refusal, type UserCall } from '../family'
import { positionOnPlan } from '../money/quotes'
import { marketFor, walletOf } from '../money/wallets'
import { type Device, hasFullRights, isOwnedBy } from '../world/device'
import { basicPlanToJson, catalogueFor, offers } from '../world/plan_catalog'
import { planToJson } from '../world/plans'
import { deviceOf, devicesNamed, ownDevices } from './devices'

const subscriptions = '/api/v4/subscription-management'

const isIncluded = ({ plan }: Device, query: URLSearchParams) =>
  plan !== undefined && (query.get('includeReactivations') === 'true' || plan.status !== 'Reactivation')

function toJson(call: UserCall, device: Device) {
  const { key } = device
  if (!device.plan) throw new Refusal(400, 'NotSubscribed')
  const plan = { ...device.plan, place: positionOnPlan(call, device.plan.basicId, device) }
  // Others don't see the owner's payment card.
  if (!isOwnedBy(device, call.user)) return planToJson(plan, key, marketFor(call, call.user), undefined)
  const { cards } = walletOf(call, call.user)
  const card = cards.find(({ cardId }) => cardId === plan.cardId) ?? cards.find(({ isDefault }) => isDefault)
  return planToJson(plan, key, marketFor(call, call.user), card)
}

const countInBundle = (call: UserCall) => ownDevices(call).filter(({ plan }) => plan?.basicId === 4).length

/** All available plans, and the current plans of the user's devices. */
export default forUsers({
  [`GET ${subscriptions}/camera-subscriptions`]: call =>
    ok(
      devicesNamed(call, call.query.getAll('physicalDeviceIdentifiers[]'))
        .filter(device => hasFullRights(device, call.user) && isIncluded(device, call.query))
        .map(device => toJson(call, device)),
    ),
  [`GET ${subscriptions}/camera-subscriptions/:device`]: call => {
    const device = deviceOf(call)
    if (!isIncluded(device, call.query)) throw new Refusal(400, 'NotSubscribed')
    return ok(toJson(call, device))
  },
  [`GET ${subscriptions}/basic/camera-subscriptions`]: call =>
    ok(catalogueFor(marketFor(call, call.user), id => positionOnPlan(call, id), countInBundle(call))),
  [`GET ${subscriptions}/basic/camera-subscriptions/:plan`]: call => {
    const offer = offers.find(({ id }) => String(id) === call.values.plan)
    if (!offer) throw new Refusal(404, 'SubscriptionNotFound')
    return ok(basicPlanToJson(offer, marketFor(call, call.user), positionOnPlan(call, offer.id), countInBundle(call)))
  },
})
