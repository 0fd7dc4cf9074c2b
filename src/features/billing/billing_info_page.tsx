import { CreditCard } from 'lucide-react'
import { notifyPaymentProfileEdited } from '../../cloud/api_calls/account'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useAsyncData } from '../../cloud/use_async_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { CardsUseCase, getDefaultPaymentCard } from '../../domain/plans/payment_cards_use_case'
import { UnpaidBillsUseCase } from '../../domain/plans/unpaid_bills_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { useNewCardPayment } from '../../widgets/payment/pay_debt'
import { PaymentCardLabel } from '../../widgets/payment/payment_card_label'
import { paymentTexts } from '../../widgets/payment/payment_texts'
import { LoadableView } from '../../widgets/states/loadable_view'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { Button } from '../../widgets/touch/button'
import { openPaymentCardForm } from '../plans/plans_api'
import styles from './billing.module.css'
import { billingTexts as texts } from './billing_texts'

const cardKeys = {
  card: 'billingInfo_card',
  icon: 'billingInfo_card_type_picture',
  digits: 'billingInfo_card_number_last_four_digits',
  expiry: 'billingInfo_exp_date',
  type: 'billingInfo_card_type',
}

/** Shows the payment card, and lets the user replace it. */
export default function BillingInfoPage() {
  const useCase = useDependency(CardsUseCase)
  const cloud = useDependency(CloudProvider)
  const unpaidBills = useDependency(UnpaidBillsUseCase)
  const payWithNewCard = useNewCardPayment()
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const [cards, load] = useAsyncData(signal => useCase.getCards(signal))
  useBackNavigationAnalytics('Billing Info_Back')
  const card = getDefaultPaymentCard(cards.data ?? [])

  /** Offers to pay unpaid bills with the new card. */
  const offerToPay = async () => {
    const isStillHere = feedback.rememberPlace()
    const { status, data: debt } = await unpaidBills.debt.reload()
    // Only show the dialog if there is a debt that isn't being paid, and the user is still on this page. Users who have
    // left the page can pay in the billing history.
    if (status !== 'ready' || !debt.isOwed || !debt.card || unpaidBills.isPaying.value || !isStillHere()) return
    await payWithNewCard(debt.amount, debt.card)
  }
  const openCardPage = async (cardId?: string) => {
    if (cardId === undefined) analytics.track('Billing Info_Add Card')
    // Even in demo mode, the server's card form is the real one. Don't open it, so that nobody enters their card there.
    if (cloud.isDemoMode) return feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    if (!(await openPaymentCardForm(router, cardId))) return
    void load()
    void offerToPay()
    if (cardId === undefined) {
      return feedback.showMessage(texts.billingInfoAddCardSuccessMessage, { type: 'successful' })
    }
    feedback.showMessage(texts.billingInfoEditCardSuccessMessage, { type: 'successful' })
    cloud.send(notifyPaymentProfileEdited(cardId)).then(
      () => AppLogger.i('Marked payment profile as edited for card'),
      error => AppLogger.e('Failed to mark payment profile as edited', error),
    )
  }
  const askToReplaceCard = async (cardId: string) => {
    if (await feedback.dialog(ConfirmationDialog, paymentTexts.expiry)) await openCardPage(cardId)
  }
  return (
    <PageFrame
      title={texts.billingInfoTitle}
      banner={<ModeBanner />}
      bottom={
        card && (
          <Button look="filled" onClick={() => void openCardPage(card.cardId)}>
            {texts.billingInfoReplaceCreditCard}
          </Button>
        )
      }
    >
      <LoadableView
        value={cards}
        skeleton={<RowsSkeleton />}
        failed={texts.billingInfoUnableToLoadCreditCardTitle}
        failedIcon={CreditCard}
        onRetry={() => void load()}
      >
        {() =>
          card ? (
            <div className={styles.card}>
              <PaymentCardLabel card={card} onExpiry={() => void askToReplaceCard(card.cardId)} keys={cardKeys} />
            </div>
          ) : (
            <PlaceholderWidget
              title={texts.billingInfoNoCreditCardTitle}
              message={texts.billingInfoNoCreditCardHint}
              image={CreditCard}
              action={{ label: texts.actionAddCard, onTap: () => void openCardPage() }}
              ignoreConnectivity
            />
          )
        }
      </LoadableView>
    </PageFrame>
  )
}
