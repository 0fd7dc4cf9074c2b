import type { PlanPurchaseAnalyticsStep, PlanPurchaseForAnalytics } from '../../../domain/plans/purchase_reporters'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import type { CameraPlanActions, LiveViewReceiptArgumentsModel } from '../plans_routes'

// Names of the analytics events of a purchase. Don't correct irregular names: reports compare the events of several
// years by name.

/**
 * The beginnings of event names, by the action that has started the purchase. Each list has three: for plans without
 * live view, for live view deselected, and for live view selected.
 */
const eventPrefixes = {
  subscribe: [
    'Subscribe to Plan_Subscription',
    'Subscribe to Plan_Subscription_Live View Not Selected',
    'Subscribe to Plan_Subscription and Live View Selected',
  ],
  profileCameraSubscription: ['Subscribe', 'Subscribe_Live View Not Selected', 'Subscribe with Live View'],
  update: ['Change Plan', 'Change Plan_Live View Not Selected', 'Change Plan_With Live View Selected'],
  upgrade: ['Upgrade Plan', 'Upgrade Plan_Live View Not Selected', 'Upgrade Plan_Live View Selected'],
} as const

type PlanPurchaseEventGroup = keyof typeof eventPrefixes

const irregularNames: Readonly<Record<string, string>> = {
  'Subscribe to Plan_Subscription_Success': 'Subscribe to Plan_Subscription_Confirm_Success',
  'Subscribe to Plan_Subscription_Failed': 'Subscribe to Plan_Subscription_Confirm_Failed',
  'Subscribe to Plan_Subscription_Completed': 'Subscribe to Plan_Onboarding_Completed',
  'Subscribe to Plan_Subscription_Live View Not Selected_Completed':
    'Subscribe to Plan_Onboarding without Live View_Completed',
  'Subscribe to Plan_Subscription and Live View Selected_Completed':
    'Subscribe to Plan_Onboarding with Live View_Completed',
  'Subscribe to Plan_Subscription_Live View Not Selected_Offer':
    'Subscribe to Plan_Subscription_Live View Not Selected',
  'Subscribe to Plan_Subscription and Live View Selected_Offer':
    'Subscribe to Plan_Subscription and Live View Selected',
  'Subscribe_Live View Not Selected_Offer': 'Subscribe_Live View Not Selected',
  'Subscribe with Live View_Offer': 'Subscribe with Live View',
  'Change Plan_Live View Not Selected_Success': 'Change Plan_Live View Not Selected_Confirm_Success',
  'Change Plan_Live View Not Selected_Failed': 'Change Plan_Live View Not Selected_Confirm_Failed',
  'Change Plan_With Live View Selected_Success': 'Change Plan_With Live View Selected_Confirm_Success',
  'Change Plan_With Live View Selected_Failed': 'Change Plan_With Live View Selected_Confirm_Failed',
  'Change Plan_Live View Not Selected_Next': 'Change Plan_Live View_Not Selected',
  'Change Plan_With Live View Selected_Next': 'Change Plan_With Live View Selected',
  'Upgrade Plan_Live View Not Selected_Next': 'Upgrade Plan_Live view Not Selected',
  'Upgrade Plan_Live View Selected_Next': 'Upgrade Plan_Live View Selected',
  'Upgrade Plan_Live View Not Selected_Completed': 'Upgrade Plan_Completed_without Live View',
  'Upgrade Plan_Live View Selected_Completed': 'Upgrade Plan_Completed_With Live View',
}

/** Purchase steps whose analytics event has the same name whether or not the user has selected live view. */
const stepsWithoutLiveView = /^(Back|Monthly|Yearly|Next_|Try Again|Upgrade Inprogress)/

/** The group of event names for an action. Undefined if the action's steps aren't tracked. */
export const getPlanPurchaseEventGroup = (action: CameraPlanActions): PlanPurchaseEventGroup | undefined =>
  action in eventPrefixes ? (action as PlanPurchaseEventGroup) : undefined

export function getPlanPurchaseEventName(
  group: PlanPurchaseEventGroup,
  step: PlanPurchaseAnalyticsStep,
  { card, hasLiveView = false }: PlanPurchaseForAnalytics = {},
): string {
  const [plain, without, included] = eventPrefixes[group]
  const isNew = group === 'subscribe' || group === 'profileCameraSubscription'
  const isPlain = !card?.liveView || stepsWithoutLiveView.test(step) || (isNew && step === 'Next')
  const name = isPlain ? plain : hasLiveView ? included : without
  // If the user changes to a plan that offers live view, the event for this step is called "Add Promocode" instead of
  // "Promocode".
  const stepName = group === 'update' && name !== plain && step.startsWith('Promocode') ? `Add ${step}` : step
  return irregularNames[`${name}_${stepName}`] ?? `${name}_${stepName}`
}

/** Event for the question whether to format a new camera's memory. With `answer`: the event for the answer. */
export function getMemoryCardFormattingEventName(
  card: PlanCardModel,
  hasLiveView: boolean,
  answer?: 'Yes' | 'No',
): string {
  const start = !card.liveView
    ? 'Subscribe to Plan_Onboarding'
    : !hasLiveView
      ? 'Subscribe to Plan_with Live View not Selected'
      : `Subscribe to Plan_${answer ? 'Completed_' : ''}with Live View`
  return `${start}_Completed_Format SD Card${answer ? `_${answer}` : ''}`
}

const renewals = {
  renewWhenLeft10minutes: '10minpop-up',
  renewWhenLeft5minutes: '5minpop-up',
  renewWhenOutOfMinutes: 'Outofminpop-up',
} as const

/** Name of the analytics event for a step of buying live view. Undefined if the step isn't tracked. */
export function getLiveViewPurchaseEventName(
  { openingSource, liveViewAction }: Pick<LiveViewReceiptArgumentsModel, 'openingSource' | 'liveViewAction'>,
  step: 'Cancel' | 'Confirm' | 'Success' | 'Failed',
): string | undefined {
  const isResult = step === 'Success' || step === 'Failed'
  const stepName = isResult ? `Confirm_${step}` : step
  if (liveViewAction !== 'activation') {
    const renewal = `Renew_${stepName.toLowerCase()}`
    if (openingSource === 'planInfo') return step === 'Cancel' ? undefined : `Settings - Renew_Pop-up_${renewal}`
    const place = openingSource === 'homePage' ? 'Homepage' : 'Live View'
    return `${place} - ${renewals[liveViewAction]}_${renewal}`
  }
  if (openingSource === 'homePage') return `Homepage - Activate Live View popup_Upgrade_${stepName}`
  if (openingSource !== 'planInfo') return undefined
  return `Camera Plan${isResult ? '' : ' '}- Activate Live View_Upgrade_${stepName}`
}
