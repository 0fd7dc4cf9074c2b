import { Receipt } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { useClosePageWithDevice } from '../../../domain/devices/use_device'
import { useDisposable, usePageLeaveGuard } from '../../../kernel/page_context'
import { type PageProps, preloadPage } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { formatMoney } from '../../../utils/money'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { ignoreFirstTaps } from '../../../widgets/states/ignore_first_taps'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PlaceholderWidget, ShaderProgressWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import {
  type PlanPurchasePageResult,
  paymentErrorRoute,
  type ReceiptArgumentsModel,
  subscriptionResultRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { PaymentProgressView } from './payment_progress_view'
import styles from './receipt.module.css'
import { ReceiptContent } from './receipt_content'
import { ReceiptPageActionHandler } from './receipt_page_action_handler'
import { ReceiptWithPaymentSchedule } from './receipt_with_payment_schedule'
import { SubscriptionReceiptBloc } from './subscription_receipt_bloc'
import { TermsCheckbox } from './terms_checkbox'

/** Shows what a purchase costs, now and later, and lets the user pay. */
export default function SubscriptionReceiptPage({
  argument,
}: PageProps<ReceiptArgumentsModel, PlanPurchasePageResult>) {
  const bloc = useDisposable(SubscriptionReceiptBloc.make(argument))
  const flow = useDisposable(ReceiptPageActionHandler.make(argument, bloc))
  const receipt = useServerData(bloc.receipt)
  const { card, hasAgreed, phase } = useObservableValue(bloc.state)
  const terms = useRef<HTMLDivElement>(null)
  const [isAskedToAgree, setIsAskedToAgree] = useState(false)
  const isPaying = phase === 'paying' || phase === 'waiting' || phase === 'confirmed'
  // During a payment, the user can only leave by the button that explains the consequences.
  usePageLeaveGuard(() => !isPaying)
  useClosePageWithDevice(argument.kind === 'plan' ? argument.cameras[0] : argument.camera)
  useEffect(() => void flow.finishPendingPurchase(), [flow])
  const hasPrice = receipt.data !== undefined
  // If the connection drops during the payment, the user still has to see the result.
  useEffect(() => {
    if (hasPrice) for (const route of [subscriptionResultRoute, paymentErrorRoute]) preloadPage(route)
  }, [hasPrice])
  const { blockedReason } = flow
  useEffect(() => {
    if (blockedReason === 'notAllowed') flow.trackNotAllowed()
  }, [blockedReason, flow])

  const confirm = async () => {
    if ((await flow.confirm()) !== 'notAgreed') return
    setIsAskedToAgree(true)
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    terms.current?.scrollIntoView({ block: 'center', behavior: isCalm ? 'instant' : 'smooth' })
    terms.current?.querySelector('input')?.focus({ preventScroll: true })
  }
  if (isPaying) return <PaymentProgressView phase={phase} purchase={bloc.pendingPurchase} onLeave={flow.leave} />

  const total = receipt.data?.total ?? 0
  const amount = formatMoney(total, receipt.data?.currencyCode)
  return (
    <PageFrame
      title={texts.receiptTitle}
      banner={<ModeBanner />}
      bottom={
        receipt.data && (
          <Button
            look="filled"
            // A tap on an amount that has just appeared was meant for the previous one.
            ref={receipt.status === 'ready' && phase === 'choosing' ? ignoreFirstTaps : null}
            disabled={receipt.status !== 'ready'}
            isWorking={phase === 'checking'}
            onClick={() => void confirm()}
            data-testid="subscriptionReceipt_confirmSubscription"
          >
            {!card ? texts.addCardFirst : total > 0 ? texts.pay(amount) : texts.confirmFree}
          </Button>
        )
      }
    >
      {blockedReason ? (
        <PlaceholderWidget {...texts[blockedReason]} image={Receipt} />
      ) : (
        <LoadableView
          value={receipt}
          failed={texts.receiptFailed}
          failedIcon={Receipt}
          onRetry={flow.retry}
          skeleton={<Blocks />}
        >
          {data => (
            <>
              <div className={styles.price} aria-busy={receipt.status === 'loading'}>
                {flow.showsSchedule && argument.kind === 'plan' ? (
                  <ReceiptWithPaymentSchedule args={argument} bloc={bloc} receipt={data} flow={flow} />
                ) : (
                  <ReceiptContent args={argument} bloc={bloc} receipt={data} flow={flow} />
                )}
              </div>
              <TermsCheckbox
                ref={terms}
                hasAgreed={hasAgreed}
                isMissing={isAskedToAgree && !hasAgreed}
                onChange={isOn => bloc.agree(isOn)}
              />
            </>
          )}
        </LoadableView>
      )}
    </PageFrame>
  )
}

const Blocks = () => (
  <ShaderProgressWidget>
    <div className={styles.heading} style={{ height: '3.5rem' }} />
    <div className={styles.block} style={{ height: '13rem' }} />
    <div className={styles.block} style={{ height: '3.5rem' }} />
  </ShaderProgressWidget>
)
