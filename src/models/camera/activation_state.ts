import { wireEnum } from '../json'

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
