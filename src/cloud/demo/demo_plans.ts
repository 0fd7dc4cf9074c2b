/*
 * Expands compact tables of plans and prices into the records that the demo's subscription
 * requests return. basicPlan turns each plan of the two families into an available plan, and
 * planNamed picks from those for the cameras' current plans, which cameraPlan wraps with usage and
 * payment data. This happens once while the module loads, in the order of the declarations. Prices
 * of plan changes are separate: getDemoPlanChangePrice looks them up in a fixed table on each
 * call, so a changed plan price must be carried over to that table by hand.
 */
import { demoPaymentCard } from './demo_account'
import { demoCameraProductLines, firstDemoCameraId, secondDemoCameraId } from './demo_devices'

// Plans in demo mode: the plans that the user can choose, the current plans of the demo's two cameras, and the prices
// of plan changes.

type Limits = readonly [
  images: number | null,
  videos: number | null,
  hdPhotos: number | null,
  hdVideos: number,
  photosOnDemand: number | null,
  videosOnDemand: number,
]

/**
 * The duration is in months and the price is per month, also for a year: the 300-photo plan costs
 * 4 for 12 months, and its yearly quote is 48.
 */
interface Price {
  readonly duration: number
  readonly price: number
  readonly isDefault?: boolean
  readonly tiers?: readonly { readonly cameraTier: number; readonly price: number }[]
}

/**
 * Within a family, a higher ID means a higher plan, since basicPlan tells upgrades from downgrades
 * by comparing IDs. The display name falls back to the name.
 */
interface Plan {
  readonly id: number
  readonly name: string
  readonly displayName?: string
  readonly limits: Limits
  readonly prices: readonly Price[]
}

/** A group of plans between which users can switch. */
interface Family {
  /**
   * basicPlan offers transitions to the other plans of this list only, so users can't switch from
   * a domestic to a global plan.
   */
  readonly plans: readonly Plan[]
  readonly categories: readonly string[]
  /**
   * Copied to each plan of the family.
   */
  readonly features: readonly object[]
  /** Prices of photos and videos beyond the plan's limits. */
  readonly extras: (plan: Plan) => object
}

const topOffPackage = { featureId: 1, name: 'TopOffPackage', price: 5, value: '250' }

/**
 * Tiers count from 1: the first costs 20, the second 15 and the third 11.
 */
const unlimitedTiers = [20, 15, 11].map((price, index) => ({ cameraTier: index + 1, price }))

const domestic: Family = {
  categories: demoCameraProductLines,
  features: [topOffPackage],
  // Without an image limit there are no extra photos to pay for, so both photo prices are null.
  // The video prices apply to each plan: Unlimited gets null and 0.25, the 300-photo plan 0.05 and
  // 0.25.
  extras: ({ limits: [images] }) => {
    const photo = images === null ? null : 0.05
    return { hdPhotoPrice: photo, hdVideoPrice: 0.25, photoOnDemandPrice: photo, videoOnDemandPrice: 0.25 }
  },
  plans: [
    {
      id: 1,
      name: '300 Photos',
      limits: [300, 100, 300, 0, 300, 0],
      prices: [
        { duration: 1, price: 5 },
        { duration: 12, price: 4 },
      ],
    },
    {
      id: 2,
      name: '1000 Photos',
      limits: [1000, 334, 1000, 0, 1000, 0],
      prices: [
        { duration: 1, price: 8 },
        { duration: 12, price: 6 },
      ],
    },
    {
      id: 3,
      name: 'Unlimited',
      displayName: 'Unlimited +',
      limits: [null, null, null, 10, null, 0],
      prices: [
        { duration: 1, price: 15, isDefault: true, tiers: unlimitedTiers },
        { duration: 12, price: 10 },
      ],
    },
  ],
}

/**
 * Offered for the last camera product line only, so the order of demoCameraProductLines matters
 * here.
 */
