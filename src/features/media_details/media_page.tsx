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
  /** Counted from the page on the screen. */
  readonly offset: number
  readonly stage: Stage
  readonly hasBoxes: boolean
  readonly isPortrait: boolean
  /** The item's addresses have run out. */
  readonly onExpired: (item: GalleryItemModel) => void
}

const noticeable = 0.02

/** One item of the list at full size. A neighbour shows its small picture only: who looks at one needs no other. */
export const MediaPage = memo(function MediaPage(props: MediaPageProps) {
  const { item, offset, stage } = props
  const isCurrent = offset === 0
  const [ratio, setRatio] = useState(usualRatio)
  useEffect(() => {
    if (isCurrent) stage.setRatio(ratio)
  }, [isCurrent, ratio, stage])
  // Two versions of one picture differ by a rounded pixel, which must not make it jump.
  const onSize = (width: number, height: number) => {
    const measured = width / height
    if (measured > 0 && Number.isFinite(measured) && Math.abs(measured - ratio) > noticeable) setRatio(measured)
  }
  const Content = isPanoramic(item) ? Panorama : isVideo(item) ? Film : Photo
  return (
    <SlidingPage offset={offset}>
      <AboveFoot {...props}>
        <Content {...props} isCurrent={isCurrent} ratio={ratio} onSize={onSize} />
      </AboveFoot>
    </SlidingPage>
  )
})

/** Leaves room for the buttons of an upright view, which go when the picture is enlarged or the information comes up. */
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
  // Who looks from near would see little but a thick line.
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

function Film(props: ContentProps) {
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

/** Upright there is room for a strip that turns it; a wide view opens all of it on a page of its own. */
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

/** The page behind the last item, while more are on their way. */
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

/** They would hide more than they tell while the picture is small or seen from near. */
function Badges({ item, stage }: { item: GalleryItemModel; stage: Stage }) {
  const isRevealed = useValue(stage.isRevealed)
  return isRevealed ? null : <MediaBadges item={item} className={styles.badges} />
}
