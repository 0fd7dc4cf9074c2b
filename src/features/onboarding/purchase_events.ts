import type { CardStep, PlanChoice, PlanStep } from '../../domain/plans/purchase_reports'
import type { ActivationMode } from '../../models/camera/activation_model'
import { isResumeMode } from './card/resume_names'
import { type EventNames, ofNew, usual } from './onboarding_events'

/** In the newer way, and for who goes on from a card: without live view in the plan, with it left out, and with it. */
const starts = {
  plain: ['Subscription', '*_Subscription'],
  without: ['Subscription without Live View', '*_Subscription_Live View Not Selected'],
  included: ['Subscription with Live View', '*_Subscription and Live View Selected'],
} as const

const irregular: Readonly<Record<string, string>> = {
  Subscription_Failed: 'Subscription Failed',
  'Subscription_Failed_Try Again': 'Subscription Failed_Try Again',
  Subscription_Promocode_Apply: 'Subscription_Promocode Apply',
  'Subscription without Live View_Promocode_Remove': 'Subscription without Live View_Promocode_Removed',
  'Subscription with Live View_Promocode_Remove': 'Subscription with Live View_Promocode_Removed',
}

export const liveViewIn = ({ card, hasLiveView }: PlanChoice): keyof typeof starts =>
  card && !card.liveView ? 'plain' : hasLiveView ? 'included' : 'without'

const completed: EventNames = { now: 'Onboarding_Completed', ...ofNew('Completed') }
const completedNames: Readonly<Record<keyof typeof starts, EventNames>> = {
  plain: { ...completed, resumed: '*_Onboarding Completed' },
  without: { ...completed, resumed: '*_Onboarding without Live View_Completed' },
  included: {
    now: 'Onboarding_Completed',
    scanned: 'Scan QR Camera Onboarding with Live View_completed',
    typed: 'Manual Camera Onboarding with Live View_completed',
    resumed: '*_Onboarding with Live View_Completed',
  },
}

