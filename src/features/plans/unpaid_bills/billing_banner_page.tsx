import { CreditCard } from 'lucide-react'
import { useEffect } from 'react'
import { UnpaidBillsUseCase } from '../../../domain/plans/unpaid_bills_use_case'
import { AuthUseCase } from '../../../domain/session/auth_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { Icon } from '../../../widgets/icons/icon'
import { logOutTexts } from '../../../widgets/log_out/log_out_texts'
import { useLogOutQuestion } from '../../../widgets/log_out/use_log_out_question'
import { PayDebtButtons, useNewDefaultCardPayment, useUnpaidBills } from '../../../widgets/payment/pay_debt'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { paymentCardFormRoute } from '../plans_routes'
import styles from './billing_banner_page.module.css'
import { unpaidBillsTexts as texts } from './unpaid_bills_texts'

/**
 * Blocks the app while an unpaid bill stops all devices: the user can pay or sign out. Closes by itself once the bill
 * is paid.
 */
export default function BillingBannerPage({ close }: PageProps) {
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const auth = useDependency(AuthUseCase)
  const askToLogOut = useLogOutQuestion()
  const analytics = useDependency(PlanAnalytics)
  const payWithNewCard = useNewDefaultCardPayment()
  const { data: debt, status } = useUnpaidBills()
  const isPaying = useObservableValue(useDependency(UnpaidBillsUseCase).isPaying)
  const isSettled = status === 'ready' && !debt?.stopsAllDevices
  usePageLeaveGuard(() => false)
  useEffect(() => {
    if (isSettled) close()
  }, [isSettled, close])

  const payWithOtherCard = async () => {
    analytics.trackPurchase('Update Payment Method', {})
    const args = { cardId: debt?.card?.cardId, purpose: { action: 'loginCardExpire' } } as const
    if ((await router.push(paymentCardFormRoute, args)) === 'success') await payWithNewCard()
  }
  const logOut = async () => {
    analytics.trackPurchase('Update Payment Method_Logout', {})
    if (await askToLogOut({ onlyIfNeeded: true })) await feedback.whileLoading(auth.signOut())
  }
  return (
    <main className={styles.page}>
      <div className={styles.words}>
        <Icon of={CreditCard} size={48} />
        <h1 className={text.headlineSmall}>{isPaying ? paymentTexts.payingBillTitle : texts.invalidCardBannerTitle}</h1>
        <p className={text.bodyLarge}>
          {isPaying
            ? paymentTexts.payingBillAbout
            : texts.invalidCardBannerMessage(debt?.amount === undefined ? undefined : formatMoney(debt.amount))}
        </p>
      </div>
      <footer className={styles.ways}>
        {!isPaying && <PayDebtButtons onOtherCard={() => void payWithOtherCard()} />}
        <Button onClick={() => void logOut()}>{logOutTexts.accountLogOut}</Button>
      </footer>
    </main>
  )
}
