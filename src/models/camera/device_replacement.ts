import * as z from 'zod/mini'
import { createOptionalSchema, defineServerEnum, roundedDownNumberSchema } from '../json_schemas'

const ActiveDeviceReplacementStatus = defineServerEnum({
  onboardingInProgress: 'OnboardingInProgress',
  onboardingCompleted: 'OnboardingCompleted',
  subscriptionTransferred: 'SubscriptionTransferred',
  mediaTransferInProgress: 'MediaTransferInProgress',
  completed: 'Completed',
  mediaTransferFailed: 'MediaTransferFailed',
  failed: 'Failed',
  canceled: 'Canceled',
})

/**
 * State of a device replacement, as part of the new device's record. In a replacement, the plan, photos and settings of
 * the old device move to the new one.
 */
export const ActiveDeviceReplacementModel = z.object({
  oldDevicePhysicalId: z.string(),
  status: ActiveDeviceReplacementStatus.optional,
  isSettingsTransferred: createOptionalSchema(z.boolean()),
  isLocationTransferred: createOptionalSchema(z.boolean()),
  deviceReplacementId: createOptionalSchema(roundedDownNumberSchema),
})
export type ActiveDeviceReplacementModel = z.infer<typeof ActiveDeviceReplacementModel>

/** Whether the old device's photos, settings or location are still being moved to the new device. */
export const isMediaTransferPending = (replacement: Progress): boolean =>
  replacement.status === 'mediaTransferInProgress' ||
  (replacement.status === 'completed' &&
    (replacement.isSettingsTransferred === undefined || replacement.isLocationTransferred === undefined))

/** Whether the old device's plan hasn't been moved yet. The user can then still decide what happens to it. */
export const isPlanTransferPending = ({ status }: Pick<ActiveDeviceReplacementModel, 'status'>): boolean =>
  status === 'onboardingInProgress' || status === 'onboardingCompleted'

/** Whether the old device's plan has been moved to the new device. The old device then needs no plan. */
export const isPlanMovedToNewDevice = ({ status }: Pick<ActiveDeviceReplacementModel, 'status'>): boolean =>
  status !== undefined &&
  ['subscriptionTransferred', 'mediaTransferInProgress', 'completed', 'mediaTransferFailed'].includes(status)

export const DeviceReplacementRecord = z.object({
  deviceReplacementId: createOptionalSchema(roundedDownNumberSchema),
  oldPhysicalDeviceIdentifier: createOptionalSchema(z.string()),
  newPhysicalDeviceIdentifier: createOptionalSchema(z.string()),
  status: ActiveDeviceReplacementStatus.optional,
  /** Number of photos and videos to move. */
  imageCount: createOptionalSchema(roundedDownNumberSchema),
  isSettingsTransferred: createOptionalSchema(z.boolean()),
  isLocationTransferred: createOptionalSchema(z.boolean()),
  /** ISO string. Undefined if the old device had no photos or videos. */
  mediaTransferStartedAt: createOptionalSchema(z.string()),
  /** A date and time in ISO format. */
  updatedAt: createOptionalSchema(z.string()),
})
export type DeviceReplacementRecord = z.infer<typeof DeviceReplacementRecord>

/**
 * Results of the steps of a replacement that the app performs itself. A step is true if it's done or the user didn't
 * want it, and false if it failed.
 */
export const DeviceReplacementStepResults = z.object({
  isSettingsTransferred: createOptionalSchema(z.boolean()),
  isLocationTransferred: createOptionalSchema(z.boolean()),
})
export type DeviceReplacementStepResults = z.infer<typeof DeviceReplacementStepResults>

type Progress = Partial<
  Pick<DeviceReplacementRecord, 'status' | 'isSettingsTransferred' | 'isLocationTransferred' | 'mediaTransferStartedAt'>
>

const hasReplacementFailed = ({ status, isSettingsTransferred, isLocationTransferred }: Progress): boolean =>
  status === 'mediaTransferFailed' ||
  status === 'failed' ||
  isSettingsTransferred === false ||
  isLocationTransferred === false

/** Whether the replacement has ended before the server has moved everything. */
const hasStoppedEarly = ({ status }: Progress): boolean => status === 'failed' || status === 'canceled'

/**
 * Whether the server is still moving photos. If the old device has none, the server is done as soon as it has moved the
 * plan.
 */
const isMovingMedia = ({ status, mediaTransferStartedAt }: Progress): boolean =>
  status === 'mediaTransferInProgress' || (status === 'subscriptionTransferred' && mediaTransferStartedAt !== undefined)

/**
 * Whether the app can copy the settings and location to the new device now. It has to wait until the server is done
 * with the plan and the photos.
 */
export const canStartSettingsTransfer = (record: Progress): boolean =>
  record.status === 'completed' ||
  record.status === 'mediaTransferFailed' ||
  (record.status === 'subscriptionTransferred' && !isMovingMedia(record))

/**
 * Returns which notice about a replacement to show on the new device's card. Set `isRecord` if `progress` is the
 * server's full record of the replacement. Without the full record, it's unknown whether there are photos to move.
 */
export function getDeviceReplacementNoticeType(
  progress: Progress,
  isRecord: boolean,
): 'failed' | 'transferring' | undefined {
  if (hasReplacementFailed(progress)) return 'failed'
  const mayBeMovingMedia = isMovingMedia(progress) || (progress.status === 'subscriptionTransferred' && !isRecord)
  return mayBeMovingMedia || isMediaTransferPending(progress) ? 'transferring' : undefined
}

/**
 * Returns whether the settings, the location and the media have been copied to the new device: true, false after a
 * failure, or undefined while pending.
 */
export function getDeviceReplacementProgress(
  progress: Progress & { readonly imageCount?: number | undefined },
  isRecord: boolean,
) {
  const { status, isSettingsTransferred, isLocationTransferred, imageCount = 0 } = progress
  // If the server has given up the replacement, the parts that are still pending have failed, too.
  const hasStopped = hasStoppedEarly(progress)
  const hadNoMedia = isRecord && status === 'subscriptionTransferred' && !isMovingMedia(progress) && imageCount === 0
  return {
    settings: isSettingsTransferred ?? (hasStopped ? false : undefined),
    location: isLocationTransferred ?? (hasStopped ? false : undefined),
    media: hasStopped || status === 'mediaTransferFailed' ? false : status === 'completed' || hadNoMedia || undefined,
  }
}

/** Whether the replacement has ended, successfully or not. */
export const hasDeviceReplacementEnded = (record: Progress): boolean =>
  hasStoppedEarly(record) ||
  (canStartSettingsTransfer(record) &&
    record.isSettingsTransferred !== undefined &&
    record.isLocationTransferred !== undefined)
