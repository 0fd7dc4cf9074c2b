import type { CardStep, PlanChoice, PlanStep } from '../../domain/plans/purchase_reports'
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
}

export const liveViewIn = ({ card, hasLiveView }: PlanChoice): keyof typeof starts =>
  card && !card.liveView ? 'plain' : hasLiveView ? 'included' : 'without'

/** How a device's first plan is called on its way. Undefined where nothing tells it from any other purchase. */
export function purchaseNames(step: PlanStep, choice: PlanChoice): EventNames | undefined {
  const [now, resumed] = starts[liveViewIn(choice)]
  const newName = `${now}_${step}`
  const newer = { now: irregular[newName] ?? newName }
  switch (step) {
    case 'Cancel':
    case 'Confirm':
    case 'Promocode':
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

const setupPayment = (end: string, older = end): EventNames => ({
  now: `Setup Payment${end}`,
  ...usual(`Subscription_Setup Payment${older}`, `Subscription_Setup Payment${end}`),
})
const saved: EventNames = {
  now: 'Setup Payment_Add Card_Save',
  resumed: '*_Subscription_Setup Payment_Add Card_Save',
}
const cancelled = setupPayment('_Add Card_Cancel')

const cardNames: Readonly<Record<CardStep, readonly EventNames[]>> = {
  asked: [setupPayment('')],
  agreed: [],
  declined: [cancelled],
  Back: [setupPayment('_Add Card_Back')],
  Cancel: [cancelled],
  Success: [saved, setupPayment('_Add Card_Success', '_Add Card_Successfully Added')],
  Failed: [saved, usual('Subscription_Setup Payment_Add Card_Failed')],
}

const update = 'Update Payment Method'
const updateNames: Readonly<Record<CardStep, readonly string[]>> = {
  asked: [update],
  agreed: [`${update}_Update`],
  declined: [`${update}_Cancel`],
  Back: [`${update}_Update_Back`],
  Cancel: [`${update}_Update_Cancel`],
  Success: [`${update}_Update_Save`, `${update}_Update_Success`],
  Failed: [`${update}_Update_Save`, `${update}_Update_Failed`],
}

/** The first card of a user is a part of setting up; another one in its place is only told apart in the newer way. */
export const paymentNames = (step: CardStep, isNew: boolean): readonly EventNames[] =>
  isNew ? cardNames[step] : updateNames[step].map(now => ({ now }))
