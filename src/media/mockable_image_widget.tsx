import { ImageOff } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useFlag } from '../diagnostics/use_flag'
import { ImageDebugHud } from './image_debug_hud'
import styles from './mockable_image_widget.module.css'
import type { RequestPriority } from './request_priority'
import { usePicture } from './use_picture'

interface MockableImageProps {
  readonly source: string
  /** What is to be seen, for those who can't see it; empty when the text beside it tells. */
  readonly alt: string
  readonly priority: RequestPriority
  /** `small` covers its box too, without the line that cameras print at a picture's foot: nobody could read it. */
  readonly fit?: 'cover' | 'contain' | 'small'
  /** Stands in the picture's place when it can't be shown. */
  readonly failed?: ReactNode
  /** Called when the cloud no longer lets the address in; the owner knows how to get a new one. */
  readonly onImageExpired?: () => void
}

/** The one way to show a picture. It fills the box that its owner gives it, from the start. */
export const MockableImageWidget = memo(function MockableImageWidget(props: MockableImageProps) {
  const { source, alt, priority, fit = 'cover', failed, onImageExpired } = props
  const picture = usePicture(source, priority, onImageExpired)
  const isDebugged = useFlag('imageDebugOverlay')
  const isFailed = picture.status === 'failed'
  return (
    <div className={styles.frame}>
      {picture.status === 'shown' && (
        <img
          className={styles.picture}
          src={picture.url}
          alt={alt}
          data-fit={fit}
          data-fresh={picture.isFresh}
          decoding="async"
          draggable={false}
          onError={picture.onBroken}
        />
      )}
      {isFailed && (
        <div className={styles.failed} role="img" aria-label={alt}>
          {failed ?? <ImageOff size={32} aria-hidden="true" />}
        </div>
      )}
      {isDebugged && <ImageDebugHud source={source} picture={picture} />}
    </div>
  )
})
