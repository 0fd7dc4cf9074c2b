import { between, type Random } from '../pictures/random'
import { dayMs } from './clock'
import type { Trait } from './estates'
import { modelOf } from './models'

/** What live view includes a month. */
export const liveViewSeconds = 150 * 60

/** What a device's owner pays for. */
export interface Plan {
  readonly id: number
  readonly basicId: number
  readonly status: string
  /** Months. */
  readonly duration: number
  readonly since: number
  readonly expiresAt: number
  photosUsed: number
  /** None where the plan has no limit. */
  photosLeft: number | null
  liveSecondsUsed: number
}

const deviceTypes = [
  '300',
  '301',
  '308',
  '309',
  '404',
  '408',
  '409',
  '503',
  '508',
  '509',
  '524',
  '528',
  '540',
  '603',
  '608',
  '609',
].map(code => modelOf(code).category)

const liveView = {
  featureId: 2,
  name: 'LiveView',
  displayName: 'Live View',
  price: 5,
  value: null,
  duration: '02:30:00',
  type: 2,
}
const liveViewRenewal = {
  ...liveView,
  featureId: 3,
  name: 'LiveViewRenewal',
  displayName: 'Live View renewal',
  type: 3,
}
const topOff = { featureId: 1, name: 'TopOffPackage', displayName: '250 more photos', price: 5, value: '250', type: 1 }

const basicPlan = (
  id: number,
  name: string,
  displayName: string,
  photos: number | null,
  month: number,
  year: number,
) => ({
  id,
  currencyCode: 'USD',
  name,
  displayName,
  basicImageLimit: photos,
  basicVideoLimit: photos && Math.round(photos / 3),
  basicHDPhotoLimit: photos,
  basicHDVideoLimit: photos ? 0 : 10,
  basicPhotoOnDemandLimit: photos,
  basicVideoOnDemandLimit: 0,
  prices: [price(id, 1, month), price(id, 12, year)],
  prolongationId: null,
  features: [topOff, liveView, liveViewRenewal],
  bundleInfo: null,
  subscriptionCategory: { categoryId: 1, name: 'Cellular' },
})

const price = (id: number, duration: number, amount: number) => ({
  duration,
  price: amount,
  deviceSubscriptionType: deviceTypes,
  transitions: [1, 2, 3]
    .filter(other => other !== id)
    .map(other => ({ subscriptionId: other, transition: other > id ? 'Update' : 'Downgrade', duration })),
  tiers: null,
  hdPhotoPrice: 0.05,
  hdVideoPrice: 0.25,
  photoOnDemandPrice: 0.05,
  videoOnDemandPrice: 0.25,
  isAdditionalCameraPrice: false,
  isDefault: id === 3 && duration === 1,
})

export const basicPlans = [
  basicPlan(1, '300 Photos', '300 Photos', 300, 5, 4),
  basicPlan(2, '1000 Photos', '1000 Photos', 1000, 8, 6),
  basicPlan(3, 'Unlimited', 'Unlimited +', null, 15, 10),
]

const statusOf = (traits: ReadonlySet<Trait>) =>
  traits.has('plan lapsed')
    ? 'Reactivation'
    : traits.has('plan ending')
      ? 'ExpiringActive'
      : traits.has('bill unpaid')
        ? 'ActiveNotPaid'
        : 'Active'

export function planFor(traits: ReadonlySet<Trait>, device: number, random: Random, now: number): Plan | undefined {
  if (traits.has('no plan') || traits.has('not activated')) return undefined
  const basicId = traits.has('small plan') ? 1 : traits.has('plan used up') || random() < 0.3 ? 2 : 3
  const limit = basicPlans.find(({ id }) => id === basicId)?.basicImageLimit ?? null
  const used = traits.has('plan used up') && limit ? limit : Math.floor(random() * (limit ?? 2000) * 0.8)
  const isLapsed = traits.has('plan lapsed')
  return {
    id: 26_000 + device,
    basicId,
    status: statusOf(traits),
    duration: traits.has('yearly plan') ? 12 : 1,
    since: Math.round(now - between(random, 60, 390) * dayMs),
    expiresAt: Math.round(now + (isLapsed ? -20 : between(random, 3, 29)) * dayMs),
    photosUsed: used,
    photosLeft: limit === null ? null : limit - used,
    liveSecondsUsed: traits.has('few live minutes') ? liveViewSeconds - 240 : Math.floor(random() * 4000),
  }
}

const timeSpan = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19)

export function planToJson(plan: Plan, physicalDeviceIdentifier: string, hasLiveView: boolean, now: number) {
  const basic = basicPlans.find(({ id }) => id === plan.basicId)
  const price = basic?.prices.find(({ duration }) => duration === plan.duration)?.price
  const daysRemaining = Math.max(0, Math.ceil((plan.expiresAt - now) / dayMs))
  const counter = (counterName: string, used: number, leftLimit: number | null | undefined) => ({
    counterName,
    used,
    leftLimit,
  })
  return {
    currencyCode: 'USD',
    finalPrice: price,
    finalPhotoLimit: basic?.basicImageLimit,
    basicPlan: basic,
    cameraPlan: {
      id: plan.id,
      subscriptionUnixDatetime: plan.since,
      status: plan.status,
      expirationDate: plan.expiresAt,
      prolongationBasicSubscriptionId: null,
      prolongationDuration: null,
      planUpdateDiscount: 0,
      cardInfo: null,
      daysTillLimitReset: daysRemaining,
      daysRemaining,
      resumeOnDate: null,
      nextBillingDate: plan.status === 'Active' ? plan.expiresAt : null,
      currencyCode: 'USD',
      physicalDeviceIdentifier,
      basicSubscriptionId: plan.basicId,
      duration: plan.duration,
    },
    transmissionInfo: [
      counter('Image', plan.photosUsed, plan.photosLeft),
      counter('Video', 0, basic?.basicVideoLimit),
      counter('HDPhoto', 0, basic?.basicHDPhotoLimit),
      counter('HDVideo', 0, basic?.basicHDVideoLimit),
      counter('PhotoOnDemand', 0, plan.photosLeft),
      counter('VideoOnDemand', 0, plan.photosLeft),
    ],
    benefitInfo: null,
    additionalTransmissions: 0,
    usedAdditionalTransmissions: 0,
    featureExtensionSubscription: hasLiveView ? [2] : [],
    liveViewEnabled: hasLiveView,
    ...(hasLiveView && {
      liveViewDuration: timeSpan(liveViewSeconds),
      liveViewDurationUsed: timeSpan(plan.liveSecondsUsed),
      freeLiveViewRemainingTime: timeSpan(0),
    }),
    delayedAppliedPromoCodes: [],
  }
}
