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

/** Whether the old device's plan has yet to move: then its user decides what becomes of it. */
export const isPlanToMove = ({ status }: Pick<ActiveDeviceReplacementModel, 'status'>): boolean =>
  status === 'onboardingInProgress' || status === 'onboardingCompleted'

/** Whether it has: the old device is left without one, and needs none. */
export const hasPlanMoved = ({ status }: Pick<ActiveDeviceReplacementModel, 'status'>): boolean =>
  status !== undefined &&
  ['subscriptionTransferred', 'mediaTransferInProgress', 'completed', 'mediaTransferFailed'].includes(status)

/** A takeover as the cloud keeps the books of it. */
export const DeviceReplacementRecord = z.object({
  deviceReplacementId: optional(whole),
  oldPhysicalDeviceIdentifier: optional(z.string()),
  newPhysicalDeviceIdentifier: optional(z.string()),
  status: ActiveDeviceReplacementStatus.optional,
  /** How many photos and videos move. */
  imageCount: optional(whole),
  isSettingsTransferred: optional(z.boolean()),
  isLocationTransferred: optional(z.boolean()),
  /** ISO text. Missing when the old device had none. */
  mediaTransferStartedAt: optional(z.string()),
  /** ISO text. */
  updatedAt: optional(z.string()),
})
export type DeviceReplacementRecord = z.infer<typeof DeviceReplacementRecord>

/** What the app itself brings over. True when it is done or isn't wanted, false when it failed. */
export const TransferFlags = z.object({
  isSettingsTransferred: optional(z.boolean()),
  isLocationTransferred: optional(z.boolean()),
})
export type TransferFlags = z.infer<typeof TransferFlags>

type Progress = Partial<
  Pick<DeviceReplacementRecord, 'status' | 'isSettingsTransferred' | 'isLocationTransferred' | 'mediaTransferStartedAt'>
>

const hasReplacementFailed = ({ status, isSettingsTransferred, isLocationTransferred }: Progress): boolean =>
  status === 'mediaTransferFailed' ||
  status === 'failed' ||
  isSettingsTransferred === false ||
  isLocationTransferred === false

/** Without photos that move there is nothing for the cloud to do after the plan. */
const isMovingMedia = ({ status, mediaTransferStartedAt }: Progress): boolean =>
  status === 'mediaTransferInProgress' || (status === 'subscriptionTransferred' && mediaTransferStartedAt !== undefined)

/** Whether the cloud is done with its part, so that the app can copy what it finds on the old device. */
export const isCopyingDue = (record: Progress): boolean =>
  record.status === 'completed' ||
  record.status === 'mediaTransferFailed' ||
  (record.status === 'subscriptionTransferred' && !isMovingMedia(record))

/**
 * What the new device's card tells of it. Until its record is there, the device itself tells less: not whether there is
 * anything to move.
 */
export function replacementNotice(progress: Progress, isRecord: boolean): 'failed' | 'transferring' | undefined {
  if (hasReplacementFailed(progress)) return 'failed'
  const { status, isSettingsTransferred, isLocationTransferred } = progress
  const isMoving = isMovingMedia(progress) || (status === 'subscriptionTransferred' && !isRecord)
  const isCopying =
    status === 'completed' && (isSettingsTransferred === undefined || isLocationTransferred === undefined)
  return isMoving || isCopying ? 'transferring' : undefined
}

/** Whether each part is there. Undefined while it is on its way, or may be. */
export function replacementParts(progress: Progress & { readonly imageCount?: number | undefined }, isRecord: boolean) {
  const { status, isSettingsTransferred, isLocationTransferred, imageCount = 0 } = progress
  // What the cloud has given up goes on nowhere.
  const hasStopped = status === 'failed'
  const hadNoMedia = isRecord && status === 'subscriptionTransferred' && !isMovingMedia(progress) && imageCount === 0
  return {
    settings: isSettingsTransferred ?? (hasStopped ? false : undefined),
    location: isLocationTransferred ?? (hasStopped ? false : undefined),
    media: hasStopped || status === 'mediaTransferFailed' ? false : status === 'completed' || hadNoMedia || undefined,
  }
}

/** Nothing will change any more by itself. */
export const isReplacementSettled = (record: Progress): boolean =>
  record.status === 'failed' ||
  (isCopyingDue(record) && record.isSettingsTransferred !== undefined && record.isLocationTransferred !== undefined)
