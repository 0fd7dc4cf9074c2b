import { getCameraStates } from '../../cloud/api_calls/devices'
import { getMediaById } from '../../cloud/api_calls/gallery'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { getMillisecondsSince } from '../../kernel/clock'
import { isPhotoOrVideoRequestPending, isTimeout } from '../../models/camera/photo_and_video_request_rules'
import type { PurchaseOutcome, SingleVideo } from './purchase_order'

/** A camera takes longer to record and send a video. If it was checked this often, no video can have been missed. */
const maxCheckGapMs = 20_000

/**
 * Returns a function that checks whether the server has accepted the order of a single video. It gets whether the card
 * may still be charged. `isNew`: the order was sent just now.
 */
export function createSingleVideoCheck(
  cloud: Pick<CloudProvider, 'send'>,
  [device = '']: readonly string[],
  { item, previousState }: SingleVideo,
  isNew: boolean,
): (isPending: boolean) => Promise<PurchaseOutcome> {
  if (item) {
    return async () => {
      const status = (await cloud.send(getMediaById(item, { oldApi: item.oldApi })))?.hqPhotoStatus
      if (status === 'notRequested') return 'notPaid'
      return status === undefined || status === 'disabled' ? 'untraceable' : 'paid'
    }
  }
  // Once the camera has sent the video, its state is the same as before the order. So the state only proves that
  // nothing was ordered if the app has checked it regularly since then.
  let isGapless = isNew
  let checkedAt = Date.now()
  return async isPending => {
    const [camera] = await cloud.send(getCameraStates([device]))
    const state = camera?.deviceState?.onDemandState
    isGapless &&= getMillisecondsSince(checkedAt) < maxCheckGapMs
    checkedAt = Date.now()
    if (isPhotoOrVideoRequestPending(state)) return 'paid'
    // The state before the order comes from the cache. If that was outdated, an earlier request has ended, not this
    // one. So this is no reason to stop waiting for the bank.
    const hasEnded = state !== previousState && (state === 'photoUploaded' || isTimeout(state))
    if (hasEnded && !isPending) return 'paid'
    return isGapless ? 'notPaid' : 'untraceable'
  }
}
