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

/** Resolves to one camera at a time until it is acknowledged, or to undefined if all have enough photos. */
export const checkLowRemainingPhotos = () =>
  operation('GET', `${subscriptions}/low-number-of-remaining-photos`, {
    responseSchema: optional(LowRemainingPhotoModel),
  })

export const acknowledgeLowPhotosNotification = (id: string) =>
  operation('POST', `${subscriptions}${path`/${id}/low-photos-notification-acknowledge`}`, {
    ifOutcomeUnknown: 'repeat',
  })
