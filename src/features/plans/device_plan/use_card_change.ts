import { changePaymentCardForCameraPlan } from '../../../cloud/operations/plan_changes'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { CardModel } from '../../../models/plans/card_model'
import { useDebtPayment } from '../../../widgets/payment/pay_debt'
import { addCardRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** Has the user replace the card that pays for a device. What is owed on it is paid with the new one. */
export function useCardChange(camera: AppCameraModel, { cameraPlan }: CameraPlanModel) {
  const router = useRouter()
  const cards = useInstance(CardsUseCase)
  const pay = useDebtPayment()
  const plans = useInstance(DevicePlans)
  const feedback = useInstance(Feedback)
  const isUnpaid = cameraPlan?.status === 'activeNotPaid'

  /** Resolves with the card that pays from now on. */
  const assignNewest = async (card: CardModel | undefined, former: Promise<readonly CardModel[] | undefined>) => {
    const [before, present] = await Promise.all([former, cards.getCards()])
    const isIn = (list: readonly CardModel[], { cardId }: CardModel) => list.some(other => other.cardId === cardId)
    // It is another card for the cloud, or the same one with a new number.
    const added = before && present.find(each => !isIn(before, each))
    const newest = added ?? (card && isIn(present, card) ? undefined : present[0])
    await plans.change(camera.id, ...(newest ? [changePaymentCardForCameraPlan(camera.id, newest.cardId)] : []))
    return newest ?? card
  }
  return async (card: CardModel | undefined): Promise<void> => {
    const former = cards.getCards().catch(() => undefined)
    if ((await router.push(addCardRoute, { cardId: card?.cardId, need: { action: 'update', camera } })) !== 'success')
      return
    const assigned = assignNewest(card, former)
    const words = { done: texts.cardChanged, failed: texts.cardNotChanged }
    const isAssigned = await feedback.change(assigned, words, { isSaid: !isUnpaid })
    // The device stands still until its bill is paid, and that is what the new card is for.
    if (isAssigned && isUnpaid) await pay(await assigned)
  }
}
