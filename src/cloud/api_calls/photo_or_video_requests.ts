import { getMillisecondsSince } from '../../kernel/clock'
import { isVideoRequest, type OnDemandState, OnDemandType } from '../../models/camera/current_camera_activity'
import { isPhotoOrVideoRequestPending, isTimeout } from '../../models/camera/photo_and_video_request_rules'
import { buildApiPath, cardChargeApiCallOptions, defineApiCall } from '../api_call'
import { getCameraStates } from './devices'

/**
 * No camera delivers a photo in less time. So if a camera is idle within this time after a request, it hasn't received
 * the request.
 */
const minResponseMs = 10_000

/**
 * Requests a photo or video. With `force`, a video that exceeds the plan is bought: send such a request with
 * `buySingleVideo`, since the outcome check below doesn't wait for the bank. `former` is the camera's state before the
 * request.
 */
export const requestOnDemand = (id: string, type: OnDemandType, force: boolean, former?: OnDemandState) => {
  const askedAt = Date.now()
  const isForced = force && isVideoRequest(type)
  return defineApiCall('POST', buildApiPath`/api/v1/device-management/iot/${id}/ondemand`, {
    body: { type: OnDemandType.toWire(type), force: isForced },
    ...(isForced && cardChargeApiCallOptions),
    keepalive: true,
    ifOutcomeUnknown: async ask => {
      const [state] = await ask(getCameraStates([id]))
      const current = state?.deviceState?.onDemandState
      const hasEnded = current === 'photoUploaded' || isTimeout(current)
      if (isPhotoOrVideoRequestPending(current) || (hasEnded && current !== former)) return true
      // After `minResponseMs`, an idle camera may have delivered the photo already, so the outcome is unclear. Don't
      // report a failure: the user would repeat the request, which could be charged again.
      return getMillisecondsSince(askedAt) < minResponseMs ? false : 'unclear'
    },
    alreadyAppliedCodes: ['ODStateNotSupported'],
  })
}
