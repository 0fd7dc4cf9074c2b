import * as z from 'zod/mini'
import { optional, whole, wireEnum } from '../json'

export const ActiveDeviceReplacementStatus = wireEnum({
  onboardingInProgress: 'OnboardingInProgress',
  onboardingCompleted: 'OnboardingCompleted',
  subscriptionTransferred: 'SubscriptionTransferred',
  mediaTransferInProgress: 'MediaTransferInProgress',
  completed: 'Completed',
  mediaTransferFailed: 'MediaTransferFailed',
  failed: 'Failed',
  canceled: 'Canceled',
})
export type ActiveDeviceReplacementStatus = (typeof ActiveDeviceReplacementStatus.members)[number]

/** The takeover of an old device's plan, pictures and settings by the device that carries this. */
export const ActiveDeviceReplacementModel = z.object({
  oldDevicePhysicalId: z.string(),
  status: ActiveDeviceReplacementStatus.optional,
  isSettingsTransferred: optional(z.boolean()),
  isLocationTransferred: optional(z.boolean()),
  deviceReplacementId: optional(whole),
})
export type ActiveDeviceReplacementModel = z.infer<typeof ActiveDeviceReplacementModel>

/** Whether the old device's photos, settings or place are still on their way. */
export const isMediaTransferPending = (replacement: ActiveDeviceReplacementModel): boolean =>
  replacement.status === 'mediaTransferInProgress' ||
  (replacement.status === 'completed' &&
    (replacement.isSettingsTransferred === undefined || replacement.isLocationTransferred === undefined))
