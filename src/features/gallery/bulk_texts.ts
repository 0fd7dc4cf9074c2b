import type { MediaCount } from '../../domain/gallery/gallery_selection'
import { defineTexts } from '../../kernel/texts'
import { groupThousands } from '../../utils/text'

const plural = (count: number, one: string) => `${groupThousands(count)}\u00a0${count === 1 ? one : `${one}s`}`

/** Returns a text such as "3 photos and 1 video". */
export function formatPhotoAndVideoCount({ count, videos }: MediaCount): string {
  if (videos === undefined) return count === 1 ? '1 photo or video' : `${groupThousands(count)} photos and videos`
  const photos = count - videos
  return [photos > 0 && plural(photos, 'photo'), videos > 0 && plural(videos, 'video')].filter(Boolean).join(' and ')
}

const wasOrWere = ({ count }: MediaCount) => (count === 1 ? 'wasn’t' : 'weren’t')
export const notDeletedText = (left: MediaCount): string =>
  `${formatPhotoAndVideoCount(left)} ${wasOrWere(left)} deleted`
export const notRestoredText = (left: MediaCount): string =>
  `${formatPhotoAndVideoCount(left)} ${wasOrWere(left)} restored`

export const getTryAgainMessage = (isOffline: boolean): string =>
  isOffline ? 'Try again when you have a connection.' : 'Try again in a moment.'

/** Lists the names of cameras for a message. More than two are just counted, since their names would make it too long. */
export const formatSharedCameraNames = (names: readonly string[]): string =>
  names.length > 2 ? `${names.length} shared cameras` : names.join(' and ')

/** Texts for actions on many photos at once. */
export const bulkTexts = defineTexts({
  counter: (done: number, total: number) => `${groupThousands(done)} of ${groupThousands(total)}`,
  galleryProcessingMessage: 'Keep the app open until it’s done.',
  stopping: 'Stopping after this step…',
  actionStop: 'Stop',

  galleryDeleteConfirmTitle: (chosen: MediaCount) => `Delete ${formatPhotoAndVideoCount(chosen)}?`,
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
  deleting: 'Deleting',
  notDeleted: notDeletedText,
  stillInGallery: (count: number, isOffline: boolean) =>
    `${count === 1 ? 'It’s' : 'They’re'} still in your gallery, and still selected. ${getTryAgainMessage(isOffline)}`,
  deletionStopped: (count: number) => `Stopped. ${groupThousands(count)} deleted.`,
  galleryDeleteSharedCameraItem: (cameras: readonly string[]) =>
    `Photos from ${formatSharedCameraNames(cameras)} aren’t selected anymore. Only the owner can delete them.`,
})
