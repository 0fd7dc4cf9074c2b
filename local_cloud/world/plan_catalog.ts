import { modelOf } from './models'

// The plans that users can buy. All prices are per month, even those of yearly plans, and without VAT.

interface Offer {
  readonly id: number
  readonly name: string
  readonly displayName: string
  readonly kind: 'camera' | 'feeder' | 'weatherStation'
  /** Number of photos per month. Null means unlimited. */
  readonly photos: number | null
  readonly month: number
  readonly year?: number
  /** Monthly prices of the first, second, and all further devices on the plan. */
  readonly tiers?: readonly number[]
  /**
   * Set if the plan includes several devices for one price. `month` is then the monthly price of each additional
   * device.
   */
  readonly bundle?: { readonly size: number; readonly price: number }
  readonly isDefault?: true
}

export const offers: readonly Offer[] = [
  { id: 1, name: '300 Photos', displayName: '300 Photos', kind: 'camera', photos: 300, month: 5, year: 4 },
  { id: 2, name: '1000 Photos', displayName: '1000 Photos', kind: 'camera', photos: 1000, month: 8, year: 6 },
  {
    id: 3,
    name: 'Unlimited',
    displayName: 'Unlimited +',
    kind: 'camera',
    photos: null,
    month: 15,
    year: 10,
    tiers: [15, 12.5, 11],
    isDefault: true,
  },
  {
    id: 4,
    name: 'Bundle',
    displayName: 'Bundle of 3',
    kind: 'camera',
    photos: 1000,
    month: 7,
    bundle: { size: 3, price: 21 },
  },
  { id: 21, name: 'Feeder', displayName: 'Feeder', kind: 'feeder', photos: 0, month: 4, year: 3, isDefault: true },
  {
    id: 22,
    name: 'Weather',
    displayName: 'Weather',
    kind: 'weatherStation',
    photos: 0,
    month: 3,
    year: 2.5,
    isDefault: true,
  },
]

/** Number of videos in HD that a plan includes per month. */
export const hdVideosOf = ({ photos }: Offer): number => (photos === null ? 10 : 0)

const cameras = '300 301 308 309 404 408 409 503 508 509 524 528 540 603 608 609'.split(' ')
const modelCodes = { camera: cameras, feeder: ['527'], weatherStation: ['420'] } as const
const categoriesOf = ({ kind }: Offer) => modelCodes[kind].map(code => modelOf(code).category)

export const offerOf = (id: number): Offer => {
  const offer = offers.find(each => each.id === id)
  if (!offer) throw new RangeError(`There is no plan ${id}`)
  return offer
}

export const kindOf = (code: string): Offer['kind'] =>
  code === '527' ? 'feeder' : code === '420' ? 'weatherStation' : 'camera'

/** Seconds of live view that a plan includes per month. The user can buy `renewalSeconds` in addition. */
export const liveViewSeconds = 150 * 60
export const renewalSeconds = 30 * 60
export const features = { LiveView: { id: 2, price: 5 }, LiveViewRenewal: { id: 3, price: 2.5 } } as const
export type FeatureName = keyof typeof features

/** Prices of single photos and videos beyond a plan's limit. */
export const singlePrices = {
  hdPhotoPrice: 0.05,
  hdVideoPrice: 0.25,
  photoOnDemandPrice: 0.05,
  videoOnDemandPrice: 0.25,
}

export interface Market {
  readonly currencyCode: 'USD' | 'EUR'
  /** The VAT rate in percent. 0 in regions where prices are shown without VAT. */
  readonly vatRate: number
  /** Amount that is added to the prices of new plans and features, to simulate a price increase. */
  readonly markUp: number
}

export const marketOf = (region: 'US' | 'EU', markUp = 0): Market =>
  region === 'EU' ? { currencyCode: 'EUR', vatRate: 19, markUp } : { currencyCode: 'USD', vatRate: 0, markUp }

export const cents = (amount: number) => Math.round(amount * 100) / 100

export const vatOf = (netAmount: number, { vatRate }: Market) => {
  if (vatRate === 0) return undefined
  const vatAmount = cents((netAmount * vatRate) / 100)
  return { netAmount, vatRate, vatAmount, grossAmount: cents(netAmount + vatAmount) }
}

/**
 * Returns the monthly price of a device. `place` is its position among the user's devices on the plan, starting at 1.
 */
