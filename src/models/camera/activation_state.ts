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

/**
 * Whether the SIM card is activated, as far as the app knows. An unknown state counts as activated: if the server gets
 * new states, devices that work must not look broken in this version of the app.
 */
export const isSimActivated = ({ simState }: Pick<Activated, 'simState'>): boolean =>
  simState === 'activated' || simState === 'unknown'

/** Whether the device is set up and its SIM card is activated. Doesn't check whether it has a plan. */
export const isDeviceActivated = (device: Activated): boolean =>
  device.activationState === 'active' && isSimActivated(device)
