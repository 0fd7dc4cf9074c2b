/*
 * Holds the wording of the trash, from the page itself to the questions before an action and the
 * messages after it. Texts that depend on a count or on camera names are functions, the others
 * plain strings. Messages for media that weren't changed, or only maybe, come from the texts
 * shared by bulk actions. `TrashBloc` uses `deletedMediaNotFound` as well, as the explanation in
 * an error.
 */
import { formatPhotoAndVideoCount, type PhotoAndVideoCount } from '../../domain/gallery/photo_and_video_count'
import { defineTexts } from '../../kernel/texts'
import { addThousandsSeparators } from '../../utils/text'
import {
  formatSharedCameraNames,
  getMediaMaybeDeletedMessage,
  getMediaMaybeRestoredMessage,
  getMediaNotDeletedMessage,
  getMediaNotRestoredMessage,
  getTryAgainMessage,
} from './bulk_media_action_texts'

export const trashTexts = defineTexts({
  deletedMediaPageTitle: 'Deleted photos',
  deletedMediaRetentionBanner: 'Photos stay here for a while. Then they’re gone for good.',
  failed: 'Your deleted photos didn’t load',
  emptyTitle: 'Nothing here',
  emptyHint: 'Photos you delete show up here.',

  actionRestore: 'Restore',
  deletedMediaRestoreTitle: (chosen: PhotoAndVideoCount) => `Restore ${formatPhotoAndVideoCount(chosen)}?`,
  // The count only picks the pronoun and isn't shown: 1 gives “It goes back”, 2 gives “They go
  // back”.
  deletedMediaRestoreMessage: (count: number) =>
    count === 1 ? 'It goes back to its place in your gallery.' : 'They go back to their place in your gallery.',
  restoring: 'Restoring',
  restored: (chosen: PhotoAndVideoCount) => `${formatPhotoAndVideoCount(chosen)} restored.`,
  notRestored: getMediaNotRestoredMessage,
  maybeRestored: getMediaMaybeRestoredMessage,

  actionRemove: 'Delete for good',
  deletedMediaRemoveTitle: (chosen: PhotoAndVideoCount) => `Delete ${formatPhotoAndVideoCount(chosen)} for good?`,
  deletedMediaRemoveMessage: (count: number) => `Nobody can bring ${count === 1 ? 'it' : 'them'} back after that.`,
  removing: 'Deleting',
  removed: (chosen: PhotoAndVideoCount) => `${formatPhotoAndVideoCount(chosen)} deleted for good.`,
  notRemoved: getMediaNotDeletedMessage,
  maybeRemoved: getMediaMaybeDeletedMessage,

  // “Still selected” relies on `TrashBloc` taking only finished batches out of the list, so media
  // that failed remain there. The ending depends on whether the device is offline.
  stillHere: (count: number, isOffline: boolean) =>
    `${count === 1 ? 'It’s' : 'They’re'} still here, and still selected. ${getTryAgainMessage(isOffline)}`,
  // Fits the camera names that `TrashBloc.deselectProtected` returns.
  protectedLeftOut: (cameras: readonly string[]) =>
    `Photos from ${formatSharedCameraNames(cameras)} aren’t selected anymore. You can view them, but not change them.`,
  notCounted: 'The app couldn’t check your deleted photos. Try again.',
  deletedMediaNotFound: 'These photos aren’t in Deleted photos anymore.',
  stopped: (done: number) => `Stopped after ${addThousandsSeparators(done)}.`,
})
