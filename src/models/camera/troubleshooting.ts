import { wireEnum } from '../json'

/** Checks that the server can run for a device. */
export const TroubleshootingTypeEnum = wireEnum({ carrier: 'Carrier', billing: 'Billing', firmware: 'Firmware' })
export type TroubleshootingTypeEnum = (typeof TroubleshootingTypeEnum.members)[number]

/** Results of the checks that the server can run for a device. */
export const TroubleshootingDeviceStatusEnum = wireEnum({
  noIssues: 'NoIssues',
  newFwAvailable: 'NewFwAvailable',
  noActivePlan: 'NoActivePlan',
  limitReached: 'PlanLimitReached',
  noSimCard: 'NoSimCard',
  noSimCardInUse: 'NoSimCardInUse',
  invalidSimCard: 'InvalidSimCard',
  simActivationPending: 'SimActivationPending',
  simActivationFailure: 'SimActivationFailure',
  cameraSuspended: 'CameraSuspended',
  billingProblems: 'BillingProblems',
  unknown: 'unknown',
})
export type TroubleshootingDeviceStatusEnum = (typeof TroubleshootingDeviceStatusEnum.members)[number]
