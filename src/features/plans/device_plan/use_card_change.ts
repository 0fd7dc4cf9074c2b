import { changePaymentCardForCameraPlan } from '../../../cloud/operations/plan_changes'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { Debts } from '../../../domain/plans/debts'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { CardModel } from '../../../models/plans/card_model'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { addCardRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** Has the user replace the card that pays for a device. What is owed on it is paid with the new one. */
export function useCardChange(camera: AppCameraModel, { cameraPlan }: CameraPlanModel) {
  const router = useRouter()
  const cards = useInstance(CardsUseCase)
  const debts = useInstance(Debts)
  const plans = useInstance(DevicePlans)
  const feedback = useInstance(Feedback)
  const isUnpaid = cameraPlan?.status === 'activeNotPaid'

  const payWithNewest = async (card: CardModel | undefined, former: Promise<readonly CardModel[] | undefined>) => {
    const [before, present] = await Promise.all([former, cards.getCards()])
    const isIn = (list: readonly CardModel[], { cardId }: CardModel) => list.some(other => other.cardId === cardId)
    // It is another card for the cloud, or the same one with a new number.
    const added = before && present.find(each => !isIn(before, each))
    const newest = added ?? (card && isIn(present, card) ? undefined : present[0])
    await plans.change(camera.id, ...(newest ? [changePaymentCardForCameraPlan(camera.id, newest.cardId)] : []))
    // The device stands still until its bill is paid, and that is what the new card is for.
    if (isUnpaid) await debts.pay(newest ?? card)
  }
  return async (card: CardModel | undefined): Promise<void> => {
    const former = cards.getCards().catch(() => undefined)
    if ((await router.push(addCardRoute, { cardId: card?.cardId, need: { action: 'update', camera } })) !== 'success')
      return
    const done = isUnpaid ? paymentTexts.billPaid : texts.cardChanged
    const failed = isUnpaid ? paymentTexts.billNotPaid : texts.cardNotChanged
    await feedback.change(payWithNewest(card, former), { done, failed }, { isSaid: true })
  }
}
