import type {
  AddPaymentCardAnalyticsStep,
  PlanPurchaseAnalyticsStep,
  PlanPurchaseForAnalytics,
} from '../../domain/plans/purchase_reporters'
import type { ActivationMode } from '../../models/camera/device_activation_model'
import { isResumedDeviceSetup } from './card/resumed_setup_analytics_names'
import {
  createDeviceSetupEventNames,
  createQrAndManualEventNames,
  type EventNamesBySetupMethod,
} from './onboarding_events'

/**
 * The beginnings of purchase event names. In each pair, the first text is for the new onboarding flow, the second for
 * setups that were resumed from the device card. `plain`: live view isn't available with the plan; `without`: the user
 * has declined live view; `included`: the user has chosen live view.
 */
const nameStarts = {
  plain: ['Subscription', '*_Subscription'],
  without: ['Subscription without Live View', '*_Subscription_Live View Not Selected'],
  included: ['Subscription with Live View', '*_Subscription and Live View Selected'],
} as const

const irregularNames: Readonly<Record<string, string>> = {
  Subscription_Failed: 'Subscription Failed',
  'Subscription_Failed_Try Again': 'Subscription Failed_Try Again',
  Subscription_Promocode_Apply: 'Subscription_Promocode Apply',
  'Subscription without Live View_Promocode_Remove': 'Subscription without Live View_Promocode_Removed',
  'Subscription with Live View_Promocode_Remove': 'Subscription with Live View_Promocode_Removed',
}

export const getLiveViewBuyingDecision = ({ card, hasLiveView }: PlanPurchaseForAnalytics): keyof typeof nameStarts =>
  card && !card.liveView ? 'plain' : hasLiveView ? 'included' : 'without'

const completed: EventNamesBySetupMethod = {
  now: 'Onboarding_Completed',
  ...createQrAndManualEventNames('Completed'),
}
const completedNames: Readonly<Record<keyof typeof nameStarts, EventNamesBySetupMethod>> = {
  plain: { ...completed, resumed: '*_Onboarding Completed' },
  without: { ...completed, resumed: '*_Onboarding without Live View_Completed' },
  included: {
    now: 'Onboarding_Completed',
    scanned: 'Scan QR Camera Onboarding with Live View_completed',
    typed: 'Manual Camera Onboarding with Live View_completed',
    resumed: '*_Onboarding with Live View_Completed',
  },
}

/**
 * Returns the event names for a step of buying a plan during the setup. Undefined if the setup has no special event for
 * the step.
 */
