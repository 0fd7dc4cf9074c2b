/*
 * Draws what the user sees before paying: what is bought, the total for today, the charges that
 * follow, the card, notes on the price and the promo code. ReceiptContent and PromoCodeRow read
 * the choices made so far from `bloc.state` and are drawn anew when it changes; the other
 * components work from their props alone. Changes to the package count go straight to the bloc,
 * while those to the card and the promo code go through `flow`. The amounts come from `receipt`,
 * and getReceiptLines divides its total into the lines of Details.
 */
import { Gift, Minus, Plus } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { getDiscountedCameraPosition } from '../../../domain/plans/additional_camera_price'
import { isCurrentPlan } from '../../../domain/plans/offered_plans'
import { getUpcomingCharges, type ReceiptData } from '../../../domain/plans/receipt'
import { useObservableValue } from '../../../kernel/state'
import { type CardModel, getPaymentCardName } from '../../../models/plans/payment_card_model'
import { calculateIncludedVat } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { formatMoney } from '../../../utils/money'
import { Icon } from '../../../widgets/icons/icon'
import { PaymentCardLabel } from '../../../widgets/payment/payment_card_label'
import { Button, IconButton } from '../../../widgets/touch/button'
import type { ReceiptArgumentsModel, SubscriptionReceiptArgumentsModel } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { getLiveViewInBundleText, getPlanDowngradeStartDate } from './purchase_names'
import styles from './receipt.module.css'
import { getReceiptLines } from './receipt_lines'
import type { ReceiptPageActionHandler } from './receipt_page_action_handler'
import { maxVideoPackageCount, type SubscriptionReceiptBloc } from './subscription_receipt_bloc'

/**
 * The receipt comes as loaded data beside the bloc, so nothing here has to deal with a price that
 * is loading or has failed.
 */
interface ReceiptContentProps {
  readonly args: ReceiptArgumentsModel
  readonly bloc: SubscriptionReceiptBloc
  readonly flow: ReceiptPageActionHandler
  readonly receipt: ReceiptData
}

/** Price overview before paying: what is bought, today's amount, later charges and the payment card. */
export function ReceiptContent({ args, bloc, flow, receipt }: ReceiptContentProps) {
  const { card, packageCount, liveViewCode } = useObservableValue(bloc.state)
  // Bound to the currency of the receipt and handed on to Details, so the total and its parts are
  // written alike.
  const money = (amount: number) => formatMoney(amount, receipt.currencyCode)
  const { total, totalVatAmount, vatRate } = receipt
  // A VAT amount of 0 counts as missing, too, and is then calculated from the total. If that gives
  // 0 as well, the row for today has no VAT note.
  const vat = totalVatAmount || calculateIncludedVat(total, vatRate)
  const lines = getReceiptLines(args, receipt, liveViewCode)
  // A single line would only repeat the total, unless it says that live view is added to an unchanged plan.
  const hasDetails = lines.length > 1 || (lines.length === 1 && args.kind === 'plan' && !receipt.isPlanChargedNow)
  return (
    <>
      <header className={styles.heading}>
        <h2 className={text.headlineSmall}>{nameOf(args, receipt)}</h2>
        <p className={text.bodyMedium}>{subtitleOf(args, receipt)}</p>
      </header>
      {args.kind === 'package' && (
        <div className={styles.counter}>
          <IconButton
            icon={Minus}
            aria-label={texts.fewer}
            disabled={packageCount === 1}
            onClick={() => bloc.setPackageCount(packageCount - 1)}
          />
          <output className={text.headlineSmall}>{packageCount}</output>
          <IconButton
            icon={Plus}
            aria-label={texts.more}
            disabled={packageCount === maxVideoPackageCount}
            onClick={() => bloc.setPackageCount(packageCount + 1)}
          />
        </div>
      )}
      <dl className={styles.block} data-testid="subscriptionReceipt_summary">
        <ReceiptRow label={texts.today} isLarge amountNote={vat ? texts.vatIncluded(money(vat)) : undefined}>
          {money(total)}
        </ReceiptRow>
        <UpcomingChargeRows receipt={receipt} />
        <PaymentCardRow card={card} onChange={() => void flow.changeCard()} />
      </dl>
      {hasDetails && <Details lines={lines} money={money} />}
      {args.kind === 'plan' && <PriceNotes args={args} receipt={receipt} />}
      {receipt.liveViewEndsOn && (
        <p className={`${styles.note} ${text.bodyMedium}`}>
          {texts.liveViewEndsWithPause(formatBillingDate(receipt.liveViewEndsOn))}
        </p>
      )}
      <PromoCodeRow args={args} bloc={bloc} flow={flow} receipt={receipt} />
    </>
  )
}

/**
 * Has no default case: under strict null checks, a new kind of purchase without a name here is a
 * compile error.
 */
