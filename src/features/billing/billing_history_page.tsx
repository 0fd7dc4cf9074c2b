import { ChevronDown, Info, Receipt } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { getBillingHistory } from '../../cloud/api_calls/payment_cards'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useAsyncData } from '../../cloud/use_async_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { UnpaidBillsUseCase } from '../../domain/plans/unpaid_bills_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import {
  type BillingDataDetailModel,
  type BillingDataModel,
  BillingType,
} from '../../models/plans/bills_and_bill_lines'
import text from '../../theme/text.module.css'
import { parseBillingDate } from '../../utils/billing_dates'
import { formatDate } from '../../utils/date_formats'
import { formatMoneyWithCents, isSameMoney } from '../../utils/money'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Bill, Credit, Promo, Refund } from '../../widgets/icons/assets/billing'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { PayDebtButtons, useNewDefaultCardPayment, useUnpaidBills } from '../../widgets/payment/pay_debt'
import { PaymentCardLabel } from '../../widgets/payment/payment_card_label'
import { LoadableView } from '../../widgets/states/loadable_view'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { IconButton } from '../../widgets/touch/button'
import { openPaymentCardForm } from '../plans/plans_api'
import styles from './billing.module.css'
import { billingTexts as texts } from './billing_texts'
import { getBillLineAmount, getBillLineTitleAndSubtitles, getBillTotal, getUnpaidBalance, sortBills } from './bills'

const cardKeys = {
  card: 'billingHistory_detail_card',
  icon: 'billingHistory_detail_card_icon',
  digits: 'billingHistory_detail_card_last_four_digits',
  expiry: 'billingHistory_detail_card_exp_date',
  type: 'billingHistory_detail_card_type',
}

/** Lists all bills, with what they were for. */
export default function BillingHistoryPage() {
  const cloud = useDependency(CloudProvider)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const [history, load] = useAsyncData(signal => cloud.send(getBillingHistory(), { signal }))
  const { data: debt, status: debtStatus } = useUnpaidBills()
  const payWithNewCard = useNewDefaultCardPayment()
  const isPaying = useObservableValue(useDependency(UnpaidBillsUseCase).isPaying)
  const wasPaying = useRef(isPaying)
  useEffect(() => {
    if (wasPaying.current && !isPaying) void load()
    wasPaying.current = isPaying
  }, [isPaying, load])
  useBackNavigationAnalytics('Billing History_Back')
  const payWithOtherCard = async () => {
    if (await openPaymentCardForm(router, debt?.card?.cardId)) await payWithNewCard()
  }
  const openInfo = async () => {
    analytics.track('Billing History_Info')
    if (await feedback.dialog(SymbolsDialog, undefined)) analytics.track('Billing History_Info_Ok')
  }
  return (
    <PageFrame
      title={texts.billingHistoryTitle}
      banner={<ModeBanner />}
      actions={
        <IconButton
          icon={Info}
          aria-label={texts.billingHistoryInfoTitle}
          onClick={() => void openInfo()}
          {...getTestIdAttributes('billingHistory_info_button')}
        />
      }
    >
      <LoadableView
        value={history}
        skeleton={<RowsSkeleton />}
        failed={texts.billingHistoryLoadError}
        failedIcon={Receipt}
        onRetry={() => void load()}
      >
        {data => (
          <>
            <p className={`${styles.balance} ${text.titleMedium}`} {...getTestIdAttributes('billingHistory_balance')}>
              {balanceText(getUnpaidBalance(data))}
            </p>
            {(debt?.isOwed || (debtStatus !== 'ready' && isOwed(getUnpaidBalance(data)))) && (
              <div className={styles.debt}>
                <PayDebtButtons formatAmount={formatMoneyWithCents} onOtherCard={() => void payWithOtherCard()} />
              </div>
            )}
            {data.billingData.length === 0 ? (
              <PlaceholderWidget
                title={texts.billingHistoryEmpty}
                message={texts.billingHistoryEmptyHint}
                image={Receipt}
                ignoreConnectivity
              />
            ) : (
              // biome-ignore lint/suspicious/noArrayIndexKey: bills have no number, and the list comes as a whole
              sortBills(data.billingData).map((bill, index) => <BillRow key={index} bill={bill} />)
            )}
          </>
        )}
      </LoadableView>
    </PageFrame>
  )
}

const isOwed = (balance: number): boolean => balance > 0 && !isSameMoney(balance, 0)

function balanceText(owed: number): string {
  if (isSameMoney(owed, 0)) return texts.nothingOwed
  return owed > 0
    ? texts.billingHistoryCurrentBalance(formatMoneyWithCents(owed))
    : texts.credit(formatMoneyWithCents(-owed))
}

