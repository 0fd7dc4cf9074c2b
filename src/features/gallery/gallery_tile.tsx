/*
 * Renders one gallery item as a button with its picture or pictures, a dot if it's new, marks for
 * its properties and, in selection mode, a check mark. `tilePictures` decides which URLs are shown
 * and in what order, and more than one URL turns the tile into a slideshow. `describe` puts the
 * same facts into words for screen readers, since the images have an empty `alt`. The tile keeps
 * no state: taps and expired URLs are reported to the parent through callbacks, which receive the
 * item. Because the component is memoized, it renders again only if a prop changes.
 */
import { Check, Heart, Play, Pointer, Video } from 'lucide-react'
import { memo } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import { hasPermission } from '../../models/camera/device_access_rights'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { hasHqImage, isHqShown, isVideo } from '../../models/gallery/media_kind_and_quality'
import { getMediaKindName } from '../../models/gallery/media_kind_texts'
import { displayUrls, previewUrls } from '../../models/gallery/media_url'
import { isPanorama, segmentOffsetForZone } from '../../models/gallery/panorama_parts_and_directions'
import { parseCameraLocal } from '../../utils/camera_time'
import { formatCaptureDateTime } from '../../utils/date_formats'
import { toFullImageUrl } from '../../utils/full_image_url'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { AnimatedImageWidget } from '../../widgets/states/animated_image_widget'
import { galleryTexts } from './gallery_texts'
import styles from './gallery_tile.module.css'
import { PanoramaSlideshow } from './panorama_slideshow'
import type { GalleryViewMode } from './tile_sizes'

interface GalleryTileProps {
  readonly item: GalleryItemModel
  /** The position of the item in the gallery, counted from 1. Used by end-to-end tests. */
  readonly index: number
  readonly mode: GalleryViewMode
  readonly isNew: boolean
  /** Whether the item is selected. Undefined outside of selection mode. */
  readonly isChosen: boolean | undefined
  /**
   * A new function on each render would defeat `memo`. The gallery view therefore gets its
   * handlers from `useCallback`.
   */
  readonly onOpen: (item: GalleryItemModel) => void
  /**
   * If undefined, the tile has no favorite button. The gallery view leaves it out during
   * selection, when picking a photo, for cached lists, and until the cameras are known.
   */
  readonly onFavorite: ((item: GalleryItemModel) => void) | undefined
  /** Called when the image's URL has expired. */
  readonly onExpired: (item: GalleryItemModel) => void
}

/** One photo, video or panorama in the grid. */
export const GalleryTile = memo(function GalleryTile(props: GalleryTileProps) {
  const { item, index, mode, isNew, isChosen, onOpen, onFavorite, onExpired } = props
  const isLarge = mode === 'large'
  // Both lists are needed at every size: small tiles fall back to the photo, large ones to the
  // thumbnail.
  const photos = tilePictures(item, false)
  const thumbnails = tilePictures(item, true)
  const pictures = isLarge ? photos : thumbnails
  // `Date.parse` returns NaN for a missing or unreadable time. `|| 0` turns that into a number, so
  // that the loading order stays comparable.
  const order = Date.parse(item.createdDateTime ?? '') || 0
  const sourceOf = (url = '') => toFullImageUrl(url)
  // The small image, shown if the large one can't be loaded. Without a connection, the small image may still be in the
  // cache.
  const small = isLarge && thumbnails[0] !== photos[0] ? thumbnails[0] : undefined
  const fallback = small && (
    <MockableImageWidget source={sourceOf(small)} alt="" priority={{ group: 'gallery', order }} />
  )
  // Renders the picture at an index of `pictures`. Only the first one loads with the priority of
  // the gallery; the later ones of a slideshow count as prefetching. If a later one fails, an
  // empty element takes its place, because the fallback shows the first picture.
  const picture = (at: number) => (
    <MockableImageWidget
      source={sourceOf(pictures[at])}
      sourceIfMissing={sourceOf(photos[at])}
      alt=""
      fit={isLarge ? 'cover' : 'small'}
      priority={{ group: at === 0 ? 'gallery' : 'prefetch', order }}
      failed={at === 0 ? fallback : <span />}
      onImageExpired={() => onExpired(item)}
    />
  )
  const AnimatedImages = isPanorama(item) ? PanoramaSlideshow : AnimatedImageWidget
  // An item without a device isn't restricted here. With a device, the user needs the right to
  // mark its photos as favorites.
  const mayFavorite = !item.device || hasPermission(item.device, 'favoritePhoto')
  // Outside of selection mode, `isChosen` is undefined, so React omits `data-chosen` and
  // `aria-pressed`. With false, both are present, which tells an unselected tile from one that
  // can't be selected now. The favorite button is a sibling of the large button, since HTML
  // doesn't allow a button inside another.
  return (
    <div
      className={styles.tile}
      data-size={mode}
      data-guid={item.imageGuid}
      data-chosen={isChosen}
      {...getTestIdAttributes('gallery_page_media_item', { value: `id=${item.imageGuid}` })}
    >
      <button
        type="button"
        className={styles.open}
        aria-label={describe(item, isNew)}
        aria-pressed={isChosen}
        onClick={() => onOpen(item)}
        {...getTestIdAttributes('gallery_page_media_item_index', { value: String(index) })}
      >
        {pictures.length > 1 ? <AnimatedImages count={pictures.length} image={picture} /> : picture(0)}
        {isNew && (
          <span
            className={styles.new}
            {...getTestIdAttributes('gallery_page_new_media_indicator', { value: 'true' })}
          />
        )}
        <Marks item={item} hasHeart={!isLarge} />
        {isChosen !== undefined && <span className={styles.choice}>{isChosen && <Icon of={Check} size={16} />}</span>}
      </button>
      {isLarge && onFavorite && mayFavorite && (
        <button
          type="button"
          className={styles.favorite}
          aria-label={item.isFavorite ? galleryTexts.removeFavorite : galleryTexts.addFavorite}
          onClick={() => onFavorite(item)}
        >
          <Icon of={Heart} isFilled={item.isFavorite === true} />
        </button>
      )}
    </div>
  )
})

