import { wireEnum } from '../json'
import type { SimState } from './sim_card'

/** Where a device stands between its first contact with the cloud and its removal. */
export const ActivationState = wireEnum({
  idle: 'Idle',
  onboarding: 'Onboarding',
  timeoutOnboarding: 'TimeoutOnboarding',
  active: 'Active',
  suspended: 'Suspended',
  detached: 'Detached',
  unknown: 'unknown',
})
export type ActivationState = (typeof ActivationState.members)[number]

interface Activated {
  readonly activationState: ActivationState
  readonly simState: SimState
}

/** Set up, and with a SIM that works: a plan is all that it may lack. */
export const isAtWork = ({ activationState, simState }: Activated): boolean =>
  activationState === 'active' && simState === 'activated'
