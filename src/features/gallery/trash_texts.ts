import type { MediaCount } from '../../domain/gallery/gallery_selection'
import { defineTexts } from '../../kernel/texts'
import { groupThousands } from '../../utils/text'
import { formatPhotoAndVideoCount, getTryAgainMessage, notDeletedText, notRestoredText } from './bulk_texts'

export const trashTexts = defineTexts({
  deletedMediaPageTitle: 'Deleted photos',
  deletedMediaRetentionBanner: 'Photos stay here for a while. Then they’re gone for good.',
  failed: 'Your deleted photos didn’t load',
  emptyTitle: 'Nothing deleted',
  emptyHint: 'Photos you delete stay here for a while.',

  actionRestore: 'Restore',
  deletedMediaRestoreTitle: (chosen: MediaCount) => `Restore ${formatPhotoAndVideoCount(chosen)}?`,
  deletedMediaRestoreMessage: (count: number) =>
    count === 1 ? 'It goes back to its place in your gallery.' : 'They go back to their place in your gallery.',
  restoring: 'Restoring',
  restored: (chosen: MediaCount) => `${formatPhotoAndVideoCount(chosen)} restored.`,
  notRestored: notRestoredText,

  actionRemove: 'Delete for good',
  deletedMediaRemoveTitle: (chosen: MediaCount) => `Delete ${formatPhotoAndVideoCount(chosen)} for good?`,
  deletedMediaRemoveMessage: (count: number) => `Nobody can bring ${count === 1 ? 'it' : 'them'} back after that.`,
  removing: 'Deleting',
  removed: (chosen: MediaCount) => `${formatPhotoAndVideoCount(chosen)} deleted for good.`,
  notRemoved: notDeletedText,

  stillHere: (count: number, isOffline: boolean) =>
    `${count === 1 ? 'It’s' : 'They’re'} still here, and still selected. ${getTryAgainMessage(isOffline)}`,
  deletedMediaNotFound: 'These photos are already gone.',
  stopped: (done: number) => `Stopped after ${groupThousands(done)}.`,
})