const global: Family = {
  categories: demoCameraProductLines.slice(-1),
  features: [],
  // Adds no fields, so the prices of global plans lack the extra prices entirely instead of
  // containing null.
  extras: () => ({}),
  plans: [
    { id: 5, name: 'Global 650 Photos', limits: [650, 217, -1, -1, -1, -1], prices: [{ duration: 1, price: 10 }] },
    { id: 6, name: 'Global 2000 Photos', limits: [2000, 667, -1, -1, -1, -1], prices: [{ duration: 1, price: 15 }] },
    {
      id: 7,
      name: 'Global Unlimited',
      limits: [null, null, -1, -1, -1, -1],
      prices: [{ duration: 1, price: 25, isDefault: true }],
    },
  ],
}

/**
 * Plans are looked up here by ID and by name, and the first match wins, so both must be unique
 * across the families.
 */
export const demoAvailablePlans = [domestic, global].flatMap(family =>
  family.plans.map(plan => basicPlan(plan, family)),
)

function basicPlan(plan: Plan, family: Family) {
  const [images, videos, hdPhotos, hdVideos, photosOnDemand, videosOnDemand] = plan.limits
  // One transition per price of each other plan in the family. The 1000-photo plan gets four:
  // downgrades to plan 1 and updates to plan 3, each for 1 and 12 months. The filter compares
  // objects, so the plan must come from the family's own list.
  const transitions = family.plans
    .filter(other => other !== plan)
    .flatMap(other =>
      other.prices.map(({ duration }) => ({
        subscriptionId: other.id,
        transition: other.id > plan.id ? 'Update' : 'Downgrade',
        duration,
      })),
    )
  // In the prices, the defaults come before the spread price, so a plan's own isDefault: true
  // wins. The same transitions are repeated in each price.
  return {
    id: plan.id,
    currencyCode: 'USD',
    name: plan.name,
    displayName: plan.displayName ?? plan.name,
    basicImageLimit: images,
    basicVideoLimit: videos,
    basicHDPhotoLimit: hdPhotos,
    basicHDVideoLimit: hdVideos,
    basicPhotoOnDemandLimit: photosOnDemand,
    basicVideoOnDemandLimit: videosOnDemand,
    features: family.features,
    prices: plan.prices.map(price => ({
      isDefault: false,
      isAdditionalCameraPrice: false,
      ...price,
      ...family.extras(plan),
      deviceSubscriptionType: family.categories,
      transitions,
    })),
  }
}

/**
 * Derived from the function, so the current plans of the cameras keep the same shape as the
 * available ones.
 */
type BasicPlan = ReturnType<typeof basicPlan>
/**
 * The remaining number is null if the plan has no limit.
 */
type Counter = readonly [name: string, used: number, left: number | null]

/**
 * What differs between the two cameras. The other values of their plans are fixed in cameraPlan.
 */
interface CameraPlan {
  readonly device: string
  readonly basicPlan: BasicPlan
  readonly finalPrice: number
  /**
   * Spread before the fixed fields, so it can't override the device, the status or the duration.
   */
  readonly subscription: object
  readonly counters: readonly Counter[]
  readonly benefit?: object
}

/**
 * The device ID ends up inside the nested cameraPlan object, and that is where the endpoints look
 * for it when they select a camera's plan.
 */
const cameraPlan = ({ device, basicPlan, finalPrice, subscription, counters, benefit = {} }: CameraPlan) => ({
  currencyCode: 'USD',
  finalPrice,
  finalPhotoLimit: basicPlan.basicImageLimit,
  basicPlan,
  cameraPlan: {
    ...subscription,
    physicalDeviceIdentifier: device,
    basicSubscriptionId: basicPlan.id,
    status: 'Active',
    duration: 1,
    daysTillLimitReset: 30,
    currencyCode: 'USD',
    cardInfo: { ...demoPaymentCard, isDefault: false },
  },
  transmissionInfo: counters.map(([counterName, used, leftLimit]) => ({ counterName, used, leftLimit })),
  benefitInfo: benefit,
  additionalTransmissions: 0,
  usedAdditionalTransmissions: 0,
})

const planNamed = (name: string): BasicPlan => {
  const plan = demoAvailablePlans.find(each => each.name === name)
  // Runs while the module loads, so a renamed plan makes the import fail instead of leaving a
  // camera without a plan. The search uses the name, not the display name: "Unlimited" is found,
  // "Unlimited +" is not.
  if (!plan) throw new RangeError(`The demo has no plan "${name}"`)
  return plan
}

