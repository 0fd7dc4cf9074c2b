/*
 * Exercises three paths of the receipt page's handler against hand-made stubs: a payment whose
 * result arrives after the user has left, a pending purchase that is finished on the page of
 * another plan, and a change of the payment card. The stubs push what they are asked to do into
 * arrays, and the tests compare those arrays with the expected steps. They hold just the members
 * that these paths reach, so a handler that calls something new needs a larger stub here.
 */
import { expect, it } from 'vitest'
import { AppFailure } from '../../../kernel/failure'
import type { Feedback } from '../../../kernel/feedback'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import type { AddCardPageArgs, PaymentCardPurpose } from '../plans_routes'
import { PurchaseNoticePresenter } from './purchase_notices'
import { ReceiptPageActionHandler } from './receipt_page_action_handler'
import type { PaymentAttemptResult, SubscriptionReceiptBloc } from './subscription_receipt_bloc'

const camera = { id: '608_1', name: 'Creek' } as AppCameraModel

// After `leave`, the handler reduces the result to an outcome. `cardExpires` and a refusal both
// become `refused`, hence the same text as for `notPaid`. `priceChanged` and a `cancelled` refusal
// have no outcome, so nothing is shown.
it.each<[PaymentAttemptResult, string | undefined]>([
  ['paid', 'The package of 30 videos is paid.'],
  ['notPaid', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  ['untraceable', 'The package of 30 videos may have been paid for. Check your card’s statement before you pay again.'],
  ['cardExpires', 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('refused', 'no') }, 'The package of 30 videos wasn’t paid. Nothing was charged.'],
  [{ refusal: new AppFailure('cancelled', 'signed out') }, undefined],
  ['priceChanged', undefined],
])('reports the result to a user who has left during the payment: %s', async (result, expectedMessage) => {
  const shown: string[] = []
  const feedback = {
    showMessage: (text: string) => shown.push(text),
    clearMessage: () => {},
    // Dialogs and plain messages land in the same array, so the test doesn't depend on which of
    // them the presenter picks.
    dialog: async (_: unknown, { message }: { message: string }) => void shown.push(message),
  }
  const services = {
    cloud: { isDemoMode: false },
    feedback,
    notices: new PurchaseNoticePresenter(feedback as unknown as Feedback),
    router: { finishFlow: () => {} },
    analytics: { trackReceipt: () => {} },
  }
  // One package gives the “30 videos” in the expected texts. The name of a package needs no price,
  // so the receipt can stay in `loading`.
  const bloc = {
    state: { value: { packageCount: 1 } },
    receipt: { value: { status: 'loading' } },
    isEditable: true,
    confirm: async () => result,
  } as unknown as SubscriptionReceiptBloc
  const args = { kind: 'package', camera, itemType: 'odVideo' } as const
  const flow = new ReceiptPageActionHandler(services as never, args, bloc)
  // Not awaited yet: `confirm` runs up to the bloc's answer, and `leave` must come before that
  // answer is handled. Otherwise `priceChanged`, for example, would show a message.
  const confirmed = flow.confirm()
  flow.leave()
  await confirmed
  expect(shown).toEqual(expectedMessage === undefined ? [] : [expectedMessage])
})

it.each([
  ['paid', ['closed']],
  ['notPaid', ['reloaded']],
])('leaves the page of a plan if another plan was bought for the device meanwhile: %s', async (outcome, expected) => {
  const steps: string[] = []
  const services = {
    notices: { showOutcome: async () => {} },
    router: { finishFlow: () => steps.push('closed') },
  }
  const bloc = {
    receipt: { value: { status: 'ready' } },
    isEditable: true,
    // The pending order is for plan 3, while the page offers plan 2. For a plan the handler
    // doesn't compare names, so `paid` closes the page anyway.
    loadPendingPurchase: async () => ({ name: 'Unlimited + for Creek', order: { devices: ['608_1'], planId: 3 } }),
    waitForOutcome: async () => ({ outcome }),
    reload: async () => void steps.push('reloaded'),
  } as unknown as SubscriptionReceiptBloc
  const plan = { id: 2, displayName: '1000 Photos' } as PlanCardModel
  const args = { kind: 'plan', plan, cameras: [camera], cameraPlanAction: 'update' } as const
  await new ReceiptPageActionHandler(services as never, args, bloc).finishPendingPurchase()
  expect(steps).toEqual(expected)
})

it.each([
  [undefined, ['asked subscribe', 'agreed subscribe']],
  ['card-1', []],
])('tracks only a first card as a step of the purchase, card: %s', async (cardId, expected) => {
  const steps: string[] = []
  const purposes: unknown[] = []
  const trackCard = ({ action }: PaymentCardPurpose, _: unknown, step: string) => void steps.push(`${step} ${action}`)
  const services = {
    feedback: { whileLoading: (work: unknown) => work },
    router: { push: async (_: unknown, { purpose }: AddCardPageArgs) => void purposes.push(purpose?.action) },
    analytics: { trackCard },
  }
  // Without an ID, `card` is undefined, which the handler takes for a first card: the purpose is
  // then `subscribe` instead of `checkCard`.
  const state = { value: { card: cardId && { cardId } } }
  const bloc = { state, isEditable: true, reloadCards: async () => true } as unknown as SubscriptionReceiptBloc
  const plan = { id: 1 } as PlanCardModel
  const args = { kind: 'plan', plan, cameras: [camera], cameraPlanAction: 'subscribe' } as const
  await new ReceiptPageActionHandler(services as never, args, bloc).changeCard()
  expect([steps, purposes]).toEqual([expected, [cardId ? 'checkCard' : 'subscribe']])
})
