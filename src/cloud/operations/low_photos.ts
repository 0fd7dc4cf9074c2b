import * as z from 'zod/mini'
import { optional, whole } from '../../models/json'
import { operation, path } from '../operation'

const subscriptions = '/api/v2/subscription-management/camera-subscriptions'

/** A camera whose plan is running out of photos. */
export const LowRemainingPhotoModel = z.object({
  physicalDeviceIdentifier: z.string(),
  cameraName: z.string(),
  leftAmount: whole,
  /** End of the billing period, in seconds since 1970. */
  expirationUnixDatetime: whole,
})
export type LowRemainingPhotoModel = z.infer<typeof LowRemainingPhotoModel>

/**
 * Resolves to a camera whose plan is running out of photos, or to undefined if there is none. Returns the same camera
 * until it's acknowledged, then the next one.
 */
export const checkLowRemainingPhotos = () =>
  operation('GET', `${subscriptions}/low-number-of-remaining-photos`, {
    responseSchema: optional(LowRemainingPhotoModel),
  })

export const acknowledgeLowPhotosNotification = (id: string) =>
  operation('POST', `${subscriptions}${path`/${id}/low-photos-notification-acknowledge`}`, {
    ifOutcomeUnknown: 'repeat',
  })
