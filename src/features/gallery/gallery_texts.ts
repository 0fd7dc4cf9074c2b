/*
 * Supplies the wording that the gallery's screens show, as one object built by `defineTexts`.
 * Fixed wording is a plain string, while wording that depends on numbers or camera names is a
 * function that puts the sentence together when it's called. These functions only format what they
 * receive, so limits and counts have to be worked out by the caller.
 */
import { formatPhotoAndVideoCount, type PhotoAndVideoCount } from '../../domain/gallery/photo_and_video_count'
import { defineTexts } from '../../kernel/texts'
import { addThousandsSeparators } from '../../utils/text'
import { formatSharedCameraNames } from './bulk_media_action_texts'

export const galleryTexts = defineTexts({
  galleryNewMediaAvailable: 'New photos are here',
  galleryTapToRefresh: 'Tap “Gallery” again to go to the top.',

  gallery: 'Gallery',
  // The gallery's app bar splits the result at the first space and puts the two parts into
  // separate elements, so the number has to come first. It passes `videos` only if that is 0 or
  // equal to `count`, and undefined for a mixture or an unknown share.
  mediaCount: (count: number, videos?: number) => formatPhotoAndVideoCount({ count, videos }),
  sizes: { small: 'Small photos', medium: 'Medium photos', large: 'Large photos' },
  sizeChoice: 'Size of the photos',

  galleryError: 'The photos didn’t load',
  galleryErrorHint: 'No answer came. Try again in a moment.',
  galleryRefreshError: 'New photos didn’t load.',
  galleryRestError: 'The other photos didn’t load.',
  galleryLoadMoreError: 'Older photos didn’t load.',
  emptyTitle: 'No photos',
  emptyHint: 'They show up here when a camera sees something.',
  pickPhoto: 'Choose a photo',
  notPickable: 'Its photo hasn’t come yet. Choose another one.',
  addTags: 'Add tags',
  taggingNeedsFewer: 'Not all of these photos are loaded yet. Select fewer to tag them.',
  taggingLimit: (most: number) => `You can tag up to ${most} photos at once.`,
  taggingNotAllowed: (cameras: readonly string[]) =>
    `Photos from ${formatSharedCameraNames(cameras)} aren’t selected anymore. You can view them, but not tag them.`,
  // The verb depends on `count` alone: 1 gives “has”, while 0 and 2 give “have”.
  tagsAdded: (tagged: PhotoAndVideoCount) =>
    `${formatPhotoAndVideoCount(tagged)} ${tagged.count === 1 ? 'has' : 'have'} new tags.`,
  addTagsError: 'The tags weren’t saved',
  addTagsErrorHint: 'Your photos are still selected. Try again in a moment.',
  filter: 'Filter',
  nothingFoundTitle: 'No photos match',
  nothingFoundHint: 'Change the filter, or reset it.',
  clearFilter: 'Reset',

  isOnDemand: 'on demand',
  isNew: 'new',
  isFavorite: 'favorite',
  addFavorite: 'Add to favorites',
  removeFavorite: 'Remove from favorites',
  galleryNewImageBubble: 'New photos',
  more: 'More',
  galleryMenuDeletedMedia: 'Deleted photos',
  select: 'Select photos',
  selectedCount: addThousandsSeparators,
  // Starts in the middle of a phrase, so it needs a number in front of it. `selected` is complete
  // by itself: 5 and 20 give “5 of 20 selected”.
  selectedOf: (total: number) => `of ${addThousandsSeparators(total)}`,
  selected: (count: number, total: number) =>
    `${addThousandsSeparators(count)} of ${addThousandsSeparators(total)} selected`,
  endSelection: 'Stop selecting',
  gallerySelectAll: 'All',
  share: 'Share',
  delete: 'Delete',
  galleryFavoritesLimit: (most: number) => `You can add up to ${most} photos to your favorites at once.`,
  // A single item is confirmed without a number. Other counts are inserted without thousands
  // separators.
  galleryFavoriteAddedMessage: (count: number) =>
    count === 1 ? 'Added to your favorites' : `${count} added to your favorites`,
  alreadyFavorites: 'Already in your favorites',
  galleryAddToFavoriteSharedCameraItem: 'Photos from cameras you can only view weren’t added.',
  sharingNeedsFewer: 'That’s too many to share at once. Select up to 10 photos.',
  mark4K: '4K',
  markHd: 'HD',
  mark180: '180°',
  mark360: '360°',
})