function nameOf(args: ReceiptArgumentsModel, { liveViewMinutes = 0 }: ReceiptData): string {
  switch (args.kind) {
    case 'plan':
      return args.plan.displayName
    case 'liveView':
      return args.liveViewAction === 'activation' ? texts.withLiveView : texts.moreLiveMinutes(liveViewMinutes)
    case 'package':
      return texts.videoPackages
    case 'item':
      return texts.item[args.itemType]
  }
}

/**
 * The order of the checks matters, as each one narrows `args`. Packages are answered first because
 * they aren't tied to the camera in their arguments.
 */
function subtitleOf(args: ReceiptArgumentsModel, { liveViewMinutes = 0 }: ReceiptData): string {
  if (args.kind === 'package') return texts.packagesAreForAll
  if (args.kind === 'liveView' && args.liveViewAction === 'activation')
    return `${args.camera.name} · ${texts.liveMinutesEachMonth(liveViewMinutes)}`
  // Extra live minutes and single items end here. Only a plan goes on, and it has a list of
  // cameras instead of one.
  if (args.kind !== 'plan') return args.camera.name
  const names = args.cameras.map(({ name }) => name).join(', ')
  // Two cameras called Creek and Barn on an annual plan give "Creek, Barn · " and the text for a
  // year. A duration other than `annual` reads as monthly.
  return `${names} · ${args.plan.duration === 'annual' ? texts.byYear : texts.byMonth}`
}

interface ReceiptRowProps {
  readonly label: string
  /** Text below the label. `amountNote` is the text below the amount. */
  readonly sublabel?: string | undefined
  /**
   * With `undefined` spelled out, a caller can pass on the result of a condition, even under
   * exactOptionalPropertyTypes.
   */
  readonly amountNote?: string | undefined
  readonly isLarge?: boolean
  /**
   * Goes to the outer div, which holds both the label and the amount.
   */
  readonly rowRef?: Ref<HTMLDivElement>
  readonly children: ReactNode
}

/**
 * Has to be placed directly in a `dl`, since its div groups a `dt` with a `dd`. An empty sublabel
 * or note adds no element.
 */
export function ReceiptRow({ label, sublabel, amountNote, isLarge = false, rowRef, children }: ReceiptRowProps) {
  return (
    <div ref={rowRef} className={styles.row}>
      <dt className={text.bodyLarge}>
        {label}
        {sublabel && <span className={`${styles.second} ${text.bodyMedium}`}>{sublabel}</span>}
      </dt>
      <dd className={isLarge ? text.headlineSmall : text.bodyLarge}>
        {children}
        {amountNote && <span className={`${styles.second} ${text.bodySmall}`}>{amountNote}</span>}
      </dd>
    </div>
  )
}

/**
 * Without a card the button offers to add one and is named by its visible text. With a card, its
 * accessible name also says which card would be changed. Like ReceiptRow, this belongs in a `dl`.
 */
export function PaymentCardRow({
  card,
  onChange,
}: {
  readonly card: CardModel | undefined
  readonly onChange: () => void
}) {
  return (
    <div className={styles.row}>
      <dt className={styles.hidden}>{texts.paysWith}</dt>
      <dd className={styles.card}>
        <PaymentCardLabel card={card} />
        <Button onClick={onChange} aria-label={card && `${texts.changeCard}: ${getPaymentCardName(card)}`}>
          {card ? texts.changeCard : texts.addCard}
        </Button>
      </dd>
    </div>
  )
}

/** The later charges that the user agrees to with the purchase. */
export function UpcomingChargeRows({ receipt }: { readonly receipt: ReceiptData }) {
  const money = (amount: number) => formatMoney(amount, receipt.currencyCode)
  // The rows come back without a wrapper, so the caller provides the `dl`. Type and date together
  // form the key, so charges of one type must differ in date. A charge without a date gets the
  // general label instead.
  return getUpcomingCharges(receipt).map(({ type, date, amount, includedLiveView }) => (
    <ReceiptRow
      key={`${type} ${date}`}
      label={texts.next[type]}
      sublabel={date ? texts.nextCharge(formatBillingDate(date)) : texts.nextChargeLabel}
      amountNote={includedLiveView ? texts.liveViewIncluded(money(includedLiveView)) : undefined}
    >
      {money(amount)}
    </ReceiptRow>
  ))
}

interface DetailsProps {
  /**
   * Derived from the function because receipt_lines.ts keeps the type of a line to itself.
   */
  readonly lines: ReturnType<typeof getReceiptLines>
  readonly money: (amount: number) => string
}

