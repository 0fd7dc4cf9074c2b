import { defineServerEnum } from '../json_schemas'

/** The checks that the server can run to find problems with a device. */
export const TroubleshootingTypeEnum = defineServerEnum({
  carrier: 'Carrier',
  billing: 'Billing',
  firmware: 'Firmware',
})
export type TroubleshootingTypeEnum = (typeof TroubleshootingTypeEnum.members)[number]

/** Results of the checks that the server can run for a device. */
export const TroubleshootingDeviceStatusEnum = defineServerEnum({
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