/** Icons for the kind and the properties of the item. */
function Marks({ item, hasHeart }: { item: GalleryItemModel; hasHeart: boolean }) {
  const { type, hqPhotoStatus } = item
  const is4K = isHqShown(item)
  // A still preview mark applies only while the item has no HQ photo: not requested, pending or
  // failed. Other states don't get it.
  const isPreview =
    type === 'animatedThumbnails' && ['notRequested', 'pending', 'failed'].includes(hqPhotoStatus) && !isVideo(item)
  // Conditions that aren't met leave false or undefined in the array, which `filter` removes. 4K
  // excludes HD, so an item never shows both.
  const marks = [
    hasHeart && item.isFavorite && <Icon key="favorite" of={Heart} size={14} isFilled />,
    isVideo(item) && <Mark key="play" name="gallery_video_playicon" icon={Play} isFilled />,
    isPreview && <Mark key="preview" name="video_icon" icon={Video} />,
    is4K && <Mark key="4K" name="gallery_photo_4K" label={galleryTexts.mark4K} />,
    !is4K && hasHqImage(item) && <Mark key="hd" name="gallery_photo_hd" label={galleryTexts.markHd} />,
    item.isOnDemand && <Mark key="ondemand" name="gallery_photo_ondemand" icon={Pointer} />,
    type === 'panoramic180' && <Mark key="180" name="gallery_photo_180" label={galleryTexts.mark180} />,
    type === 'panoramic360' && <Mark key="360" name="gallery_photo_360" label={galleryTexts.mark360} />,
  ].filter(Boolean)
  // Without marks, the result is false, for which React renders nothing, not even an empty
  // container.
  return marks.length > 0 && <span className={styles.marks}>{marks}</span>
}

interface MarkProps {
  readonly name: string
  readonly label?: string
  readonly icon?: IconComponent
  readonly isFilled?: boolean
}

/**
 * The icon takes precedence if there is also a label. `name` is only the test ID and isn't shown.
 */
function Mark({ name, label, icon, isFilled = false }: MarkProps) {
  return <span {...getTestIdAttributes(name)}>{icon ? <Icon of={icon} size={14} isFilled={isFilled} /> : label}</span>
}

/**
 * The URLs of the images that the tile shows one after the other. A panorama consists of photos in several
 * directions. The tile starts with the direction in which the camera has detected motion, since the animal is
 * probably visible there.
 */
function tilePictures(item: GalleryItemModel, useThumbnails: boolean): readonly string[] {
  // A video gets exactly one picture. `||` also skips empty strings, so the next source is tried.
  if (isVideo(item)) return [item.thumbnailUrls?.[0] || item.thumbnailUrl || (previewUrls(item)[0] ?? '')]
  if (item.type === 'animatedThumbnails') return displayUrls(item, { useThumbnails })
  // This has to come after the check for animated thumbnails, which would otherwise be cut to one
  // picture.
  if (!isPanorama(item)) return displayUrls(item, { useThumbnails }).slice(0, 1)
  // A direction without a thumbnail uses its full photo, so each index still stands for the same
  // direction.
  const parts = item.imageUrls.map((url, at) => (useThumbnails && item.thumbnailUrls?.[at]) || url)
  const first = segmentOffsetForZone(item)
  // Rotates the list: with four parts and `first` = 2, the order is 2, 3, 0, 1. Empty URLs are
  // removed only afterwards, because the offset counts positions in the full list.
  return [...parts.slice(first), ...parts.slice(0, first)].filter(url => url !== '')
}

/**
 * Builds the label of the tile's button. Unknown parts are dropped before joining, so no stray
 * commas remain. For example, the label of a new favorite ends in “new, favorite”.
 */
function describe(item: GalleryItemModel, isNew: boolean): string {
  const captureTime = parseCameraLocal(item.createdDateTime)
  const quality = isHqShown(item) ? galleryTexts.mark4K : hasHqImage(item) && galleryTexts.markHd
  const marks = [
    quality,
    item.isOnDemand && galleryTexts.isOnDemand,
    isNew && galleryTexts.isNew,
    item.isFavorite && galleryTexts.isFavorite,
  ]
  const words = [
    getMediaKindName(item),
    item.device?.name ?? item.deviceName,
    captureTime && formatCaptureDateTime(captureTime),
    ...marks,
  ]
  return words.filter(Boolean).join(', ')
}
