import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { getPaymentCardName } from '../../../models/plans/payment_card_model'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PaymentCardLabel } from '../../../widgets/payment/payment_card_label'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'
import { useChangePaymentCard } from './use_change_payment_card'

interface PlanPaymentCardRowProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** The payment card of a device's plan. */
export function PlanPaymentCardRow({ camera, plan }: PlanPaymentCardRowProps) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(PlanAnalytics)
  const changeCard = useChangePaymentCard(camera, plan)
  const card = plan.cameraPlan?.cardInfo
  if (!card) return null

  const askToReplaceCard = async () => {
    const purpose = { action: 'update', camera } as const
    analytics.trackCard(purpose, card.cardId, 'asked')
    const hasAgreed = await feedback.dialog(ConfirmationDialog, paymentTexts.expiry)
    analytics.trackCard(purpose, card.cardId, hasAgreed ? 'agreed' : 'declined')
    if (hasAgreed) await changeCard(card)
  }
  // While the plan is unpaid, a new card is charged at once. "Pay with another card" makes that clear.
  const canChange = hasPermission(camera, 'changeSubscription') && plan.cameraPlan?.status !== 'activeNotPaid'
  return (
    <div className={styles.card}>
      <PaymentCardLabel card={card} onExpiry={canChange ? () => void askToReplaceCard() : undefined} />
      {canChange && (
        <Button onClick={() => void changeCard(card)} aria-label={`${texts.changeCard}: ${getPaymentCardName(card)}`}>
          {texts.changeCard}
        </Button>
      )}
    </div>
  )
}
