/*
 * Provides the handlers for adding favorites, sharing and deleting, which all work on the
 * gallery's one shared selection. Deletion runs in stages: `askToDelete` removes protected photos
 * from the selection, `countOrExplain` finds the number to confirm, and `deleteAll` deletes in
 * rounds until none are left, the user stops or a retry isn't offered. Each stage may change the
 * selection, so values that describe the user's original choice are read before it.
 */
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { galleryErrorTexts } from '../../domain/gallery/gallery_error_texts'
import { isGalleryItemActionAllowed } from '../../domain/gallery/gallery_selection'
import { mediaAnalyticsProperties } from '../../domain/gallery/media_analytics_properties'
import { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { MediaDeletionUseCase } from '../../domain/gallery/media_deletion'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { useShareMedia } from '../../widgets/sharing/use_share_media'
import { bulkMediaActionTexts } from './bulk_media_action_texts'
import { galleryTexts as texts } from './gallery_texts'
import { showBatchOperationProgress } from './operation_progress'

const maxFavorites = 10

/** Actions for the selected photos. Each shows its result to the user. */
export function useSelectedMediaActions(gallery: GalleryBloc) {
  const cloud = useDependency(CloudGalleryUseCase)
  const deletion = useDependency(MediaDeletionUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const gatekeeper = useDependency(Gatekeeper)
  const localCameras = useDependency(LocalCamerasUseCase)
  const shareMedia = useShareMedia()
  const { selection } = gallery

  const addFavorites = async () => {
    const [first] = selection.items
    const camera = localCameras.cameras.find(first?.device?.physicalDeviceIdentifier ?? '')
    if (first) analytics.track('Gallery_Select Media_Favorite', mediaAnalyticsProperties(first, camera))
    if (selection.count > maxFavorites) {
      feedback.showMessage(texts.galleryFavoritesLimit(maxFavorites))
      return
    }
    // Items that don't allow the action are skipped rather than blocking the others.
    const allowed = selection.items.filter(item => isGalleryItemActionAllowed(item, 'favoritePhoto'))
    // `undefined` stands for a failure and 0 for a call that added nothing, so the two must stay
    // distinct.
    const count = await feedback.whileLoading(gallery.favorites.addAll(allowed)).catch(() => undefined)
    if (count === undefined) return
    if (allowed.length < selection.items.length) feedback.showMessage(texts.galleryAddToFavoriteSharedCameraItem)
    else if (count === 0) feedback.showMessage(texts.alreadyFavorites, { force: true })
    else feedback.showMessage(texts.galleryFavoriteAddedMessage(count), { type: 'successful' })
  }

  const share = async () => {
    analytics.track('Gallery_Select Media_Share')
    // `count` can include photos that aren't loaded, but only loaded items can be handed to
    // `shareMedia`.
    if (selection.count > selection.items.length) feedback.showMessage(texts.sharingNeedsFewer, { staticText: true })
    else await shareMedia(selection.items)
  }

  /** Deletes the selected photos. After a failure, the user can retry until all of them are deleted. */
  const deleteAll = async (count: number) => {
    // Each round gets a new operation whose total is what the previous round left, so progress
    // starts afresh.
    for (let remaining = count; ; ) {
      const operation = new MediaBatchOperation(remaining)
      // Read before the deletion starts, since the selection may have shrunk by the time it is
      // needed.
      const goesBeyondList = selection.count > selection.items.length
      // Not awaited here: the progress display gets the running work together with the operation
      // that both share.
      const work = deletion.deleteChosen(gallery, operation)
      const failure = await showBatchOperationProgress(feedback, bulkMediaActionTexts.deleting, operation, work)
      const { isCancelled, total, processed } = operation.status.value
      const isDone = !failure && !isCancelled
      // Obtained before the following requests but called after them. If it then returns false,
      // the failure appears as a message instead of a dialog.
      const isStillHere = feedback.rememberPlace()
      // Count the photos that are left. A failed request may have deleted some, and a successful one may have skipped
      // some.
      const counted = await deletion.countRemaining(gallery).catch(() => undefined)
      // If counting fails, the operation's own numbers must do: 30 processed of 50 leave 20, and a
      // completed run leaves 0.
      const left = counted ?? (isDone ? 0 : total - processed)
      if (left === 0) selection.end()
      // Another phone may have restored photos that aren't in the list.
      if (goesBeyondList || left > selection.count) await gallery.refresh()
      if (left === 0) return
      // Takes the higher of two figures: with a total of 50, 30 processed and 15 left, 35 are
      // gone. With 25 left it stays 30, and as 30 + 25 is more than 50, no retry is offered below.
      const deleted = Math.max(processed, total - left)
      // Stopping was the user's wish, so there is neither an error nor a retry, just the number
      // deleted so far.
      if (isCancelled) return feedback.showMessage(bulkMediaActionTexts.deletionStopped(deleted), { force: true })
      AppLogger.e('Continue deletion fails', failure)
      // Only after "select all" does `countRemaining` ask the server. Otherwise, it counts the selected photos.
      const isConfirmed = counted !== undefined && selection.chosen.value?.allUploadedUntil !== undefined
      // An unclear failure stops being unclear once the server has counted what is left.
      const isUnclear = failure?.kind === 'unclear' && !isConfirmed
      const media = selection.countMedia(left)
      const title = isUnclear ? bulkMediaActionTexts.maybeDeleted(media) : bulkMediaActionTexts.notDeleted(media)
      // The selection ends if another phone changes a group that the gallery filters by. If more photos match than
      // the user has agreed to delete, don't offer a retry: the next tap on "Delete" asks again, with the new number.
      if (!isStillHere() || !selection.chosen.value || deleted + left > total)
        return feedback.showMessage(`${title}.`, { type: 'error', force: true })
      const isWanted = await feedback.dialog(ConfirmationDialog, {
        title,
        message: isUnclear
          ? bulkMediaActionTexts.outcomeUnknown
          : bulkMediaActionTexts.stillInGallery(left, failure?.kind === 'unreachable'),
        action: commonTexts.actionTryAgain,
        decline: commonTexts.actionClose,
      })
      if (!isWanted) return
      // The dialog named this number, so the next round is held to what the user has just agreed
      // to.
      remaining = left
    }
  }

  /** Resolves to the number of photos to delete. If there are none or they can't be counted, the user learns it. */
  const countOrExplain = async (): Promise<number | undefined> => {
    try {
      // Narrows the selection as well as counting it, so later steps see only what can be deleted.
      const count = await feedback.whileLoading(signal => deletion.limitSelectionToDeletable(gallery, signal))
      if (count > 0) return count
      const { viewOnlyStay } = bulkMediaActionTexts
      // Tells apart two reasons for a count of 0: the photos exist but may only be viewed, or they
      // are gone.
      const areOnlyViewable = selection.chosen.value?.undeletable
      feedback.showMessage(areOnlyViewable ? viewOnlyStay : galleryErrorTexts.itemsMissing, { type: 'error' })
      gallery.outdate()
      selection.end()
    } catch (error) {
      const media = selection.countMedia()
      // Unlike a count of 0, a failed count keeps the selection, so the user can simply tap again.
      feedback.showFailure(error, `${bulkMediaActionTexts.notDeleted(media)}.`, { force: true })
    }
    return undefined
  }

  const askToDelete = async () => {
    // Read before the selection is narrowed, so that the analytics events reflect what the user
    // chose.
    const { isAll } = selection
    const leftOut = selection.deselectProtected('removePhoto')
    if (leftOut.length > 0) {
      // The outcome is ignored on purpose: the message about the photos left out has to appear
      // even if this request fails.
      await feedback.whileLoading(signal => deletion.limitSelectionToDeletable(gallery, signal)).catch(() => undefined)
      feedback.showMessage(bulkMediaActionTexts.galleryDeleteSharedCameraItem(leftOut))
      return
    }
    const event = isAll ? 'Gallery_Select All_Delete' : 'Gallery_Select Media_Delete'
    analytics.track(event)
    if (cloud.isDemoMode) {
      feedback.showMessage(commonTexts.notSupportedInDemoModeError)
      return
    }
    // Collected before `countOrExplain`, which may change or end the selection.
    const guids = selection.items.map(item => item.imageGuid).join()
    const count = await countOrExplain()
    if (count === undefined) return
    // Has to follow `countOrExplain`, which updates the selection that this is read from.
    const hasUndeletable = Boolean(selection.chosen.value?.undeletable)
    // Picks a function, not a text. It is called with the count below.
    const message = gatekeeper.isOn('deletedMedia')
      ? bulkMediaActionTexts.galleryDeleteConfirmMessageNew
      : bulkMediaActionTexts.galleryDeleteConfirmMessage
    const isWanted = await feedback.dialog(ConfirmationDialog, {
      title: bulkMediaActionTexts.galleryDeleteConfirmTitle(selection.countMedia(count)),
      message: hasUndeletable ? `${message(count)} ${bulkMediaActionTexts.viewOnlyStay}` : message(count),
      action: bulkMediaActionTexts.actionDelete,
      tone: 'danger',
    })
    // The answer is tracked before the deletion starts, so it is recorded however that ends. GUIDs
    // are sent only without "select all".
    if (!isWanted) analytics.track(`${event}_Cancel`)
    else if (isAll) analytics.track(`${event}_Delete`)
    else analytics.track(`${event}_Confirm`, { 'Image GUIDs': guids })
    if (isWanted) await deleteAll(count)
  }

  return { addFavorites, share, askToDelete }
}
