import { ImageOff } from 'lucide-react'
import { memo, type ReactNode, type SyntheticEvent, useEffect, useState } from 'react'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { marked } from '../../kernel/labels'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { cacheKey } from '../../media/media_address'
import { ObjectUrls } from '../../media/object_urls'
import { usePicture } from '../../media/use_picture'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo } from '../../models/gallery/media_url'
import { isPanoramic } from '../../models/gallery/panorama'
import text from '../../theme/text.module.css'
import { toFullImageUrl } from '../../utils/full_image_url'
import { Icon } from '../../widgets/icons/icon'
import { LoadingView } from '../../widgets/states/state_views'
import { MediaBadges } from './media_badges'
import { mediaDetailsTexts as texts } from './media_details_texts'
import { smallPictures, wholePicture } from './media_files'
import styles from './media_page.module.css'
import { RecognitionBoxes } from './recognition_boxes'
import type { Stage } from './stage'
import { usualRatio } from './stage_rules'
import { VideoPlayer } from './video_player'

interface MediaPageProps {
  readonly item: GalleryItemModel
  /** Counted from the page on the screen. */
  readonly offset: number
  readonly stage: Stage
  readonly hasBoxes: boolean
  /** The item's addresses have run out. */
  readonly onExpired: (item: GalleryItemModel) => void
}

const noticeable = 0.02

/** One item of the list at full size. A neighbour shows its small picture only: who looks at one needs no other. */
export const MediaPage = memo(function MediaPage({ item, offset, stage, hasBoxes, onExpired }: MediaPageProps) {
  const isCurrent = offset === 0
  const [ratio, setRatio] = useState(usualRatio)
  const isFilm = isVideo(item)

  useEffect(() => {
    if (isCurrent) stage.setRatio(ratio)
  }, [isCurrent, ratio, stage])
  // Two versions of one picture differ by a rounded pixel, which must not make it jump.
  const onSize = (width: number, height: number) => {
    const measured = width / height
    if (measured > 0 && Number.isFinite(measured) && Math.abs(measured - ratio) > noticeable) setRatio(measured)
  }

  return (
    <SlidingPage offset={offset}>
      <div
        className={styles.zoomable}
        style={{ '--ratio': ratio }}
        ref={isCurrent ? stage.refs.picture : undefined}
        {...marked('mediaDetails_media', { value: item.imageGuid })}
      >
        <div className={styles.media}>
          <Picture item={item} isCurrent={isCurrent} onSize={onSize} onExpired={() => onExpired(item)} />
          {!isFilm && isCurrent && hasBoxes && <RecognitionBoxes item={item} />}
          {!isFilm && <Badges item={item} stage={stage} />}
        </div>
      </div>
      {isFilm && isCurrent && <VideoPlayer item={item} ratio={ratio} onSize={onSize} stage={stage} />}
    </SlidingPage>
  )
})

interface PictureProps {
  readonly item: GalleryItemModel
  readonly isCurrent: boolean
  readonly onSize: (width: number, height: number) => void
  readonly onExpired: () => void
}

/** The small picture at once, and over it the whole one as soon as it is there. A video keeps its small one. */
function Picture({ item, isCurrent, onSize, onExpired }: PictureProps) {
  const hasShortUrls = useInstance(Gatekeeper).isOn('cloudFrontShortenURL')
  const [wasCurrent, setWasCurrent] = useState(isCurrent)
  if (isCurrent && !wasCurrent) setWasCurrent(true)
  const isWanted = wasCurrent && !isVideo(item)
  const wholeUrl = isWanted ? toFullImageUrl(hasShortUrls, wholePicture(item)) : ''
  const urls = useInstance(ObjectUrls)
  const smaller = smallPictures(item).map(url => toFullImageUrl(hasShortUrls, url))
  // Once chosen it stays: another version of the same picture would only flicker.
  const [shownBefore] = useState(() => smaller.findIndex(url => urls.has(cacheKey(url))))
  const small = usePicture(smaller[shownBefore] ?? smaller[0] ?? '', { group: 'mediaDetails', order: 1 })
  const whole = usePicture(wholeUrl, { group: 'mediaDetails', order: 0 }, onExpired)
  const measure = ({ currentTarget: { naturalWidth, naturalHeight } }: SyntheticEvent<HTMLImageElement>) =>
    onSize(naturalWidth, naturalHeight)

  const isFailed = isWanted && whole.status === 'failed'
  const hasSmall = small.status === 'shown'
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
      {isWanted && whole.status === 'shown' && (
        <img
          className={styles.picture}
          src={whole.url}
          alt={describe(item)}
          decoding="async"
          draggable={false}
          onLoad={measure}
          onError={whole.onBroken}
        />
      )}
      {isWanted && whole.status === 'loading' && (
        <div className={hasSmall ? styles.sharpening : styles.waiting}>
          <LoadingView />
        </div>
      )}
      {isFailed && hasSmall && <span className={`${styles.notice} ${text.labelMedium}`}>{texts.previewOnly}</span>}
      {isFailed && !hasSmall && (
        <div className={styles.missing} role="img" aria-label={describe(item)}>
          <Icon of={ImageOff} size={40} />
          {wholeUrl === '' && isPanoramic(item) && texts.panoramaIsProcessing}
        </div>
      )}
    </>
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

function describe(item: GalleryItemModel): string {
  return texts.takenBy(isPanoramic(item) ? texts.panorama : texts.photo, item.device?.name ?? item.deviceName ?? '')
}