const unlimited = planNamed('Unlimited')

/**
 * The counters repeat the limits of the plan and must be kept in line with them by hand. The
 * second camera gets a copy of the unlimited plan with a monthly price of 20, so the plan in
 * demoAvailablePlans keeps its price of 15.
 */
export const demoCameraPlans = [
  cameraPlan({
    device: firstDemoCameraId,
    basicPlan: planNamed('1000 Photos'),
    finalPrice: 8,
    subscription: {
      id: 26492,
      subscriptionUnixDatetime: 1684848421851,
      expirationDate: 1687478400000,
      planUpdateDiscount: 8,
      daysRemaining: 30,
    },
    counters: [
      ['Image', 0, 1000],
      ['Video', 0, 334],
      ['HDPhoto', 0, 1000],
      ['HDVideo', 0, 0],
      ['PhotoOnDemand', 0, 1000],
      ['VideoOnDemand', 0, 0],
    ],
  }),
  cameraPlan({
    device: secondDemoCameraId,
    // The first camera on this plan costs more than additional ones.
    basicPlan: {
      ...unlimited,
      prices: unlimited.prices.map(price => (price.duration === 1 ? { ...price, price: 20 } : price)),
    },
    finalPrice: 15,
    subscription: {
      id: 26493,
      subscriptionUnixDatetime: 1684849116519,
      expirationDate: 1692748800000,
      planUpdateDiscount: 0,
      daysRemaining: 91,
    },
    counters: [
      ['Image', 2, null],
      ['Video', 0, null],
      ['HDPhoto', 0, null],
      ['HDVideo', 0, 0],
      ['PhotoOnDemand', 2, null],
      ['VideoOnDemand', 0, 0],
    ],
    benefit: { months: 2 },
  }),
]

/**
 * The amount is what remains after the discount. The date is in milliseconds since 1970.
 */
interface Quote {
  readonly amount: number
  readonly discount: number
  readonly date: number
  readonly billingTrigger: 'Immediately' | 'Date'
}

/**
 * Keyed by plan ID, for domestic plans only. Amount plus discount equals the regular price: 7 + 8
 * = 15 for a month of plan 3, and 112 + 8 = 12 * 10 for a year.
 */
const quotes: Readonly<Record<number, { readonly month: Quote; readonly year: Quote }>> = {
  1: {
    month: { amount: 5, discount: 0, date: 1687478400000, billingTrigger: 'Date' },
    year: { amount: 48, discount: 0, date: 1687478400000, billingTrigger: 'Date' },
  },
  2: {
    month: { amount: 8, discount: 0, date: 1690070400000, billingTrigger: 'Date' },
    year: { amount: 64, discount: 8, date: 1716422400000, billingTrigger: 'Immediately' },
  },
  3: {
    month: { amount: 7, discount: 8, date: 1687478400000, billingTrigger: 'Immediately' },
    year: { amount: 112, discount: 8, date: 1716422400000, billingTrigger: 'Immediately' },
  },
}

/**
 * Returns undefined for plans without a quote, which the endpoint passes on as an unsupported
 * request. Each duration other than 1 counts as a year.
 */
export function getDemoPlanChangePrice(planId: number, months: number) {
  const quote = quotes[planId]?.[months === 1 ? 'month' : 'year']
  if (!quote) return undefined
  const { amount, discount, date, billingTrigger } = quote
  // Only a change billed at once has an amount due now. A year of plan 2 gives 64 now, a discount
  // of 8 and a regular amount of 72. A month of plan 1 gives 0 now, while the details still show
  // 5.
  return {
    immediatelyPaymentAmount: billingTrigger === 'Immediately' ? amount : 0,
    discountAmount: discount,
    details: [
      {
        amount,
        discountAmount: discount,
        regularAmount: amount + discount,
        date,
        billingTrigger,
        subscriptionType: 'CameraSubscription',
        basicSubscriptionId: planId,
        promoCodes: [],
        additionalPhotos: 0,
        additionalMonths: 0,
      },
    ],
  }
}
