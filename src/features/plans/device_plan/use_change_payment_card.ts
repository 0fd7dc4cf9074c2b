import { changePaymentCardForCameraPlan } from '../../../cloud/api_calls/plan_changes'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { CardModel } from '../../../models/plans/payment_card_model'
import { useDebtPayment } from '../../../widgets/payment/pay_debt'
import { paymentCardFormRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/**
 * Returns a function that lets the user replace the payment card of a device's plan. If the plan is unpaid, it also pays
 * the shown amount with the new card.
 */
export function useChangePaymentCard(camera: AppCameraModel, { cameraPlan }: CameraPlanModel) {
  const router = useRouter()
  const cards = useDependency(CardsUseCase)
  const pay = useDebtPayment()
  const plans = useDependency(DevicePlansStore)
  const feedback = useDependency(Feedback)
  const isUnpaid = cameraPlan?.status === 'activeNotPaid'

  /** Assigns the newly saved card to the plan. Resolves to this card. */
  const assignNewCard = async (
    card: CardModel | undefined,
    previousCards: Promise<readonly CardModel[] | undefined>,
  ) => {
    const [previous, current] = await Promise.all([previousCards, cards.getCards()])
    const includesCard = (list: readonly CardModel[], { cardId }: CardModel) =>
      list.some(other => other.cardId === cardId)
    // A card that the user has just entered has a new ID. If the user has only changed the number of the old card,
    // the ID stays the same, and `added` is undefined.
    const added = previous && current.find(each => !includesCard(previous, each))
    const newest = added ?? (card && includesCard(current, card) ? undefined : current[0])
    await plans.change(camera.id, ...(newest ? [changePaymentCardForCameraPlan(camera.id, newest.cardId)] : []))
    return newest ?? card
  }
  return async (card: CardModel | undefined, shownAmount?: number): Promise<void> => {
    const previousCards = cards.getCards().catch(() => undefined)
    if (
      (await router.push(paymentCardFormRoute, { cardId: card?.cardId, purpose: { action: 'update', camera } })) !==
      'success'
    )
      return
    const assigned = assignNewCard(card, previousCards)
    const messages = { done: texts.cardChanged, failed: texts.cardNotChanged }
    const isAssigned = await feedback.change(assigned, messages, { showsSuccess: !isUnpaid })
    // The device doesn't work until its bill is paid, so pay the bill with the new card immediately.
    if (isAssigned && isUnpaid) await pay(shownAmount, await assigned)
  }
}
