import { cardChargeApiCallOptions, defineApiCall } from '../api_call'
import { buildGalleryItemPath, type GalleryApiVersion, getMediaById, type ImageIdModel } from './gallery'

/**
 * Requests the HQ version of a photo or video. With `force`, the user is charged if the plan has no HQ videos left.
 */
export const requestHq = (image: ImageIdModel, force: boolean, version: GalleryApiVersion = {}) =>
  defineApiCall('PATCH', `${buildGalleryItemPath('v1', image, version)}/hq/request`, {
    query: { force },
    ...(force && cardChargeApiCallOptions),
    ifOutcomeUnknown: async ask => {
      const status = (await ask(getMediaById(image, version)))?.hqPhotoStatus
      const isRequested = status === 'pending' || status === 'completed'
      // With `force`, the user may have to pay for the video, and the bank may still be processing this payment. So
      // the result is unclear. If the app reported a failure, the user could try again and be charged twice.
      return isRequested || (force ? 'unclear' : false)
    },
  })

export const cancelHq = (image: ImageIdModel, version: GalleryApiVersion = {}) =>
  defineApiCall('PATCH', `${buildGalleryItemPath('v1', image, version)}/hq/cancel`, { ifOutcomeUnknown: 'repeat' })
