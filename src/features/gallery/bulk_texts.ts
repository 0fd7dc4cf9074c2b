import { defineTexts } from '../../kernel/texts'
import { groupThousands } from '../../utils/text'

export const photos = (count: number) => (count === 1 ? '1 photo' : `${groupThousands(count)} photos`)

export const tryAgain = (isOffline: boolean): string =>
  isOffline ? 'Try again when you have a connection.' : 'Try again in a moment.'

/** More than two would fill the message. */
export const cameraNames = (names: readonly string[]): string =>
  names.length > 2 ? `${names.length} shared cameras` : names.join(' and ')

/** What is said while something is done to many photos at once. */
export const bulkTexts = defineTexts({
  counter: (done: number, total: number) => `${groupThousands(done)} of ${groupThousands(total)}`,
  galleryProcessingMessage: 'Keep the app open until it’s done.',
  stopping: 'Stopping after this step…',
  actionStop: 'Stop',

  galleryDeleteConfirmTitle: (count: number) => `Delete ${photos(count)}?`,
  galleryDeleteConfirmMessage: (count: number) =>
    count === 1
      ? 'It’ll be gone from your gallery, for everyone who sees this camera.'
      : 'They’ll be gone from your gallery, for everyone who sees these cameras.',
  galleryDeleteConfirmMessageNew: (count: number) =>
    count === 1
      ? 'It moves to Deleted photos. You can bring it back from there for a while.'
      : 'They move to Deleted photos. You can bring them back from there for a while.',
  sharedStay: 'Photos from shared cameras stay.',
  actionDelete: 'Delete',
  deleting: 'Deleting photos',
  notDeleted: (count: number) => (count === 1 ? '1 photo wasn’t deleted' : `${photos(count)} weren’t deleted`),
  stillInGallery: (count: number, isOffline: boolean) =>
    `${count === 1 ? 'It’s' : 'They’re'} still in your gallery, and still selected. ${tryAgain(isOffline)}`,
  deletionStopped: (count: number) => `Stopped. ${photos(count)} deleted.`,
  galleryDeleteSharedCameraItem: (cameras: readonly string[]) =>
    `Photos of ${cameraNames(cameras)} aren’t selected any more. Only the owner can delete them.`,
})
