import { defineServerEnum } from '../json_schemas'
import type { SimState } from './sim_card'

/** State of a device in its life cycle, from setup to removal. */
export const ActivationState = defineServerEnum({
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

/** Whether the device is set up and its SIM card is activated. Doesn't check whether it has a plan. */
export const isDeviceActivated = ({ activationState, simState }: Activated): boolean =>
  activationState === 'active' && simState === 'activated'