function BillRow({ bill }: { readonly bill: BillingDataModel }) {
  const [isOpen, setIsOpen] = useState(false)
  // Without this flag, VAT isn't shown separately, but the amounts still include it.
  const showsVat = useFeatureFlag('vat')
  const { billingDataDetails: lines, vatBalanceInfo, paymentCard } = bill
  const state = lines[0]?.paymentState ?? 'unknown'
  const day = parseBillingDate(bill.billingDate)
  const date = day ? formatDate(day) : texts.withoutDate
  const status = texts.billingHistoryPaymentStatus[state]
  const price = formatMoneyWithCents(getBillTotal(bill))
  return (
    <details onToggle={event => setIsOpen(event.currentTarget.open)}>
      <summary
        className={styles.bill}
        {...getTestIdAttributes('billingHistory_transactionRow', {
          value: `date:${date};status:${status};price:${price}`,
        })}
      >
        <span className={styles.words}>
          <span className={text.bodyLarge}>{date}</span>
          <span className={`${styles.second} ${text.bodyMedium}`} data-failed={state === 'failed'}>
            {status}
          </span>
        </span>
        <span className={styles.amount}>
          <span className={text.bodyLarge}>{price}</span>
          {showsVat && vatBalanceInfo && vatBalanceInfo.vatAmount !== 0 && (
            <span className={`${styles.second} ${text.bodySmall}`}>
              {texts.vat(formatMoneyWithCents(vatBalanceInfo.vatAmount))}
            </span>
          )}
        </span>
        <Icon of={ChevronDown} className={styles.arrow} />
      </summary>
      {isOpen && (
        <div className={styles.lines}>
          {paymentCard && (
            <div className={styles.paidWith}>
              {/* Doesn't ask to replace the card: another one may have been in use since. */}
              <PaymentCardLabel card={{ ...paymentCard, isNearlyExpired: false }} keys={cardKeys} />
            </div>
          )}
          {lines.map((line, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have no number, and a bill never changes
            <Line key={index} line={line} vatRate={showsVat ? vatBalanceInfo?.vatRate : undefined} />
          ))}
        </div>
      )}
    </details>
  )
}

const icons: Readonly<Record<BillingType, IconComponent | undefined>> = {
  bill: Bill,
  refund: Refund,
  promotion: Promo,
  credit: Credit,
  unknown: undefined,
}

function Line({ line, vatRate }: { readonly line: BillingDataDetailModel; readonly vatRate: number | undefined }) {
  const lineText = getBillLineTitleAndSubtitles(line)
  if (!lineText) return null
  const icon = icons[line.billingType]
  const amount = getBillLineAmount(line, vatRate)
  const kind = line.billingType === 'bill' ? undefined : texts.billingHistoryBillingType[line.billingType]
  const subtitles = [
    ['billingHistory_detail_kind', kind],
    ['billingHistory_detail_subtitle_1', lineText.second],
    ['billingHistory_detail_subtitle_2', lineText.third],
  ] as const
  return (
    <div className={styles.line}>
      {icon && <Icon of={icon} data-testid="billingHistory_detail_icon" />}
      <span className={styles.words}>
        <span
          className={text.bodyMedium}
          {...getTestIdAttributes('billingHistory_detail_title', { value: lineText.title })}
        >
          {lineText.title}
        </span>
        {subtitles.map(
          ([key, value]) =>
            value && (
              <span key={key} className={`${styles.second} ${text.bodySmall}`} {...getTestIdAttributes(key, { value })}>
                {value}
              </span>
            ),
        )}
      </span>
      {amount !== undefined && (
        <span
          className={`${styles.amount} ${text.bodyMedium}`}
          {...getTestIdAttributes('billingHistory_detail_price', { value: formatMoneyWithCents(amount) })}
        >
          {formatMoneyWithCents(amount)}
        </span>
      )}
    </div>
  )
}

/** Explains the symbols of the bills. Resolves to true if the user taps OK. */
function SymbolsDialog({ close }: DialogProps<void, boolean>) {
  return (
    <PlainDialog
      title={texts.billingHistoryInfoTitle}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close(true)} />}
    >
      {BillingType.members.map(kind => {
        const icon = icons[kind]
        return (
          icon && (
            <div key={kind} className={styles.kind}>
              <Icon of={icon} />
              {texts.billingHistoryBillingType[kind]}
            </div>
          )
        )
      })}
    </PlainDialog>
  )
}
