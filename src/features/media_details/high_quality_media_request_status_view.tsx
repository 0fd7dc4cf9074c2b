/*
 * Shows how far an item's high-quality version has come and lets the user request or cancel it.
 * The view draws what the item's status says, while three hooks do the work: one sends requests
 * and reports their outcomes, one watches for an unfinished payment, and one polls while the
 * request is pending. The latter two call `reload` of MediaDetailsBloc to get a fresh status.
 */
import { X } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { photoOrVideoRequestTexts } from '../../domain/devices/photo_or_video_requests/photo_or_video_request_texts'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { paymentProtectionTexts } from '../../domain/plans/payment_protection_texts'
import { PurchaseProcessor } from '../../domain/plans/purchases'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { Poller } from '../../kernel/poller'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isPanorama } from '../../models/gallery/panorama_parts_and_directions'
import { AppLifeCycle } from '../../platform/life_cycle'
import text from '../../theme/text.module.css'
import { NoticeDialog } from '../../widgets/frames/confirmation_dialog'
import { Icon } from '../../widgets/icons/icon'
import { Button } from '../../widgets/touch/button'
import { requestMediaOrOfferHigherLimit } from '../plans/plans_api'
import styles from './high_quality_media_request_status_view.module.css'
import { type HighQualityMediaRequestOutcome, HqUseCase } from './hq_use_case'
import { MediaActionsBloc } from './media_actions_bloc'
import { mediaActionsTexts as texts } from './media_actions_texts'
import { MediaDetailsBloc } from './media_details_bloc'

const pollIntervalMs = 15_000

/** The status of the request for an item's high-quality version, with a button to request it or to cancel. */
export function HighQualityMediaRequestStatusView({ item }: { readonly item: GalleryItemModel }) {
  const hq = useDependency(HqUseCase)
  const { request, cancel } = useRequests(item)
  usePendingRequest(item)
  const isBeingPaid = useIsBeingPaid(item)
  // This return must stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (!hq.canRequest(item)) return null

  // Selects the wording for every status. The item's type is checked first, so animated thumbnails
  // count as a video even if `is4KSupported` is set.
  const kind = item.type === 'animatedThumbnails' ? 'video' : item.is4KSupported ? 'fourK' : 'photo'
  const status = getTestIdAttributes('mediaDetails_hq', { value: item.hqPhotoStatus })
  // Must come before the switch: the status would otherwise lead to the request button, and the
  // user could order a second time.
  if (isBeingPaid)
    return (
      <span className={`${styles.state} ${text.bodyMedium}`} {...status}>
        {texts.hq.pending[kind]}
      </span>
    )
  switch (item.hqPhotoStatus) {
    case 'notRequested':
      return (
        <Button look="outlined" className={styles.action} onClick={request} {...status}>
          {texts.hq.request[kind]}
        </Button>
      )
    case 'pending':
      // For a panorama, show only a button. The strip of small images below a panorama leaves no room for a text.
      return isPanorama(item) ? (
        <Button
          look="outlined"
          className={styles.action}
          onClick={cancel}
          {...getTestIdAttributes('mediaDetails_hq', {
            value: item.hqPhotoStatus,
            label: `${texts.hq.pending[kind]}. ${commonTexts.actionCancel}`,
          })}
        >
          {texts.hq.pending[kind]}
          <Icon of={X} size={20} />
        </Button>
      ) : (
        <span className={`${styles.state} ${text.bodyMedium}`} {...status}>
          {texts.hq.pending[kind]}
          <Button onClick={cancel}>{commonTexts.actionCancel}</Button>
        </span>
      )
    case 'completed':
    case 'failed': {
      const isFailed = item.hqPhotoStatus === 'failed'
      return (
        <span className={`${styles.state} ${text.bodyMedium}`} data-failed={isFailed} {...status}>
          {texts.hq[isFailed ? 'failed' : 'complete'][kind]}
        </span>
      )
    }
    default:
      return null
  }
}

