import { defineTexts } from '../../kernel/texts'
import { groupThousands } from '../../utils/text'

export const galleryTexts = defineTexts({
  gallery: 'Gallery',
  mediaCount: (count: number) => (count === 1 ? '1 photo or video' : `${groupThousands(count)} photos and videos`),
  sizes: { small: 'Small pictures', medium: 'Medium pictures', large: 'Large pictures' },
  sizeChoice: 'Size of the pictures',

  galleryError: 'The photos didn’t load',
  galleryErrorHint: 'Check your signal, then try again.',
  galleryRefreshError: 'New photos didn’t load.',
  galleryLoadMoreError: 'Older photos didn’t load.',
  emptyTitle: 'No photos yet',
  emptyHint: 'As soon as a camera sees something, it shows up here.',

  photo: 'Photo',
  video: 'Video',
  panorama: 'Panorama',
  addFavorite: 'Add to favorites',
  removeFavorite: 'Remove from favorites',
  mark4K: '4K',
  markHd: 'HD',
  mark180: '180°',
  mark360: '360°',
})
