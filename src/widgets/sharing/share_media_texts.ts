import { formatPhotoAndVideoCount, type PhotoAndVideoCount } from '../../domain/gallery/photo_and_video_count'
import { defineTexts } from '../../kernel/texts'

const nameMedia = (chosen: PhotoAndVideoCount) =>
  chosen.count > 1 ? formatPhotoAndVideoCount(chosen) : chosen.videos ? 'video' : 'photo'
const isOrAre = ({ count }: PhotoAndVideoCount) => (count === 1 ? 'is' : 'are')

export const shareMediaTexts = defineTexts({
  preparing: (chosen: PhotoAndVideoCount) => `Getting your ${nameMedia(chosen)}`,
  sharingError: 'Sharing didn’t work: not everything could be loaded. Try again.',
  sharingLimit: (most: number) => `You can share up to ${most} photos at once.`,
  readyTitle: (chosen: PhotoAndVideoCount) => `Your ${nameMedia(chosen)} ${isOrAre(chosen)} ready`,
  readyMessage: 'Choose where to send them.',
  readyMessageOne: 'Choose where to send it.',
  actionShare: 'Share',
  saveTitle: { photo: 'Save this photo?', video: 'Save this video?', file: 'Save these files?' },
  saveMessage: 'Not on your phone yet.',
  actionDontSave: 'Don’t save',
  actionSave: 'Save',
  sharingUnsupported: 'This app can’t share photos on your phone.',
  saved: (chosen: PhotoAndVideoCount) =>
    `Sharing didn’t work. Your ${nameMedia(chosen)} ${isOrAre(chosen)} in your downloads instead.`,
})