export function getOnboardingPurchaseEventNames(
  step: PlanPurchaseAnalyticsStep,
  choice: PlanPurchaseForAnalytics,
): EventNamesBySetupMethod | undefined {
  const [now, resumed] = nameStarts[getLiveViewBuyingDecision(choice)]
  const newName = `${now}_${step}`
  const newNames = { now: irregularNames[newName] ?? newName }
  switch (step) {
    case 'Cancel':
    case 'Confirm':
    case 'Promocode':
    case 'Promocode_Remove':
    case 'Load Receipt Error_Cancel':
    case 'Load Receipt Error_Try Again':
      return newNames
    case 'Success':
    case 'Failed':
      return {
        ...newNames,
        ...createQrAndManualEventNames(`Subscription_${step.toLowerCase()}`),
        resumed: `${resumed}_Confirm_${step}`,
      }
    case 'Failed_Try Again':
      return { ...newNames, ...createQrAndManualEventNames(`Subscription_Setup Payment_Add Card_${step}`) }
    case 'Failed_Update Card':
      return createQrAndManualEventNames(`Subscription_Setup Payment_Add Card_${step}`)
    case 'Promocode_Apply':
      return {
        ...newNames,
        ...createQrAndManualEventNames('Subscription_selected_promocode applied'),
        resumed: `${resumed}_${step}`,
      }
    case 'Promocode_Cancel':
      return {
        ...newNames,
        ...createQrAndManualEventNames('Subscription_selected_promocode cancel'),
        resumed: `${resumed}_${step}`,
      }
    case 'Promocode_Success':
    case 'Promocode_Failed': {
      const isForAll = step === 'Promocode_Failed' && now === 'Subscription'
      return { ...newNames, resumed: `${isForAll ? resumed : resumed.replace('*', 'Resume Activation')}_${step}` }
    }
    case 'Offer':
      return {
        now,
        typed: `Manual Camera Onboarding - Subscription_selected_live view ${choice.hasLiveView ? '' : 'not '}selected`,
        scanned: choice.hasLiveView
          ? 'Manual Camera Onboarding - Subscription_selected_live view selected'
          : 'Scan QR Camera Onboarding - Subscription_selected_live view not selected',
        resumed,
      }
    case 'Next':
      return {
        now: 'Subscription_Change Plan Confirm',
        ...createDeviceSetupEventNames('Subscription_change plan confirm', 'Subscription_Change Plan_Confirm'),
      }
    case 'Keep This Plan':
    case 'Continue to Switch': {
      const oldName = `Manual Device Onboarding - Subscription_change plan_${step}`
      return { now: `Subscription_Change Plan_${step}`, scanned: oldName, typed: oldName }
    }
    case 'Continue to Switch_Back':
      return { now: `Subscription_Change Plan_${step}` }
    case 'Completed':
      return choice.isResumed ? completedNames[getLiveViewBuyingDecision(choice)] : undefined
    case 'Monthly Tab':
    case 'Yearly Tab': {
      const name = `Subscription_${step.replace(' Tab', '')}`
      return { now: name, resumed: `*_${name}` }
    }
    case 'Monthly':
    case 'Yearly':
    case 'Back':
      return { resumed: `*_Subscription_${step}` }
    default:
      return undefined
  }
}

/**
 * Returns an additional event for a successful or failed purchase of a plan with live view. The event's name depends
 * on how the user has added the device. Undefined for other steps and plans.
 */
export function getLiveViewPurchaseEventNames(
  step: PlanPurchaseAnalyticsStep,
  choice: PlanPurchaseForAnalytics,
): EventNamesBySetupMethod | undefined {
  if ((step !== 'Success' && step !== 'Failed') || !choice.card || getLiveViewBuyingDecision(choice) !== 'included')
    return undefined
  const end = `Camera Onboarding - Subscription and Live View_${step.toLowerCase()}`
  return { typed: `Manual ${end}`, scanned: `Scan QR ${end}` }
}

const payment = 'Subscription_Setup Payment'
const newCard = 'Setup Payment_Add Card'
/** Sent when the user doesn't add a payment card. The new onboarding flow uses the same names as the old one. */
const newCardCancelled = createQrAndManualEventNames(`${payment}_Add Card_Cancel`)
const saved: EventNamesBySetupMethod = { now: `${newCard}_Save`, resumed: `*_${payment}_Add Card_Save` }

/**
 * Payment card events while a new device is added. `first`: the user's first payment card; `other`: a card that
 * replaces one that can't be charged.
 */
const cardNames: Readonly<
  Record<AddPaymentCardAnalyticsStep, Readonly<Record<'first' | 'other', readonly EventNamesBySetupMethod[]>>>
