import { memo, type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { marked } from '../../kernel/labels'
import { useValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isSeries, isVideo } from '../../models/gallery/media_url'
import { isPanoramic } from '../../models/gallery/panorama'
import { AnimatedImageWidget } from '../../widgets/states/animated_image_widget'
import { LoadingView } from '../../widgets/states/state_views'
import { MediaBadges } from './media_badges'
import styles from './media_page.module.css'
import { MediaPicture } from './media_picture'
import { useVersion } from './media_tools'
import { PanoramaStrip, stripHeight } from './panorama_strip'
import { PanoramaButton, PanoramaView, usePanoramaTurn } from './panorama_view'
import { isSearched, RecognitionBoxes } from './recognition_boxes'
import type { Stage } from './stage'
import { usualRatio } from './stage_rules'
import { VideoPlayer } from './video_player'

interface MediaPageProps {
  readonly item: GalleryItemModel
  /** Relative to the current page. */
  readonly offset: number
  readonly stage: Stage
  readonly hasBoxes: boolean
  readonly isPortrait: boolean
  /** Called when the item's URLs have expired. */
  readonly onExpired: (item: GalleryItemModel) => void
}

const ratioTolerance = 0.02

/** One item of the list at full size. Neighbors of the current page load only their small images. */
export const MediaPage = memo(function MediaPage(props: MediaPageProps) {
  const { item, offset, stage } = props
  const isCurrent = offset === 0
  const [ratio, setRatio] = useState(usualRatio)
  useEffect(() => {
    if (isCurrent) stage.setRatio(ratio)
  }, [isCurrent, ratio, stage])
  // Due to rounding, two versions of an image may differ by a pixel. The layout must not change then.
  const onSize = (width: number, height: number) => {
    const measured = width / height
    if (measured > 0 && Number.isFinite(measured) && Math.abs(measured - ratio) > ratioTolerance) setRatio(measured)
  }
  const Content = isPanoramic(item) ? Panorama : isVideo(item) ? Video : Photo
  return (
    <SlidingPage offset={offset}>
      <AboveFoot {...props}>
        <Content {...props} isCurrent={isCurrent} ratio={ratio} onSize={onSize} />
      </AboveFoot>
    </SlidingPage>
  )
})

/**
 * Leaves space for the buttons in portrait orientation, which disappear if the image is zoomed or the information is open.
 */
function AboveFoot({ item, offset, stage, isPortrait, children }: MediaPageProps & { readonly children: ReactNode }) {
  const isZoomed = useValue(stage.isZoomed)
  const isRevealed = useValue(stage.isRevealed)
  return (
    <div
      className={styles.aboveFoot}
      style={{ '--strip': isPanoramic(item) ? `${stripHeight}px` : undefined }}
      data-whole={!isPortrait || (offset === 0 && (isZoomed || isRevealed))}
    >
      {children}
    </div>
  )
}

interface ContentProps extends MediaPageProps {
  readonly isCurrent: boolean
  readonly ratio: number
  readonly onSize: (width: number, height: number) => void
}

function Photo(props: ContentProps) {
  const { item, isCurrent, hasBoxes, stage, onSize, onExpired } = props
  const version = useVersion(item)
  // In a zoomed image, the frames around animals would be thick lines.
  const isZoomed = useValue(stage.isZoomed)
  const picture = (part: number) => (
    <MediaPicture {...{ item, part, version, isCurrent, onSize }} onExpired={() => onExpired(item)} />
  )
  return (
    <Zoomable {...props}>
      {isSeries(item) ? (
        <AnimatedImageWidget count={isCurrent ? item.imageUrls.length : 1} image={picture} isEndless />
      ) : (
        picture(0)
      )}
      {isCurrent && hasBoxes && !isZoomed && isSearched(item) && <RecognitionBoxes item={item} />}
      <Badges item={item} stage={stage} />
    </Zoomable>
  )
}

function Video(props: ContentProps) {
  const { item, isCurrent, ratio, stage, onSize, onExpired } = props
  return (
    <>
      <Zoomable {...props}>
        <MediaPicture {...{ item, isCurrent, onSize }} onExpired={() => onExpired(item)} />
      </Zoomable>
      {isCurrent && <VideoPlayer item={item} ratio={ratio} onSize={onSize} stage={stage} />}
    </>
  )
}

/** In portrait orientation, a strip turns the panorama. In landscape orientation, a button opens it on a page of its own. */
function Panorama(props: ContentProps) {
  const { item, isCurrent, isPortrait, hasBoxes, stage, onSize, onExpired } = props
  const turn = usePanoramaTurn(item, isCurrent)
  const isZoomed = useValue(stage.isZoomed)
  useLayoutEffect(() => {
    if (isCurrent) return stage.keepFoot(stripHeight)
  }, [isCurrent, stage])
  const picture = (
    <Zoomable {...props}>
      <PanoramaView
        {...{ item, turn, isCurrent, onSize }}
        hasBoxes={hasBoxes && !isZoomed}
        onExpired={() => onExpired(item)}
      />
      <Badges item={item} stage={stage} />
    </Zoomable>
  )
  return (
    <>
      {picture}
      {isPortrait && <PanoramaStrip item={item} turn={turn} isHidden={isCurrent && isZoomed} />}
      {!isPortrait && isCurrent && !isZoomed && <PanoramaButton item={item} />}
    </>
  )
}

function Zoomable({ item, isCurrent, ratio, stage, children }: ContentProps & { readonly children: ReactNode }) {
  return (
    <div
      className={styles.zoomable}
      style={{ '--ratio': ratio }}
      ref={isCurrent ? stage.refs.picture : undefined}
      {...marked('mediaDetails_media', { value: item.imageGuid })}
    >
      <div className={styles.media}>{children}</div>
    </div>
  )
}

/** The page after the last item while more are loading. */
export function WaitingPage({ offset }: { offset: number }) {
  return (
    <SlidingPage offset={offset}>
      <div className={styles.waiting} {...marked('mediaDetails_waiting')}>
        <LoadingView />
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

/** Hidden while the information is open, which contains the badges, too. */
function Badges({ item, stage }: { item: GalleryItemModel; stage: Stage }) {
  const isRevealed = useValue(stage.isRevealed)
  return isRevealed ? null : <MediaBadges item={item} className={styles.badges} />
}
