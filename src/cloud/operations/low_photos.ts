import * as z from 'zod/mini'
import { optional, whole } from '../../models/json'
import { operation, path } from '../operation'

const subscriptions = '/api/v2/subscription-management/camera-subscriptions'

/** A camera whose plan is running out of photos. */
export const LowRemainingPhotoModel = z.object({
  physicalDeviceIdentifier: z.string(),
  cameraName: z.string(),
  leftAmount: whole,
  /** When the plan's period ends, in seconds. */
  expirationUnixDatetime: whole,
})
export type LowRemainingPhotoModel = z.infer<typeof LowRemainingPhotoModel>

/** The cloud names one at a time, until the user has been told of it. Undefined when all have enough. */
export const checkLowRemainingPhotos = () =>
  operation('GET', `${subscriptions}/low-number-of-remaining-photos`, { answer: optional(LowRemainingPhotoModel) })

export const acknowledgeLowPhotosNotification = (id: string) =>
  operation('POST', `${subscriptions}${path`/${id}/low-photos-notification-acknowledge`}`, {
    ifUnclear: 'repeat',
  })