export function monthPrice(offer: Offer, duration: number, place: number, { markUp }: Market): number {
  const monthly = offer.tiers?.[Math.min(place, offer.tiers.length) - 1] ?? offer.month
  return (duration === 12 ? (offer.year ?? offer.month) : monthly) + markUp
}

/**
 * Returns all available plans, with their prices for another device of the user. `nextPlace` returns the number that
 * this device would have on a plan, starting at 1.
 */
export const catalogueFor = (market: Market, nextPlace: (id: number) => number, inBundle = 0) =>
  offers.map(offer => basicPlanToJson(offer, market, nextPlace(offer.id), inBundle))

export function basicPlanToJson(offer: Offer, market: Market, place: number, inBundle = 0) {
  const { id, name, displayName, kind, photos, year, bundle } = offer
  const isCamera = kind === 'camera'
  const feature = (featureName: FeatureName, label: string, duration: string) => ({
    featureId: features[featureName].id,
    name: featureName,
    displayName: label,
    price: features[featureName].price,
    vatPriceInfo: vatOf(features[featureName].price, market),
    value: null,
    duration,
    type: features[featureName].id,
  })
  return {
    id,
    currencyCode: market.currencyCode,
    name,
    displayName,
    basicImageLimit: photos,
    basicVideoLimit: photos && Math.round(photos / 3),
    basicHDPhotoLimit: photos,
    basicHDVideoLimit: hdVideosOf(offer),
    basicPhotoOnDemandLimit: photos,
    basicVideoOnDemandLimit: 0,
    prices: [
      priceToJson(offer, 1, market, place),
      ...(bundle ? [priceToJson(offer, 1, market, place, true)] : []),
      ...(year ? [priceToJson(offer, 12, market, place)] : []),
    ],
    prolongationId: null,
    features: isCamera
      ? [
          { featureId: 1, name: 'TopOffPackage', displayName: '250 more photos', price: 5, value: '250', type: 1 },
          feature('LiveView', 'Live View', '02:30:00'),
          feature('LiveViewRenewal', 'Live View renewal', '00:30:00'),
        ]
      : [],
    bundleInfo: bundle
      ? {
          isBundleAvailable: true,
          numberDevicesInBundle: inBundle,
          numberDevicesInGeneralBundle: inBundle,
          bundlePrice: { duration: 1, basicCountOfCameraSubscriptionInBundle: bundle.size, price: bundle.price },
        }
      : null,
    subscriptionCategory: { categoryId: 1, name: 'Cellular' },
  }
}

function priceToJson(offer: Offer, duration: number, market: Market, place: number, isAdditionalCameraPrice = false) {
  const price = monthPrice(offer, duration, place, market)
  const { hdVideoPrice, videoOnDemandPrice } = singlePrices
  // If the plan has unlimited photos, users only have to pay for additional videos.
  const cameraPrices = offer.photos === null ? { hdVideoPrice, videoOnDemandPrice } : singlePrices
  const extraPrices = offer.kind === 'camera' ? cameraPrices : {}
  return {
    duration,
    price,
    vatPriceInfo: vatOf(price, market),
    deviceSubscriptionType: categoriesOf(offer),
    transitions: offers
      .filter(other => other.kind === offer.kind)
      .flatMap(other =>
        [1, ...(other.year ? [12] : [])].map(months => ({
          subscriptionId: other.id,
          transition: transitionOf(offer, duration, other, months),
          duration: months,
        })),
      )
      .filter(({ subscriptionId, duration: months }) => subscriptionId !== offer.id || months !== duration),
    tiers: duration === 1 && offer.tiers ? offer.tiers.map((tier, at) => ({ cameraTier: at + 1, price: tier })) : null,
    ...extraPrices,
    ...Object.fromEntries(
      Object.entries<number>(extraPrices).map(([key, amount]) => [
        key.replace('Price', 'VatPriceInfo'),
        vatOf(amount, market),
      ]),
    ),
    isAdditionalCameraPrice,
    isDefault: offer.isDefault === true && duration === 1,
  }
}

/**
 * Returns the server's name for a change from one plan and billing period to another. An "Update" (to a larger plan,
 * or from monthly to yearly) takes effect at once, a "Downgrade" after the paid period.
 */
export function transitionOf(offer: Offer, duration: number, other: Offer, months: number): 'Update' | 'Downgrade' {
  if (other.id === offer.id) return months > duration ? 'Update' : 'Downgrade'
  return other.month > offer.month ? 'Update' : 'Downgrade'
}
