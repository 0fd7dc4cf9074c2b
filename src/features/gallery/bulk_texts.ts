import { defineTexts } from '../../kernel/texts'
import { groupThousands } from '../../utils/text'

const photos = (count: number) => (count === 1 ? '1 photo' : `${groupThousands(count)} photos`)

/** What is said while something is done to many photos at once. */
export const bulkTexts = defineTexts({
  counter: (done: number, total: number) => `${groupThousands(done)} of ${groupThousands(total)}`,
  galleryProcessingMessage: 'Keep the app open until it’s done.',
  stopping: 'Stopping after this step…',
  actionStop: 'Stop',

  galleryDeleteConfirmTitle: (count: number) => `Delete ${photos(count)}?`,
  galleryDeleteConfirmMessage: 'They’ll be gone from your gallery, for everyone who sees these cameras.',
  galleryDeleteConfirmMessageNew: 'They move to Deleted photos. You can bring them back from there for a while.',
  actionDelete: 'Delete',
  deleting: 'Deleting photos',
  notDeleted: (count: number) => (count === 1 ? '1 photo wasn’t deleted' : `${photos(count)} weren’t deleted`),
  stillInGallery: 'They’re still in your gallery, and still selected. Try again in a moment.',
  deletionStopped: (count: number) => `Stopped. ${photos(count)} deleted.`,
  galleryDeleteSharedCameraItem: (cameras: readonly string[]) =>
    `Take out the photos of ${cameras.join(' and ')}. Only the camera’s owner can delete them.`,
})