/** What today's charge consists of. */
function Details({ lines, money }: DetailsProps) {
  // Discounts arrive as negative amounts and are formatted like any other line, so the column adds
  // up to today's total.
  return (
    <dl className={styles.details}>
      {lines.map(({ key, label, amount }) => (
        <div key={key} className={styles.row}>
          <dt className={text.bodyMedium}>{label}</dt>
          <dd className={text.bodyMedium}>{money(amount)}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * Whether the purchase accepts promo codes. A bundle only accepts them if it has exactly as many devices as its price
 * includes. If the bundle is still empty, the devices that the user adds are counted.
 */
function canApplyPromoCodeToPurchase({ plan, cameras }: SubscriptionReceiptArgumentsModel): boolean {
  const bundle = plan.plan.bundleInfo
  // A plan that isn't a bundle has no device count to meet.
  if (!bundle) return true
  const size = bundle.bundlePrice?.basicCountOfCameraSubscriptionInBundle
  const deviceCount = bundle.numberDevicesInGeneralBundle
  // If the price includes 3 devices, an empty bundle that gets 3 cameras passes, and so does one
  // that already has 3. A bundle with 2 devices that gets a third doesn't, because added cameras
  // count only when it is empty.
  return deviceCount === size || (deviceCount === 0 && cameras.length === size)
}

interface PriceNotesProps {
  readonly args: SubscriptionReceiptArgumentsModel
  readonly receipt: ReceiptData
}

/**
 * Notes on the price: a discount for additional cameras, a later start, a prepaid year that ends, live view that ends or
 * continues.
 */
export function PriceNotes({ args, receipt }: PriceNotesProps) {
  const startsOn = getPlanDowngradeStartDate(args, receipt)
  // Stays undefined for the plan the user already has, so that no discount is announced for it.
  const position = isCurrentPlan(args.plan, args.currentPlan) ? undefined : getDiscountedCameraPosition(args.plan)
  // The price of a bundle contains no credit for the rest of a prepaid year.
  const losesPrepaidYear =
    receipt.isPlanChargedNow && !receipt.partialFeeDiscount && args.currentPlan?.cameraPlan?.duration === 12
  // The notes name just the first camera, even if the plan is bought for several.
  const deviceName = args.cameras[0]?.name ?? ''
  // Shown in this order. The filter drops only `undefined` and `false`, so a condition that
  // doesn't apply has to yield one of these.
  const notes = [
    position !== undefined && texts.discountedCamera(position),
    startsOn && texts.startsLater(formatBillingDate(startsOn)),
    losesPrepaidYear && texts.yearlyPlanEnds(deviceName),
    args.featureExtensionAction === 'suspend' && texts.liveViewRemoved(deviceName),
    getLiveViewInBundleText(args, receipt),
  ].filter(note => note !== undefined && note !== false)
  // The text serves as the key, so no two notes may read the same.
  return notes.map(note => (
    <p key={note} className={`${styles.note} ${text.bodyMedium}`}>
      {note}
    </p>
  ))
}

/** Lets the user add or remove a promo code, if the purchase accepts any. */
export function PromoCodeRow({ args, bloc, flow, receipt }: ReceiptContentProps) {
  // Stays above the early return, because React needs the same hooks to be called on every render.
  const { planCode, laterCode } = useObservableValue(bloc.state)
  if (args.kind !== 'plan' || !canApplyPromoCodeToPurchase(args)) return null
  const { isPlanChargedNow, promoCodeAmount, currencyCode } = receipt
  // ReceiptFlow.addCode sets one or the other, depending on the answer of its dialog. If both are
  // there, the name of `planCode` is shown.
  const name = planCode?.code ?? laterCode
  // The code for a plan that starts later doesn't change today's charge, so its discount isn't listed there.
  const saving =
    !isPlanChargedNow && promoCodeAmount && texts.codeSavesLater(formatMoney(promoCodeAmount, currencyCode))
  // For a later code, the text on when it counts takes precedence over an amount saved.
  const effect = laterCode ? texts.codeCountsLater : saving
  // The add button is offered only while there is no code, so another one can be entered only
  // after removal.
  if (!name) {
    return (
      <Button
        className={styles.addCode}
        icon={Gift}
        onClick={() => void flow.addCode()}
        data-testid="receiptContent_promo_code_add_btn"
      >
        {texts.addPromoCode}
      </Button>
    )
  }
  // Free months are cut to whole ones: 2.5 is shown as 2. `removeCodes` is passed on unbound, so
  // it must work without its receiver; in ReceiptFlow it is an arrow function property.
  return (
    <div className={styles.code}>
      <Icon of={Gift} size={20} />
      <span className={text.bodyLarge}>
        {name}
        {planCode?.benefit.measure === 'months' && `, ${texts.freeMonths(Math.trunc(planCode.benefit.value))}`}
        {effect && <span className={`${styles.second} ${text.bodyMedium}`}>{effect}</span>}
      </span>
      <Button onClick={flow.removeCodes} aria-label={`${texts.actionRemove} ${name}`}>
        {texts.actionRemove}
      </Button>
    </div>
  )
}
