import { memo, type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, isVideoShownAsPhotoSeries } from '../../models/gallery/media_kind_and_quality'
import { isPanorama } from '../../models/gallery/panorama_parts_and_directions'
import { AnimatedImageWidget } from '../../widgets/states/animated_image_widget'
import { CenteredLoadingSpinner } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { useDisplayedNightPhotoVersion } from './media_action_buttons'
import { MediaBadges } from './media_badges'
import { defaultImageAspectRatio } from './media_gesture_rules'
import type { MediaGestures } from './media_gestures'
import { MediaImage } from './media_image'
import styles from './media_pager_item.module.css'
import { PanoramaThumbnailStrip, panoramaThumbnailStripHeight } from './panorama_strip'
import { PanoramaButton, PanoramaView, usePanoramaScroller } from './panorama_view'
import { canMediaHaveRecognizedAnimals, RecognitionBoxes } from './recognition_boxes'
import { VideoPlayer } from './video_player'

interface MediaPagerItemProps {
  readonly item: GalleryItemModel
  /** Position relative to the current page: -1 is the previous one, 1 the next. */
  readonly offset: number
  readonly gestures: MediaGestures
  readonly hasBoxes: boolean
  readonly isPortrait: boolean
  /** Called when the item's URLs have expired. */
  readonly onExpired: (item: GalleryItemModel) => void
}

const ratioTolerance = 0.02

/** Shows one photo or video at full size. The full-size image is loaded once the item is the current one. */
export const MediaPagerItem = memo(function MediaPagerItem(props: MediaPagerItemProps) {
  const { item, offset, gestures } = props
  const isCurrent = offset === 0
  const [ratio, setRatio] = useState(defaultImageAspectRatio)
  useEffect(() => {
    if (isCurrent) gestures.setRatio(ratio)
  }, [isCurrent, ratio, gestures])
  // Due to rounding, two versions of an image may differ by a pixel. The layout must not change then.
  const onSize = (width: number, height: number) => {
    const measured = width / height
    if (measured > 0 && Number.isFinite(measured) && Math.abs(measured - ratio) > ratioTolerance) setRatio(measured)
  }
  const Content = isPanorama(item) ? Panorama : isVideo(item) ? Video : Photo
  return (
    <SlidingPage offset={offset}>
      <AboveFoot {...props}>
        <Content {...props} isCurrent={isCurrent} ratio={ratio} onSize={onSize} />
      </AboveFoot>
    </SlidingPage>
  )
})

/**
 * Moves the image up in portrait orientation if the buttons at the bottom would cover it. The buttons disappear if the
 * image is zoomed or the information is open, so the image moves back.
 */
function AboveFoot({
  item,
  offset,
  gestures,
  isPortrait,
  children,
}: MediaPagerItemProps & { readonly children: ReactNode }) {
  const isZoomed = useObservableValue(gestures.isZoomed)
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  return (
    <div
      className={styles.aboveFoot}
      style={{ '--strip': isPanorama(item) ? `${panoramaThumbnailStripHeight}px` : undefined }}
      data-whole={!isPortrait || (offset === 0 && (isZoomed || isRevealed))}
    >
      {children}
    </div>
  )
}

interface ContentProps extends MediaPagerItemProps {
  readonly isCurrent: boolean
  readonly ratio: number
  readonly onSize: (width: number, height: number) => void
}

function Photo(props: ContentProps) {
  const { item, isCurrent, hasBoxes, gestures, onSize, onExpired } = props
  const version = useDisplayedNightPhotoVersion(item)
  // Hide the frames around animals while the image is zoomed, since they would become thick lines.
  const isZoomed = useObservableValue(gestures.isZoomed)
  const [attempt, setAttempt] = useState(0)
  // If a later photo of a series doesn't load, the one before it stays visible.
  const picture = (part: number) => (
    <MediaImage
      key={attempt}
      {...{ item, part, version, isCurrent, onSize }}
      onExpired={() => onExpired(item)}
      onTryAgain={() => setAttempt(attempt + 1)}
    />
  )
  return (
    <Zoomable {...props}>
      {isVideoShownAsPhotoSeries(item) ? (
        <AnimatedImageWidget count={isCurrent ? item.imageUrls.length : 1} image={picture} isEndless />
      ) : (
        picture(0)
      )}
      {isCurrent && hasBoxes && !isZoomed && canMediaHaveRecognizedAnimals(item) && <RecognitionBoxes item={item} />}
      <Badges item={item} gestures={gestures} />
    </Zoomable>
  )
}

function Video(props: ContentProps) {
  const { item, isCurrent, ratio, gestures, onSize, onExpired } = props
  return (
    <>
      <Zoomable {...props}>
        <MediaImage {...{ item, isCurrent, onSize }} onExpired={() => onExpired(item)} />
      </Zoomable>
      {isCurrent && <VideoPlayer item={item} ratio={ratio} onSize={onSize} gestures={gestures} />}
    </>
  )
}

/**
 * A panorama, which shows one part at a time. In portrait orientation, the user turns it with a strip of small images.
 * In landscape orientation, a button opens the whole panorama on its own page.
 */
function Panorama(props: ContentProps) {
  const { item, isCurrent, isPortrait, hasBoxes, gestures, onSize, onExpired } = props
  const scroller = usePanoramaScroller(item, isCurrent)
  const isZoomed = useObservableValue(gestures.isZoomed)
  useLayoutEffect(() => {
    if (isCurrent) return gestures.reserveFooter(panoramaThumbnailStripHeight)
  }, [isCurrent, gestures])
  const picture = (
    <Zoomable {...props}>
      <PanoramaView
        {...{ item, scroller, isCurrent, onSize }}
        hasBoxes={hasBoxes && !isZoomed}
        onExpired={() => onExpired(item)}
      />
      <Badges item={item} gestures={gestures} />
    </Zoomable>
  )
  return (
    <>
      {picture}
      {isPortrait && <PanoramaThumbnailStrip item={item} scroller={scroller} isHidden={isCurrent && isZoomed} />}
      {!isPortrait && isCurrent && !isZoomed && <PanoramaButton item={item} />}
    </>
  )
}

function Zoomable({ item, isCurrent, ratio, gestures, children }: ContentProps & { readonly children: ReactNode }) {
  return (
    <div
      className={styles.zoomable}
      style={{ '--ratio': ratio }}
      ref={isCurrent ? gestures.refs.picture : undefined}
      {...getTestIdAttributes('mediaDetails_media', { value: item.imageGuid })}
    >
      <div className={styles.media}>{children}</div>
    </div>
  )
}

/** Shown after the last item while more items are loading. */
export function LoadingMoreMediaSpinner({ offset }: { offset: number }) {
  return (
    <SlidingPage offset={offset}>
      <div className={styles.waiting} {...getTestIdAttributes('mediaDetails_waiting')}>
        <CenteredLoadingSpinner />
      </div>
    </SlidingPage>
  )
}

function SlidingPage({ offset, children }: { offset: number; children: ReactNode }) {
  return (
    <div className={styles.page} style={{ transform: `translateX(${offset * 100}%)` }} aria-hidden={offset !== 0}>
      {children}
    </div>
  )
}

/**
 * Badges for the item's special properties. They are hidden while the information panel is open, since the panel
 * contains them, too.
 */
function Badges({ item, gestures }: { item: GalleryItemModel; gestures: MediaGestures }) {
  const isRevealed = useObservableValue(gestures.isInformationOpen)
  return isRevealed ? null : <MediaBadges item={item} className={styles.badges} />
}
