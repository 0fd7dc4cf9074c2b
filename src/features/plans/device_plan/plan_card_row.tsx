import { CloudProvider } from '../../../cloud/cloud_provider'
import { changePaymentCardForCameraPlan } from '../../../cloud/operations/plan_changes'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { PaymentCard } from '../../../widgets/payment/payment_card'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { arrearsTexts } from '../arrears/arrears_texts'
import { addCardRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'

interface PlanCardRowProps {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** The card that pays for the device. */
export function PlanCardRow({ camera, plan }: PlanCardRowProps) {
  const router = useRouter()
  const cloud = useInstance(CloudProvider)
  const cards = useInstance(CardsUseCase)
  const plans = useInstance(DevicePlans)
  const feedback = useInstance(Feedback)
  const cameras = useInstance(CamerasBloc)
  const analytics = useInstance(PlanAnalytics)
  const { cardInfo: card, status } = plan.cameraPlan ?? {}
  if (!card) return null
  const need = { action: 'update', camera } as const
  const isUnpaid = status === 'activeNotPaid'

  const attachNewest = async () => {
    const present = await cards.getCards()
    // A card in the place of another may be known by another id.
    const isGone = !present.some(({ cardId }) => cardId === card.cardId)
    if (isGone && present[0]) await cloud.send(changePaymentCardForCameraPlan(camera.id, present[0].cardId))
  }
  const payWithNewest = async () => {
    try {
      await attachNewest()
      // The device stands still until its bill is paid, and that is what the new card is for.
      if (isUnpaid) await cards.payDebts()
    } finally {
      void plans.load(camera.id, 'after')
      void cameras.refreshItem(camera.id)
    }
  }
  const change = async () => {
    if ((await router.push(addCardRoute, { cardId: card.cardId, need })) !== 'success') return
    const { invalidCardBannerValidationSuccessful: paid, invalidCardBannerValidationUnsuccessful: notPaid } =
      arrearsTexts
    const done = isUnpaid ? paid : texts.cardChanged
    const failed = isUnpaid ? notPaid : texts.cardNotChanged
    try {
      await feedback.whileLoading(payWithNewest(), undefined, { done, failed })
      feedback.showMessage(done, { type: 'successful' })
    } catch (error) {
      feedback.showFailure(error, failed)
    }
  }
  const tellOfExpiry = async () => {
    analytics.trackCard(need, card.cardId, 'asked')
    const isWilling = await feedback.dialog(QuestionDialog, paymentTexts.expiry)
    analytics.trackCard(need, card.cardId, isWilling ? 'agreed' : 'declined')
    if (isWilling) await change()
  }
  const canChange = hasPermission(camera, 'changeSubscription')
  return (
    <div className={styles.card}>
      <PaymentCard card={card} onExpiry={canChange ? () => void tellOfExpiry() : undefined} />
      {canChange && (
        <Button onClick={() => void change()} aria-label={texts.replaceCardTitle}>
          {texts.changeCard}
        </Button>
      )}
    </div>
  )
}
