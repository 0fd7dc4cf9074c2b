import { CreditCard } from 'lucide-react'
import { useCallback, useState } from 'react'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { AuthUseCase } from '../../../domain/session/auth_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { Icon } from '../../../widgets/icons/icon'
import { PaymentCard } from '../../../widgets/payment/payment_card'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { Button } from '../../../widgets/touch/button'
import { Ring } from '../../../widgets/touch/ring'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { addCardRoute, type BillingBannerPageArgs } from '../plans_routes'
import { arrearsTexts as texts } from './arrears_texts'
import styles from './billing_banner_page.module.css'

const staying = () => false

/** A charge was refused, and the devices stand still. There are two ways on: another card, or to sign out. */
export default function BillingBannerPage({ argument: { card, amount }, close }: PageProps<BillingBannerPageArgs>) {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const auth = useInstance(AuthUseCase)
  const analytics = useInstance(PlanAnalytics)
  const payDebts = usePayment()
  const [isPaying, setIsPaying] = useState(false)
  useLeaveGuard(staying)

  const update = async () => {
    analytics.trackPurchase('Update Payment Method', {})
    const need = { action: 'loginCardExpire' } as const
    if ((await router.push(addCardRoute, { cardId: card?.cardId, need })) !== 'success') return
    setIsPaying(true)
    if (await payDebts()) close()
    else setIsPaying(false)
  }
  const logOut = () => {
    analytics.trackPurchase('Update Payment Method_Logout', {})
    void feedback.whileLoading(auth.signOut())
  }
  return (
    <main className={styles.page}>
      <div className={styles.words} role="status">
        {isPaying ? <Ring size={48} isAtOnce /> : <Icon of={CreditCard} size={48} />}
        <h1 className={text.headlineSmall}>
          {isPaying ? texts.invalidCardBannerUpdatePaymentTitle : texts.invalidCardBannerTitle}
        </h1>
        <p className={text.bodyLarge}>
          {isPaying
            ? texts.invalidCardBannerUpdatePaymentMessage
            : texts.invalidCardBannerMessage(amount ? formatMoney(amount) : undefined)}
        </p>
        {!isPaying && card && <PaymentCard card={card} />}
      </div>
      {!isPaying && (
        <>
          <Button look="filled" onClick={() => void update()}>
            {texts.actionUpdate}
          </Button>
          <Button onClick={logOut}>{texts.accountLogOut}</Button>
        </>
      )}
    </main>
  )
}

/** Says whether nothing is owed any more. */
function usePayment() {
  const cards = useInstance(CardsUseCase)
  const cameras = useInstance(CamerasBloc)
  const feedback = useInstance(Feedback)
  return useCallback(async () => {
    try {
      // The bank, or the user on another phone, may have settled it meanwhile.
      if ((await cards.checkPaymentStatus()).isCorrect !== true) await cards.payDebts()
    } catch (error) {
      AppLogger.d(`The arrears were not paid: ${error}`)
      feedback.showFailure(error, paymentTexts.billNotPaid)
      return false
    }
    feedback.showMessage(paymentTexts.billPaid, { type: 'successful' })
    void cameras.refresh('after')
    return true
  }, [cards, cameras, feedback])
}
