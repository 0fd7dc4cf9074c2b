import { describe, expect, it } from 'vitest'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import { getPaymentCardChangeEventNames, getPaymentCardPromptEventNames } from './payment_card_events'
import { getLiveViewPurchaseEventName, getPlanPurchaseEventName } from './plan_events'

const plain = { liveView: undefined } as PlanCardModel
const live = { liveView: { featureId: 2 } } as PlanCardModel

describe('names of analytics events', () => {
  it.each([
    ['subscribe', 'Confirm', { card: plain, hasLiveView: true }, 'Subscribe to Plan_Subscription_Confirm'],
    ['subscribe', 'Success', { card: plain }, 'Subscribe to Plan_Subscription_Confirm_Success'],
    ['subscribe', 'Next', { card: live, hasLiveView: true }, 'Subscribe to Plan_Subscription_Next'],
    ['subscribe', 'Failed', { card: live }, 'Subscribe to Plan_Subscription_Live View Not Selected_Failed'],
    ['profileCameraSubscription', 'Offer', { card: live }, 'Subscribe_Live View Not Selected'],
    ['profileCameraSubscription', 'Cancel', { card: live, hasLiveView: true }, 'Subscribe with Live View_Cancel'],
    ['profileCameraSubscription', 'Yearly', { card: live }, 'Subscribe_Yearly'],
    ['update', 'Next', { card: plain }, 'Change Plan_Next'],
    ['update', 'Next_Billing Adjustment_Ok', { card: live }, 'Change Plan_Next_Billing Adjustment_Ok'],
    ['update', 'Next', { card: live }, 'Change Plan_Live View_Not Selected'],
    ['update', 'Promocode', { card: plain }, 'Change Plan_Promocode'],
    ['update', 'Promocode', { card: live, hasLiveView: true }, 'Change Plan_With Live View Selected_Add Promocode'],
    ['update', 'Success', { card: live }, 'Change Plan_Live View Not Selected_Confirm_Success'],
    ['upgrade', 'Next', { card: live }, 'Upgrade Plan_Live view Not Selected'],
    ['upgrade', 'Completed', { card: live, hasLiveView: true }, 'Upgrade Plan_Completed_With Live View'],
  ] as const)('names the plan event of %s, %s: %o', (action, step, choice, name) =>
    expect(getPlanPurchaseEventName(action, step, choice)).toBe(name),
  )

  it.each([
    ['homePage', 'renewWhenLeft5minutes', 'Success', 'Homepage - 5minpop-up_Renew_confirm_success'],
    ['liveView', 'renewWhenOutOfMinutes', 'Cancel', 'Live View - Outofminpop-up_Renew_cancel'],
    ['planInfo', 'renewWhenLeft10minutes', 'Cancel', undefined],
    ['planInfo', 'activation', 'Confirm', 'Camera Plan - Activate Live View_Upgrade_Confirm'],
    ['planInfo', 'activation', 'Failed', 'Camera Plan- Activate Live View_Upgrade_Confirm_Failed'],
    ['homePage', 'activation', 'Cancel', 'Homepage - Activate Live View popup_Upgrade_Cancel'],
  ] as const)('names the live view event from %s, %s, %s', (openingSource, liveViewAction, step, name) => {
    expect(getLiveViewPurchaseEventName({ openingSource, liveViewAction }, step)).toBe(name)
  })

  it.each([
    ['subscribe', undefined, 'Back', ['Subscribe to Plan_Add Credit Card_Add_Back']],
    [
      'subscribe',
      'card-1',
      'Failed',
      ['Subscribe to Plan_Update Payment_Update_Save', 'Subscribe to Plan_Update Payment_Update_Failed'],
    ],
    ['update', 'card-1', 'Success', ['Update Payment Method_Update_Save', 'Update Payment Method_Update_Success']],
    ['upgrade', 'card-1', 'agreed', []],
    ['renew', 'card-1', 'Cancel', []],
    // `checkCard` is only tracked with a `source`.
    ['checkCard', 'card-1', 'Success', []],
  ] as const)('names the card events of %s, %s, %s', (action, cardId, step, names) => {
    expect(getPaymentCardPromptEventNames({ action }, cardId, step)).toEqual(names)
  })

  it.each([
    [undefined, 'Back', ['Billing Info_Add Card_Back']],
    ['card-1', 'Back', ['Billing Info_Add Card_Back']],
    ['card-1', 'Cancel', ['Billing Info_Edit Card Details_Cancel']],
    [undefined, 'Success', ['Billing Info_Add Card_Save', 'Billing Info_Add Card_Save_Success']],
  ] as const)('names the card events outside of purchases, %s, %s', (cardId, step, names) =>
    expect(getPaymentCardChangeEventNames(cardId, step)).toEqual(names),
  )
})
