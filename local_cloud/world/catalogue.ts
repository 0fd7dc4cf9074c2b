import { modelOf } from './models'

// What the maker sells. Prices are for a month, also by the year, and without VAT.

interface Offer {
  readonly id: number
  readonly name: string
  readonly displayName: string
  readonly kind: 'camera' | 'feeder' | 'weatherStation'
  /** Without a number there is no limit. */
  readonly photos: number | null
  readonly month: number
  readonly year?: number
  /** What the first, second, third device costs by the month. */
  readonly tiers?: readonly number[]
  /** So many devices for one price; further ones cost `month`. */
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

const cameras = '300 301 308 309 404 408 409 503 508 509 524 528 540 603 608 609'.split(' ')
const codes = { camera: cameras, feeder: ['527'], weatherStation: ['420'] } as const
const categoriesOf = ({ kind }: Offer) => codes[kind].map(code => modelOf(code).category)

export const offerOf = (id: number): Offer => {
  const offer = offers.find(each => each.id === id)
  if (!offer) throw new RangeError(`There is no plan ${id}`)
  return offer
}

export const kindOf = (code: string): Offer['kind'] =>
  code === '527' ? 'feeder' : code === '420' ? 'weatherStation' : 'camera'

/** What live view includes a month, and what more of it costs. */
export const liveViewSeconds = 150 * 60
export const renewalSeconds = 30 * 60
export const features = { LiveView: { id: 2, price: 5 }, LiveViewRenewal: { id: 3, price: 2.5 } } as const
export type FeatureName = keyof typeof features

/** Beyond a plan's limit. */
export const singlePrices = {
  hdPhotoPrice: 0.05,
  hdVideoPrice: 0.25,
  photoOnDemandPrice: 0.05,
  videoOnDemandPrice: 0.25,
}

export interface Market {
  readonly currencyCode: 'USD' | 'EUR'
  /** In percent; none where prices are told without VAT. */
  readonly vatRate: number
  /** What the maker has put on top of all prices meanwhile. */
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

/** A month's price for the user's device at that place among those on the plan, the first being 1. */
export function monthPrice(offer: Offer, duration: number, place: number, { markUp }: Market): number {
  const byMonth = offer.tiers?.[Math.min(place, offer.tiers.length) - 1] ?? offer.month
  return (duration === 12 ? (offer.year ?? offer.month) : byMonth) + markUp
}

/** `placeOn` tells which of the user's devices on a plan the next one, or the one in question, would be. */
export const catalogueFor = (market: Market, placeOn: (id: number) => number, inBundle = 0) =>
  offers.map(offer => basicPlanToJson(offer, market, placeOn(offer.id), inBundle))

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
    basicHDVideoLimit: photos === null ? 10 : 0,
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
  // Where there is no end of photos, none costs more.
  const ofCamera = offer.photos === null ? { hdVideoPrice, videoOnDemandPrice } : singlePrices
  const single = offer.kind === 'camera' ? ofCamera : {}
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
    ...single,
    ...Object.fromEntries(
      Object.entries<number>(single).map(([key, amount]) => [
        key.replace('Price', 'VatPriceInfo'),
        vatOf(amount, market),
      ]),
    ),
    isAdditionalCameraPrice,
    isDefault: offer.isDefault === true && duration === 1,
  }
}

/** More photos, or the same by the year, begin at once; less begins when what is paid has ended. */
export function transitionOf(offer: Offer, duration: number, other: Offer, months: number): 'Update' | 'Downgrade' {
  if (other.id === offer.id) return months > duration ? 'Update' : 'Downgrade'
  return other.month > offer.month ? 'Update' : 'Downgrade'
}
