/*
 * Renders the picture of a gallery item as a stack of up to three images: a preview, the full-size
 * photo and a recolored version. Each layer has its own network load, and the states of these
 * loads decide what is drawn, including the spinner, the notice and the error message with a retry
 * button. Full-size and recolored loads start when the item first becomes current and are kept
 * afterwards. Retrying works by remounting: a counter in the outer component is the key of the
 * inner one, which holds the rest of the state.
 */
import { type SyntheticEvent, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { useDependency } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { ImageObjectUrlCache } from '../../media/image_object_url_cache'
import { cacheKey } from '../../media/media_host'
import type { RequestPriority } from '../../media/request_priority'
import { useNetworkImage } from '../../media/use_network_image'
import { type ColorizationType, getColorizedPhotoUrl } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, isVideoShownAsPhotoSeries } from '../../models/gallery/media_kind_and_quality'
import { getMediaKindName } from '../../models/gallery/media_kind_texts'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import { CenteredLoadingSpinner } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { getFullSizePhotoUrl, getPreviewImageUrls } from './image_urls'
import { mediaDetailsTexts as texts } from './media_details_texts'
import styles from './media_pager_item.module.css'

interface MediaImageProps {
  readonly item: GalleryItemModel
  /** For a panorama or series, the index of the part to show. */
  readonly part?: number
  /**
   * Defaults to 'none'. The recolored image is an extra layer, so the normal photo stays visible
   * if it fails.
   */
  readonly version?: ColorizationType
  readonly group?: RequestPriority['group']
  /**
   * Only the first change to true matters here. Changing back to false doesn't unload the
   * full-size image.
   */
  readonly isCurrent: boolean
  /**
   * Receives the natural size in pixels. It can be called for the preview and again for the
   * full-size image, so the two ratios may differ slightly.
   */
  readonly onSize?: ((width: number, height: number) => void) | undefined
  /**
   * Passed to the full-size and recolored loads, but not to the preview's.
   */
  readonly onExpired: () => void
  /** Shown if the server doesn't have the image yet. */
  readonly missing?: Missing | undefined
  /**
   * Called when the user taps "try again", to reload several images together. Without this callback, each image is
   * reloaded separately.
   */
  readonly onTryAgain?: () => void
}

interface Missing {
  readonly text: string
  readonly label: string
  readonly onTap: () => void
}

/**
 * Shows the small image at once, and the full-size one on top as soon as it is loaded. A video has only the small one.
 */
export function MediaImage(props: MediaImageProps) {
  const [attempt, setAttempt] = useState(0)
  // The props come last, so a caller's `onTryAgain` replaces the local one. The caller then has to
  // change the key itself, as the photo page does for a whole series.
  return <Attempt key={attempt} onTryAgain={() => setAttempt(attempt + 1)} {...props} />
}

function Attempt(props: MediaImageProps & Required<Pick<MediaImageProps, 'onTryAgain'>>) {
  const { item, part = 0, version = 'none', group = 'mediaDetails' } = props
  const { isCurrent, onSize, onExpired, onTryAgain } = props
  const [wasCurrent, setWasCurrent] = useState(isCurrent)
  // Setting state while rendering makes React render again at once, before the children. The check
  // of `wasCurrent` prevents an endless loop.
  if (isCurrent && !wasCurrent) setWasCurrent(true)
  const loadsFullSize = wasCurrent && !isVideo(item)
  // Hooks must run on every render, so the URL is conditional instead of the call.
  const fullSizeUrl = loadsFullSize ? toFullImageUrl(getFullSizePhotoUrl(item, part)) : ''
  const urls = useDependency(ImageObjectUrlCache)
  const smaller = getPreviewImageUrls(item, part).map(toFullImageUrl)
  // Choose the small version only once: changing it later would only cause flickering.
  const [cachedIndex] = useState(() => smaller.findIndex(url => urls.has(cacheKey(url))))
  // If no preview is cached, the index is -1, `smaller[-1]` is undefined, and the first URL is
  // used. With an index of 2, the third is used.
  const small = useNetworkImage(smaller[cachedIndex] ?? smaller[0] ?? '', { group, order: 1 })
  const fullSize = useNetworkImage(fullSizeUrl, { group, order: 0 }, onExpired)
  const coloredUrl = loadsFullSize ? toFullImageUrl(getColorizedPhotoUrl(item, version, part)) : ''
  const colored = useNetworkImage(coloredUrl, { group, order: 1 }, onExpired)
  const measure = ({ currentTarget: { naturalWidth, naturalHeight } }: SyntheticEvent<HTMLImageElement>) =>
    onSize?.(naturalWidth, naturalHeight)

  const hasSmall = small.status === 'shown'
  // Another image of the same series is below this one. It has the description, and reports failures.
  const isAboveAnother = part > 0 && isVideoShownAsPhotoSeries(item)
  // Stays false for videos, because they never load a full-size image here.
  const isFailed = loadsFullSize && fullSize.status === 'failed' && !isAboveAnother
  const failure = { text: texts.photoFailed, label: commonTexts.actionTryAgain, onTap: onTryAgain }
  // The caller's message takes precedence. If the full-size image fails while a preview is
  // visible, this stays undefined and the small notice appears instead. Without a preview, the
  // failure message takes its place.
  const missing = props.missing ?? (isFailed && !hasSmall ? failure : undefined)
  const hasNoColors = coloredUrl !== '' && colored.status === 'failed'
  return (
    <>
      {hasSmall && (
        <img
          className={styles.picture}
          src={small.url}
          alt=""
          data-fresh={small.isFresh}
          decoding="sync"
          draggable={false}
          onLoad={measure}
          onError={small.onBroken}
        />
      )}
      {loadsFullSize && fullSize.status === 'shown' && (
        <img
          className={styles.picture}
          src={fullSize.url}
          alt={isAboveAnother ? '' : describe(item)}
          decoding="async"
          draggable={false}
          onLoad={measure}
          onError={fullSize.onBroken}
        />
      )}
      {colored.status === 'shown' && (
        <img
          className={styles.picture}
          src={colored.url}
          alt=""
          data-fresh={colored.isFresh}
          decoding="async"
          draggable={false}
          onError={colored.onBroken}
          {...getTestIdAttributes('mediaDetails_colored', { value: version })}
        />
      )}
      {loadsFullSize && (fullSize.status === 'loading' || colored.status === 'loading') && (
        <div className={hasSmall ? styles.sharpening : styles.waiting}>
          <CenteredLoadingSpinner />
        </div>
      )}
      {(isFailed || hasNoColors) && !missing && !isAboveAnother && (
        <span className={`${styles.notice} ${text.labelMedium}`}>
          {isFailed ? texts.previewOnly : texts.colorsFailed}
          <Button onClick={onTryAgain}>{commonTexts.actionTryAgain}</Button>
        </span>
      )}
      {missing && (
        <div className={styles.missing}>
          {missing.text}
          <Button look="outlined" onClick={missing.onTap}>
            {missing.label}
          </Button>
        </div>
      )}
    </>
  )
}

function describe(item: GalleryItemModel): string {
  const camera = item.device?.name ?? item.deviceName
  // Without a camera name, the description is only the kind of media.
  return camera ? texts.takenBy(getMediaKindName(item), camera) : getMediaKindName(item)
}
