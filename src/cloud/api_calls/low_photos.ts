import * as z from 'zod/mini'
import { createOptionalSchema, roundedDownNumberSchema } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

const subscriptions = '/api/v2/subscription-management/camera-subscriptions'

/** A camera whose plan is running out of photos. */
export const LowRemainingPhotoModel = z.object({
  physicalDeviceIdentifier: z.string(),
  cameraName: z.string(),
  leftAmount: roundedDownNumberSchema,
  /** End of the billing period, in seconds since 1970. */
  expirationUnixDatetime: roundedDownNumberSchema,
})
export type LowRemainingPhotoModel = z.infer<typeof LowRemainingPhotoModel>

/**
 * Resolves to a camera whose plan is running out of photos, or to undefined if there is none. Resolves to the same
 * camera until `acknowledgeLowPhotosNotification` is called for it.
 */
export const checkLowRemainingPhotos = () =>
  defineApiCall('GET', `${subscriptions}/low-number-of-remaining-photos`, {
    responseSchema: createOptionalSchema(LowRemainingPhotoModel),
  })

export const acknowledgeLowPhotosNotification = (id: string) =>
  defineApiCall('POST', `${subscriptions}${buildApiPath`/${id}/low-photos-notification-acknowledge`}`, {
    ifOutcomeUnknown: 'repeat',
  })
