/*
 * Renders one plan as a radio option, with the photos and name on one side and the price, period
 * and VAT on the other. It keeps no selection of its own: the parent passes `isChosen` in and
 * learns of a tap through `onChoose`. Helpers pick the texts, and because the photo text can fall
 * back to the plan's name, the card compares the two before it adds the name below.
 */
import { useId } from 'react'
import { getNextCameraPrice } from '../../../domain/plans/additional_camera_price'
import { canSelectPlan, getPlanPricePerMonth } from '../../../domain/plans/offered_plans'
import { displayPrice, getPlanVatAmount, type PlanCardModel } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { addThousandsSeparators } from '../../../utils/text'
import marks from '../../../widgets/fields/selection_controls.module.css'
import { plansTexts as texts } from '../plans_texts'
import styles from './choice.module.css'

interface PlanCardProps {
  readonly card: PlanCardModel
  readonly isChosen: boolean
  readonly isPresent: boolean
  readonly onChoose: () => void
}

/** Card of a plan in the list. Emphasizes what differs between plans: the number of photos and the price. */
export function PlanCard({ card, isChosen, isPresent, onChoose }: PlanCardProps) {
  // Ties the label to its radio button, so a tap anywhere on the card selects the plan. It has to
  // differ between cards, or a tap could select the wrong one.
  const id = useId()
  const { plan, duration, currencyCode, displayName } = card
  const price = displayPrice(card)
  const vat = getPlanVatAmount(card)
  const money = (amount: number) => formatMoney(amount, currencyCode)
  const period = duration === 'annual' ? texts.perYear : texts.perMonth
  // A card has one badge at most. If the default plan is also the present one, only the latter is
  // shown.
  const badge = isPresent ? texts.presentPlan : card.isDefault ? texts.mostChosen : undefined
  return (
    <label
      htmlFor={id}
      className={styles.card}
      data-chosen={isChosen}
      data-closed={!canSelectPlan(card)}
      data-testid={`plan_${plan.id}_${duration}`}
    >
      <span className={styles.what}>
        <span className={text.titleLarge}>{photosOf(card)}</span>
        {!repeatsName(photosOf(card), displayName) && <span className={text.bodyMedium}>{displayName}</span>}
        {priceHint(card) && <span className={text.bodyMedium}>{priceHint(card)}</span>}
        {badge && (
          <span className={`${styles.badge} ${text.labelMedium}`} data-present={isPresent}>
            {badge}
          </span>
        )}
      </span>
      <span className={styles.price}>
        <span className={text.titleLarge}>{price === 0 ? texts.free : money(price)}</span>
        <span className={text.bodyMedium}>{period}</span>
        {duration === 'annual' && (
          <span className={text.bodyMedium}>{texts.aMonth(money(getPlanPricePerMonth(card)))}</span>
        )}
        {vat !== undefined && <span className={text.bodySmall}>{texts.vatIncluded(money(vat))}</span>}
      </span>
      <input
        id={id}
        type="radio"
        name="plan"
        className={marks.radio}
        checked={isChosen}
        disabled={!canSelectPlan(card)}
        onChange={onChoose}
      />
    </label>
  )
}

/** Whether the name only repeats the number of photos, as in "1,000 photos" and "1000 Photos". */
const repeatsName = (photos: string, name: string): boolean =>
  photos.replace(/\W/g, '').toLowerCase().startsWith(name.replace(/\W/g, '').toLowerCase())

/**
 * An undefined limit means unlimited and has to be handled before the comparison with 0. When the
 * name is returned instead of a count, `repeatsName` finds both equal and the card doesn't show it
 * twice.
 */
function photosOf({ plan: { basicImageLimit: limit }, displayName, duration }: PlanCardModel): string {
  if (limit === undefined) return texts.unlimitedPhotos
  // Plans for feeders and weather stations include no photos, so show their name instead.
  if (limit <= 0) return displayName
  return texts[duration === 'annual' ? 'photoCountMonthly' : 'photoCount'](addThousandsSeparators(limit))
}

/**
 * Bundles never show the price of a second camera, since they return before it is looked up.
 */
function priceHint(card: PlanCardModel): string | undefined {
  const { bundleInfo: bundle } = card.plan
  if (bundle) {
    const deviceCount = bundle.numberDevicesInBundle
    // A bundle with 3 devices states that number. With 0 devices, the text gives the basic count
    // from the bundle's price instead, or 0 if that is missing.
    if (deviceCount > 0) return texts.bundleHas(deviceCount)
    return texts.bundleNeeds(bundle.bundlePrice?.basicCountOfCameraSubscriptionInBundle ?? 0)
  }
  const next = getNextCameraPrice(card)
  return next === undefined ? undefined : texts.secondCamera(formatMoney(next, card.currencyCode))
}
