/*
 * Converts a plan card into tables of labels and finished texts. The first table holds the limits,
 * the others show how the price changes with more devices, either by tier or within a bundle. One
 * function decides which limits are worth a row, and one component draws all the tables. The
 * guided tour is built on the same labels: they link its steps to the rows, so a step is dropped
 * when its row is missing.
 */
import { type RefObject, useRef } from 'react'
import { getMultiDevicePriceTiers } from '../../../domain/plans/additional_camera_price'
import { calculateBundlePrice, getAdditionalBundleDevicePrice } from '../../../domain/plans/bundle_price'
import { getItemPrice, type ItemType } from '../../../domain/plans/receipt'
import { has4KVideo } from '../../../models/camera/device_kind'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { OnboardingCoachMarks } from '../../../widgets/guidance/onboarding_coach_marks'
import { SlideUpSwitcher } from '../../../widgets/states/slide_up_switcher'
import { plansTexts as texts } from '../plans_texts'
import styles from './plan_info.module.css'

interface PlanLimitsAndPricesProps {
  readonly card: PlanCardModel
  /**
   * Only decides whether the row for high-quality videos is about 4K or HD.
   */
  readonly model: Model
}

/** A plan's limits, its prices for additional photos and videos, and its prices for additional devices. */
export function PlanLimitsAndPrices({ card, model }: PlanLimitsAndPricesProps) {
  const { plan, currencyCode } = card
  const money = (amount: number) => formatMoney(amount, currencyCode)
  const aMonth = (price: number) => texts.aMonth(money(price))
  const bundle = plan.bundleInfo?.bundlePrice
  // Undefined hides the bundle table, even if the plan has a bundle price.
  const additionalDevicePrice = getAdditionalBundleDevicePrice(card)
  // A single tier leaves nothing to compare, so the table needs at least two. If no tier applies,
  // `findIndex` returns -1, which matches no row, and no price is marked as the user's.
  const tiers = getMultiDevicePriceTiers(card)
  const hqVideos = has4KVideo(model) ? 'videos4K' : 'hdVideos'
  const rows = allowances(card, hqVideos, money)
  // React needs the same hooks on each render, so all three refs are created even if some of their
  // rows aren't shown.
  const [videos, hdVideos, onDemand] = [useRef<HTMLElement>(null), useRef<HTMLElement>(null), useRef<HTMLElement>(null)]
  const { allowance, coachmarkPlan } = texts
  const tourSteps = [
    { label: allowance.videos, control: videos, ...coachmarkPlan.videos },
    { label: allowance[hqVideos], control: hdVideos, ...coachmarkPlan[hqVideos] },
    { label: allowance.videosOnDemand, control: onDemand, ...coachmarkPlan.onDemand },
  ]
  // Keeps only steps whose row is present, as a step without a row has no element to point at.
  // Labels are compared as text, so both sides have to take them from `texts.allowance`.
  const marks = tourSteps.filter(({ label }) => rows.some(([shown]) => shown === label))
  const rowRefs = new Map(tourSteps.map(({ label, control }) => [label, control]))
  return (
    <>
      <Facts rows={rows} places={rowRefs} />
      <OnboardingCoachMarks segment="plan" marks={marks} />
      {tiers.length > 1 && (
        <Facts
          title={texts.tiersTitle}
          rows={tiers.map(({ first, last, price }) => [texts.tier(first, last), aMonth(price)])}
          marked={tiers.findIndex(({ applies }) => applies)}
        />
      )}
      {bundle && additionalDevicePrice !== undefined && (
        <Facts
          title={texts.tiersTitle}
          rows={[
            [
              texts.firstDevices(bundle.basicCountOfCameraSubscriptionInBundle),
              aMonth(calculateBundlePrice(card, bundle.basicCountOfCameraSubscriptionInBundle)),
            ],
            [texts.eachFurther, aMonth(additionalDevicePrice)],
          ]}
        />
      )}
    </>
  )
}

/**
 * The label also serves as React key and as lookup key for the refs, so it has to be unique within
 * a table.
 */
type Row = readonly [label: string, value: string]

interface FactsProps {
  readonly title?: string
  readonly rows: readonly Row[]
  /** Refs of the rows that the guided tour explains, by label. */
  readonly places?: ReadonlyMap<string, RefObject<HTMLElement | null>>
  /** Index of the row with the price for this device. */
  readonly marked?: number
}

/**
 * Without `marked` no row is highlighted, because an index never equals undefined.
 */
function Facts({ title, rows, places, marked }: FactsProps) {
  return (
    <>
      {title && <h2 className={`${styles.title} ${text.titleMedium}`}>{title}</h2>}
      <dl className={styles.facts}>
        {rows.map(([label, value], at) => (
          <div key={label} className={styles.row} data-marked={at === marked}>
            <dt ref={places?.get(label)} className={text.bodyLarge}>
              {label}
              {at === marked && <span className={`${styles.mark} ${text.labelMedium}`}>{texts.yourPrice}</span>}
            </dt>
            <dd className={text.bodyLarge}>
              <SlideUpSwitcher of={value}>{value}</SlideUpSwitcher>
            </dd>
          </div>
        ))}
      </dl>
    </>
  )
}

/**
 * Limit that marks a kind of photo or video as unavailable in the plan, unlike 0, which may still
 * be sold individually.
 */
const notOffered = -1

/** Returns the plan's limits and the prices of photos and videos that exceed them. */
function allowances(
  { plan, entry }: PlanCardModel,
  hqVideos: 'hdVideos' | 'videos4K',
  money: (amount: number) => string,
): readonly Row[] {
  const count = (limit: number | undefined) => (limit === undefined ? texts.unlimited : texts.number(limit))
  // Returns the text for one limit, or undefined to leave the row out. With a base of 500, a limit
  // of 500 reads as included and a limit of 100 as 100 per month. A limit of 0 shows the price of
  // a single item, or no row if there is no price. An undefined limit shows that price too, but
  // reads as unlimited without one.
  const extra = (base: number | undefined, limit: number | undefined, item: ItemType): string | undefined => {
    const kind = item === 'odPhoto' || item === 'hqPhoto' ? 'photo' : 'video'
    // Has to come before the comparison with the base, or two limits of -1 would be equal and read
    // as included.
    if (limit === notOffered) return undefined
    if (limit !== undefined && limit === base) return texts.included[kind]
    if (limit !== undefined && limit > 0) return texts.perMonthCount(limit)
    const price = getItemPrice(entry, item)
    if (price) return texts.each[kind](money(price.total))
    return limit === undefined ? texts.unlimited : undefined
  }
  const { basicImageLimit: photos, basicVideoLimit: videos } = plan
  // The order here is the order on the screen. The first two rows are always shown, the other four
  // depend on `extra`.
  const rows = [
    [texts.allowance.photos, count(photos)],
    [texts.allowance.videos, count(videos)],
    [texts.allowance.hdPhotos, extra(photos, plan.basicHDPhotoLimit, 'hqPhoto')],
    [texts.allowance[hqVideos], extra(videos, plan.basicHDVideoLimit, 'hqVideo')],
    [texts.allowance.photosOnDemand, extra(photos, plan.basicPhotoOnDemandLimit, 'odPhoto')],
    [texts.allowance.videosOnDemand, extra(videos, plan.basicVideoOnDemandLimit, 'odVideo')],
  ] as const
  // Using `flatMap` drops rows without a value and also narrows the type, so the remaining values
  // are known to be strings.
  return rows.flatMap(([label, value]) => (value === undefined ? [] : [[label, value] as const]))
}
