import { CloudProvider } from '../../../cloud/cloud_provider'
import { changePaymentCardForCameraPlan } from '../../../cloud/operations/plan_changes'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { PaymentCard } from '../../../widgets/payment/payment_card'
import { Button } from '../../../widgets/touch/button'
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
  const card = plan.cameraPlan?.cardInfo
  if (!card) return null

  const attachNewest = async () => {
    const present = await cards.getCards()
    // A card in the place of another may be known by another id.
    const isGone = !present.some(({ cardId }) => cardId === card.cardId)
    if (isGone && present[0]) await cloud.send(changePaymentCardForCameraPlan(camera.id, present[0].cardId))
  }
  const change = async () => {
    if ((await router.push(addCardRoute, { cardId: card.cardId, need: { action: 'update', camera } })) !== 'success')
      return
    const work = attachNewest().finally(() => void plans.load(camera.id, 'after'))
    try {
      await feedback.whileLoading(work, undefined, { done: texts.cardChanged, failed: texts.cardNotChanged })
      feedback.showMessage(texts.cardChanged, { type: 'successful' })
    } catch (error) {
      feedback.showFailure(error, texts.cardNotChanged)
    }
  }
  return (
    <div className={styles.card}>
      <PaymentCard card={card} />
      {hasPermission(camera, 'changeSubscription') && (
        <Button onClick={() => void change()} aria-label={texts.replaceCardTitle}>
          {texts.changeCard}
        </Button>
      )}
    </div>
  )
}