/** How a device's first plan is called on its way. Undefined where nothing tells it from any other purchase. */
export function purchaseNames(step: PlanStep, choice: PlanChoice): EventNames | undefined {
  const [now, resumed] = starts[liveViewIn(choice)]
  const newName = `${now}_${step}`
  const newer = { now: irregular[newName] ?? newName }
  switch (step) {
    case 'Cancel':
    case 'Confirm':
    case 'Promocode':
    case 'Promocode_Remove':
    case 'Load Receipt Error_Cancel':
    case 'Load Receipt Error_Try Again':
      return newer
    case 'Success':
    case 'Failed':
      return { ...newer, ...ofNew(`Subscription_${step.toLowerCase()}`), resumed: `${resumed}_Confirm_${step}` }
    case 'Failed_Try Again':
      return { ...newer, ...ofNew(`Subscription_Setup Payment_Add Card_${step}`) }
    case 'Failed_Update Card':
      return ofNew(`Subscription_Setup Payment_Add Card_${step}`)
    case 'Promocode_Apply':
      return { ...newer, ...ofNew('Subscription_selected_promocode applied'), resumed: `${resumed}_${step}` }
    case 'Promocode_Cancel':
      return { ...newer, ...ofNew('Subscription_selected_promocode cancel'), resumed: `${resumed}_${step}` }
    case 'Promocode_Success':
    case 'Promocode_Failed': {
      const isForAll = step === 'Promocode_Failed' && now === 'Subscription'
      return { ...newer, resumed: `${isForAll ? resumed : resumed.replace('*', 'Resume Activation')}_${step}` }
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
        ...usual('Subscription_change plan confirm', 'Subscription_Change Plan_Confirm'),
      }
    case 'Keep This Plan':
    case 'Continue to Switch': {
      const older = `Manual Device Onboarding - Subscription_change plan_${step}`
      return { now: `Subscription_Change Plan_${step}`, scanned: older, typed: older }
    }
    case 'Continue to Switch_Back':
      return { now: `Subscription_Change Plan_${step}` }
    case 'Completed':
      return choice.isResumed ? completedNames[liveViewIn(choice)] : undefined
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

/** A new device’s plan that live view comes with is told twice. */
export function liveViewNames(step: PlanStep, choice: PlanChoice): EventNames | undefined {
  if ((step !== 'Success' && step !== 'Failed') || !choice.card || liveViewIn(choice) !== 'included') return undefined
  const end = `Camera Onboarding - Subscription and Live View_${step.toLowerCase()}`
  return { typed: `Manual ${end}`, scanned: `Scan QR ${end}` }
}

const payment = 'Subscription_Setup Payment'
const newCard = 'Setup Payment_Add Card'
/** Both designs of the setup call it this, for a device that was scanned or typed. */
const newCardCancelled = ofNew(`${payment}_Add Card_Cancel`)
const saved: EventNames = { now: `${newCard}_Save`, resumed: `*_${payment}_Add Card_Save` }

/** For a device that is added: the user's first card, and a card in place of one that can't be charged. */
const cardNames: Readonly<Record<CardStep, Readonly<Record<'first' | 'other', readonly EventNames[]>>>> = {
  asked: {
    first: [{ now: 'Setup Payment', ...ofNew(payment) }],
    other: [{ now: 'Update Payment Method', ...ofNew(payment) }],
  },
  agreed: { first: [], other: [{ now: 'Update Payment Method_Update' }] },
  declined: {
    first: [newCardCancelled],
    other: [{ now: 'Update Payment Method_Cancel' }, newCardCancelled],
  },
  Back: {
    first: [{ now: `${newCard}_Back`, ...ofNew(`${payment}_Add Card_Back`) }, newCardCancelled],
    other: [{ now: 'Update Payment Method_Update_Back' }, newCardCancelled],
  },
  Cancel: {
    first: [{ now: `${newCard}_Cancel` }, newCardCancelled],
    other: [{ now: 'Update Payment Method_Update_Cancel' }, newCardCancelled],
  },
  Success: {
    first: [saved, { now: `${newCard}_Success`, ...ofNew(`${payment}_Add Card_Successfully Added`) }],
    other: [{ now: `${newCard}_Success`, ...ofNew(`${payment}_Add Card_Successfully Added`) }],
  },
  Failed: {
    first: [saved, ofNew(`${payment}_Add Card_Failed`)],
    other: [ofNew(`${payment}_Add Card_Failed`)],
  },
}

/** The user's first card, added from a device's card on the home page. */
const resumedCardNames: Readonly<Record<CardStep, readonly EventNames[]>> = {
  asked: [{ resumed: `*_${payment}`, hasSource: true }],
  agreed: [{ now: newCard, resumed: `*_${payment}_Add Card` }],
  declined: [{ now: 'Setup Payment_Cancel', resumed: `*_${payment}_Cancel` }],
  Back: [{ now: `${newCard}_Back`, resumed: `*_${payment}_Add Card_Back` }],
  Cancel: [{ now: `${newCard}_Cancel`, resumed: `*_${payment}_Add Card_Cancel` }],
  Success: [saved, { resumed: `*_${payment}_Add Card_Success`, hasSource: true }],
  Failed: [saved, { resumed: `*_${payment}_Add Card_Failed`, hasSource: true }],
}

/** How "Update Payment Method" goes on, and how "Continue Activation_Subscription_Update Method of Payment" does. */
const updateSteps: Readonly<Record<CardStep, readonly (readonly [usual: string, continued: string])[]>> = {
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

/** Replacing a card, as the setup of a device that takes another's place reports it. */
export const cardUpdateNames = (step: CardStep): readonly string[] =>
  updateSteps[step].map(([usual]) => `Update Payment Method${usual}`)

/** Names of a step of the payment card form while a device is set up. `isNew`: there was no card to replace. */
export function paymentNames(step: CardStep, isNew: boolean, mode: ActivationMode | undefined): readonly EventNames[] {
  if (!isResumeMode(mode)) return cardNames[step][isNew ? 'first' : 'other']
  if (isNew) return resumedCardNames[step]
  return updateSteps[step].map(([usual, continued]) => {
    const now = `Update Payment Method${usual}`
    const isContinued = mode === 'onboardResumeContinueActivation'
    const resumed = isContinued ? `*_Subscription_Update Method of Payment${continued}` : now
    return { now, resumed, hasSource: true }
  })
}

/** Whether the names belong to saving a card, whose result is reported with them. */
export const isCardSave = (names: EventNames): boolean => names === saved