function useRequests(item: GalleryItemModel) {
  const actions = useDependency(MediaActionsBloc)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const { cameras } = useDependency(LocalCamerasUseCase)
  // May be undefined. `request` then skips the offer of a higher limit, and `showOutcome` reports
  // a reached limit itself.
  const camera = cameras.find(item.device?.physicalDeviceIdentifier ?? '')
  const showOutcome = (outcome: HighQualityMediaRequestOutcome, isAwaited: boolean) => {
    const { limits } = texts
    const name = item.device?.name ?? limits.thisCamera
    // A reached limit stays silent while the user waits, because `requestMediaOrOfferHigherLimit`
    // learns of it through `isAtLimit`. Outcomes that no branch below names end in the text about
    // a pending request.
    if (outcome === 'done' || (isAwaited && camera && isPlanLimit(outcome))) return
    if (outcome === 'failed') feedback.showMessage(texts.hqRequestError, { type: 'error' })
    else if (outcome === 'cardRefused') feedback.showMessage(photoOrVideoRequestTexts.cardRefused(), { type: 'error' })
    else if (outcome === 'otherPayment' || outcome === 'notStored')
      feedback.showMessage(paymentProtectionTexts[outcome], { type: 'error', force: true })
    else if (outcome === 'gone' || outcome === 'notAllowed')
      feedback.showMessage(commonTexts.deviceRefusals[outcome](name), { type: 'error' })
    else if (outcome === 'unclear') feedback.showMessage(commonTexts.unclearEndError, { type: 'error', force: true })
    else if (outcome === 'photoLimit' || outcome === 'videoLimit')
      feedback.showMessage(limits[outcome](name), { type: 'error', force: true })
    else if (isAwaited)
      void feedback.dialog(NoticeDialog, { title: limits.pendingTitle, message: limits.pending(name) })
    else feedback.showMessage(limits.pending(name), { type: 'error', force: true })
  }
  /**
   * Shows the result. If the user has stopped waiting for it, resolves to undefined, and a message appears later: a
   * dialog or page would interrupt what the user is doing by then.
   */
  const run = async (work: Promise<HighQualityMediaRequestOutcome>) => {
    const outcome = await feedback.whileLoading(work).catch(() => undefined)
    if (outcome) showOutcome(outcome, true)
    else void work.then(late => showOutcome(late, false))
    return outcome
  }
  const request = async () => {
    // Sends the request and tells whether a plan limit stopped it. `force` is passed on to
    // `requestHq` unchanged.
    const isAtLimit = async (force?: boolean) => isPlanLimit(await run(actions.requestHq(item, force)))
    const itemType = item.type === 'animatedThumbnails' ? 'hqVideo' : 'hqPhoto'
    if (camera)
      await requestMediaOrOfferHigherLimit(
        router,
        feedback,
        { camera, itemType, source: 'mediaDetailsPage' },
        isAtLimit,
      )
    else await isAtLimit()
  }
  return {
    request: () => void feedback.runIfConnected(request),
    cancel: () => void feedback.runIfConnected(() => void run(actions.cancelHq(item))),
  }
}

const isPlanLimit = (outcome: HighQualityMediaRequestOutcome | undefined): boolean =>
  outcome === 'photoLimit' || outcome === 'videoLimit'

/**
 * Whether the high-quality version was ordered and the bank hasn't confirmed the payment yet. The server still reports
 * it as not requested then. Reloads the item when the payment is completed.
 */
function useIsBeingPaid(item: GalleryItemModel): boolean {
  const { imageGuid } = item
  const isBeingPaid = useObservableValue(useDependency(PurchaseProcessor).pending, pending =>
    pending.some(({ order }) => order.video?.item?.imageGuid === imageGuid),
  )
  const details = useDependency(MediaDetailsBloc)
  // An effect event sees the latest item without being a dependency, so a new item object doesn't
  // run the effect again.
  const reload = useEffectEvent(() => void details.reload(item))
  // The reload sits in the cleanup, which React runs when `isBeingPaid` turns from true to false,
  // and also when the view is removed during a payment. An item without a payment sets up no
  // cleanup, so it isn't reloaded.
  useEffect(() => (isBeingPaid ? () => reload() : undefined), [isBeingPaid])
  return isBeingPaid
}

/** Reloads the photo or video regularly while the app waits for its high-quality version. */
function usePendingRequest(item: GalleryItemModel): void {
  const details = useDependency(MediaDetailsBloc)
  const lifeCycle = useDependency(AppLifeCycle)
  const reload = useEffectEvent(() => details.reload(item))
  const { imageGuid } = item
  // The effect depends on this boolean and not on the item. A reload that brings a new object with
  // the status still `pending` therefore keeps the current poller and its rhythm.
  const isPending = item.hqPhotoStatus === 'pending'
  // biome-ignore lint/correctness/useExhaustiveDependencies: another item needs a new poller
  useEffect(() => {
    if (!isPending) return
    const poller = new Poller(pollIntervalMs, async () => {
      // Skips the request while the app isn't in the foreground, but keeps the poller going for
      // when the user returns.
      if (lifeCycle.state.value !== 'resumed') return 'again'
      const fresh = await reload()
      // A reload without a result says nothing about the status, so polling continues. It ends
      // with any status other than `pending`, thus also with `failed`.
      return fresh && fresh.hqPhotoStatus !== 'pending' ? 'done' : 'again'
    })
    poller.start()
    // Ends the polling when the view goes away, another item is shown or the request is no longer
    // pending.
    return () => poller.dispose()
  }, [lifeCycle, imageGuid, isPending])
}