> = {
  asked: {
    first: [{ now: 'Setup Payment', ...createQrAndManualEventNames(payment) }],
    other: [{ now: 'Update Payment Method', ...createQrAndManualEventNames(payment) }],
  },
  agreed: { first: [], other: [{ now: 'Update Payment Method_Update' }] },
  declined: {
    first: [newCardCancelled],
    other: [{ now: 'Update Payment Method_Cancel' }, newCardCancelled],
  },
  Back: {
    first: [{ now: `${newCard}_Back`, ...createQrAndManualEventNames(`${payment}_Add Card_Back`) }, newCardCancelled],
    other: [{ now: 'Update Payment Method_Update_Back' }, newCardCancelled],
  },
  Cancel: {
    first: [{ now: `${newCard}_Cancel` }, newCardCancelled],
    other: [{ now: 'Update Payment Method_Update_Cancel' }, newCardCancelled],
  },
  Success: {
    first: [
      saved,
      { now: `${newCard}_Success`, ...createQrAndManualEventNames(`${payment}_Add Card_Successfully Added`) },
    ],
    other: [{ now: `${newCard}_Success`, ...createQrAndManualEventNames(`${payment}_Add Card_Successfully Added`) }],
  },
  Failed: {
    first: [saved, createQrAndManualEventNames(`${payment}_Add Card_Failed`)],
    other: [createQrAndManualEventNames(`${payment}_Add Card_Failed`)],
  },
}

/** Events for adding the user's first payment card, in a device setup that was resumed from the list of cameras. */
const resumedCardNames: Readonly<Record<AddPaymentCardAnalyticsStep, readonly EventNamesBySetupMethod[]>> = {
  asked: [{ resumed: `*_${payment}`, hasSource: true }],
  agreed: [{ now: newCard, resumed: `*_${payment}_Add Card` }],
  declined: [{ now: 'Setup Payment_Cancel', resumed: `*_${payment}_Cancel` }],
  Back: [{ now: `${newCard}_Back`, resumed: `*_${payment}_Add Card_Back` }],
  Cancel: [{ now: `${newCard}_Cancel`, resumed: `*_${payment}_Add Card_Cancel` }],
  Success: [saved, { resumed: `*_${payment}_Add Card_Success`, hasSource: true }],
  Failed: [saved, { resumed: `*_${payment}_Add Card_Failed`, hasSource: true }],
}

/**
 * Endings of the event names for each step. `continued` is for the old flow with the activation mode
 * `onboardResumeContinueActivation`, `usual` for everything else.
 */
const updateSteps: Readonly<
  Record<AddPaymentCardAnalyticsStep, readonly (readonly [usual: string, continued: string])[]>
> = {
  asked: [['', '']],
  agreed: [['_Update', '_Update']],
  declined: [['_Cancel', '_Cancel']],
  Back: [['_Update_Back', '_Back']],
  Cancel: [['_Update_Cancel', '_Update_Cancel']],
  Success: [
    ['_Update_Save', '_Save'],
    ['_Update_Success', '_Save_Success'],
  ],
  Failed: [
    ['_Update_Save', '_Save'],
    ['_Update_Failed', '_Save_Failed'],
  ],
}

/** Event names for changing the payment card while a device replaces another. */
export const getPaymentCardUpdateEventNames = (step: AddPaymentCardAnalyticsStep): readonly string[] =>
  updateSteps[step].map(([usual]) => `Update Payment Method${usual}`)

/** Event names for a step of the payment card form during the setup. `isNew`: the user had no payment card before. */
export function getPaymentCardFormEventNames(
  step: AddPaymentCardAnalyticsStep,
  isNew: boolean,
  mode: ActivationMode | undefined,
): readonly EventNamesBySetupMethod[] {
  if (!isResumedDeviceSetup(mode)) return cardNames[step][isNew ? 'first' : 'other']
  if (isNew) return resumedCardNames[step]
  return updateSteps[step].map(([usual, continued]) => {
    const now = `Update Payment Method${usual}`
    const isContinued = mode === 'onboardResumeContinueActivation'
    const resumed = isContinued ? `*_Subscription_Update Method of Payment${continued}` : now
    return { now, resumed, hasSource: true }
  })
}

/**
 * Whether this is the event for saving a payment card. Only this event has a property that says whether the card was
 * saved.
 */
export const isPaymentCardSaveEvent = (names: EventNamesBySetupMethod): boolean => names === saved
