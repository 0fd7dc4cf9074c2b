import { laterDetails } from '../money/promo_codes'
import { between, type Random } from '../pictures/random'
import { dayMs } from './clock'
import type { Trait } from './initial_devices'
import { basicPlanToJson, hdVideosOf, kindOf, liveViewSeconds, type Market, monthPrice, offerOf } from './plan_catalog'

export interface Plan {
  readonly id: number
  basicId: number
  status: string
  /** Length of the billing period in months. */
  duration: number
  since: number
  /** The end of the current billing period, which is always at midnight in UTC. */
  expiresAt: number
  /** Position among the owner's devices on the same plan, starting at 1. The price can depend on it. */
  place: number
  /** The plan to which the device changes after this billing period. Undefined if it keeps the current one. */
  next: { readonly basicId: number; readonly duration: number } | undefined
  resumesAt: number | undefined
  /** The payment card. Undefined until the owner has chosen one. */
  cardId: string | undefined
  photosUsed: number
  /** Number of photos that the device can still send this month. Null if the plan is unlimited. */
  photosLeft: number | null
  /** Number of videos in HD that the camera has sent this month, without those that were bought. */
  hdVideosUsed: number
  hasLiveView: boolean
  /**
   * Total live view time for this month, whether used or not. Includes time that the owner has bought in addition.
   */
  liveSeconds: number
  liveSecondsUsed: number
  additionalVideos: number
  promoCodes: string[]
}

const statusOf = (traits: ReadonlySet<Trait>) =>
  traits.has('plan lapsed')
    ? 'Reactivation'
    : traits.has('plan ending')
      ? 'ExpiringActive'
      : traits.has('bill unpaid')
        ? 'ActiveNotPaid'
        : 'Active'

/** Whether the device has a plan that isn't paused. */
export const isRunning = (plan: Plan | undefined): plan is Plan => plan !== undefined && plan.status !== 'Reactivation'

export const midnight = (at: number) => Math.floor(at / dayMs) * dayMs

/** Adds months to a date. If the new month is too short, returns its last day: January 31 + 1 month = February 28. */
export function monthsLater(at: number, months: number): number {
  const day = new Date(at)
  const target = new Date(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + months, 1))
  const lastDay = new Date(Date.UTC(target.getUTCFullYear(), target.getUTCMonth() + 1, 0)).getUTCDate()
  return target.setUTCDate(Math.min(day.getUTCDate(), lastDay))
}

interface PlannedDevice {
  readonly code: string
  readonly hasLiveView: boolean
}

export function planFor(
  traits: ReadonlySet<Trait>,
  device: number,
  { code, hasLiveView }: PlannedDevice,
  random: Random,
  now: number,
): Plan | undefined {
  if (traits.has('no plan') || traits.has('not activated')) return undefined
  const cameraPlan = traits.has('small plan') ? 1 : traits.has('plan used up') || random() < 0.3 ? 2 : 3
  const basicId = { camera: cameraPlan, feeder: 21, weatherStation: 22 }[kindOf(code)]
  const limit = offerOf(cameraPlan).photos
  const used = traits.has('plan used up') && limit ? limit : Math.floor(random() * (limit ?? 2000) * 0.8)
  const isLapsed = traits.has('plan lapsed')
  const since = Math.round(now - between(random, 60, 390) * dayMs)
  const expiresAt = midnight(now + (isLapsed ? -20 : between(random, 3, 29)) * dayMs)
  return {
    id: 26_000 + device,
    basicId,
    status: statusOf(traits),
    duration: traits.has('yearly plan') ? 12 : 1,
    since: isLapsed ? midnight(now + 60 * dayMs) : since,
    expiresAt,
    place: 1,
    next: undefined,
    resumesAt: undefined,
    cardId: undefined,
    photosUsed: used,
    photosLeft: limit === null ? null : limit - used,
    hdVideosUsed: 0,
    // Live view ends when a plan is paused. The owner can add it again when the plan resumes.
    hasLiveView: hasLiveView && !isLapsed,
    liveSeconds: hasLiveView && !isLapsed ? liveViewSeconds : 0,
    liveSecondsUsed: traits.has('few live minutes') ? liveViewSeconds - 240 : Math.floor(random() * 4000),
    additionalVideos: 0,
    promoCodes: [],
  }
}

/** Returns how many more videos in HD the plan includes this month. */
export const hdVideosLeftIn = ({ basicId, hdVideosUsed }: Plan): number =>
  Math.max(0, hdVideosOf(offerOf(basicId)) - hdVideosUsed)

/** Counts sent photos against the plan's limit, if it has one. */
export function countSent(plan: Plan, photos = 1): void {
  plan.photosUsed += photos
  if (plan.photosLeft !== null) plan.photosLeft = Math.max(0, plan.photosLeft - photos)
}

/**
 * Sets the position of each device among the owner's devices on the same plan, leaving out paused plans. The price can
 * depend on this position: the second device can be cheaper than the first.
 */
export function numberPlans(plans: readonly Plan[]): void {
  const counts = new Map<number, number>()
  const running = plans.filter(isRunning)
  for (const plan of running.toSorted((one, other) => one.since - other.since)) {
    plan.place = (counts.get(plan.basicId) ?? 0) + 1
    counts.set(plan.basicId, plan.place)
  }
}

const timeSpan = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19)

export function planToJson(plan: Plan, physicalDeviceIdentifier: string, market: Market, cardInfo: unknown) {
  const offer = offerOf(plan.basicId)
  const now = Date.now()
  // Rounded down, as by the real server: on the day before a charge, the number is 0.
  const daysUntil = (at: number) => Math.max(0, Math.floor((at - now) / dayMs))
  const daysRemaining = daysUntil(plan.expiresAt)
  // The limits of a yearly plan are reset each month, on the day of the month on which it ends.
  const resetAt = Array.from({ length: 12 }, (_, index) => monthsLater(plan.expiresAt, index - 11)).find(at => at > now)
  const counter = (counterName: string, used: number, leftLimit: number | null) => ({ counterName, used, leftLimit })
  const { photos } = offer
  const isRenewing = plan.status === 'Active' || plan.status === 'DowngradingActive'
  return {
    currencyCode: market.currencyCode,
    // The devices of a bundle share its price.
    finalPrice: offer.bundle ? 0 : monthPrice(offer, plan.duration, plan.place, { ...market, markUp: 0 }),
    finalPhotoLimit: photos,
    basicPlan: basicPlanToJson(offer, { ...market, markUp: 0 }, plan.place),
    cameraPlan: {
      id: plan.id,
      subscriptionUnixDatetime: plan.since,
      status: plan.status,
      expirationDate: plan.status === 'Reactivation' ? null : plan.expiresAt,
      prolongationBasicSubscriptionId: plan.next?.basicId ?? null,
      prolongationDuration: plan.next?.duration ?? null,
      planUpdateDiscount: 0,
      cardInfo: cardInfo ?? null,
      daysTillLimitReset: plan.duration === 12 ? daysUntil(resetAt ?? plan.expiresAt) : daysRemaining,
      daysRemaining,
      resumeOnDate: plan.resumesAt ?? null,
      nextBillingDate: isRenewing ? plan.expiresAt : null,
      currencyCode: market.currencyCode,
      physicalDeviceIdentifier,
      basicSubscriptionId: plan.basicId,
      duration: plan.duration,
    },
    transmissionInfo: [
      counter('Image', plan.photosUsed, plan.photosLeft),
      counter('Video', 0, photos && Math.round(photos / 3)),
      counter('HDPhoto', 0, photos),
      counter('HDVideo', plan.hdVideosUsed, hdVideosLeftIn(plan) + plan.additionalVideos),
      counter('PhotoOnDemand', 0, plan.photosLeft),
      counter('VideoOnDemand', 0, 0),
      counter('AdditionalVideoPackage', 0, plan.additionalVideos),
    ],
    benefitInfo: null,
    additionalTransmissions: plan.additionalVideos,
    usedAdditionalTransmissions: 0,
    featureExtensionSubscription: plan.hasLiveView ? [2] : [],
    liveViewEnabled: plan.liveSeconds > 0,
    liveViewDuration: timeSpan(plan.liveSeconds),
    liveViewDurationUsed: timeSpan(plan.liveSeconds > 0 ? plan.liveSecondsUsed : 0),
    freeLiveViewRemainingTime: timeSpan(0),
    delayedAppliedPromoCodes:
      laterDetails(plan.promoCodes).length > 0
        ? [
            {
              cameraSubscriptionType: plan.next ? 'UpcomingDowngrade' : 'Current',
              details: laterDetails(plan.promoCodes),
            },
          ]
        : [],
  }
}
