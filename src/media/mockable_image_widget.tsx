import { ImageOff } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useFeatureFlag } from '../diagnostics/feature_flags/use_feature_flag'
import { commonTexts } from '../kernel/common_texts'
import { ImageDebugOverlay } from './image_debug_overlay'
import styles from './mockable_image_widget.module.css'
import type { RequestPriority } from './request_priority'
import { useNetworkImage } from './use_network_image'

interface MockableImageWidgetProps {
  readonly source: string
  /** For a thumbnail: the URL of the photo, which is loaded if the server doesn't have the thumbnail. */
  readonly sourceIfMissing?: string | undefined
  /** Description for screen readers. Empty if adjacent text describes the image. */
  readonly alt: string
  readonly priority: RequestPriority
  /**
   * `small` is for small images. It's like `cover`, but cuts off the text that cameras print at the bottom.
   */
  readonly fit?: 'cover' | 'contain' | 'small'
  /** Shown instead if the image can't be loaded. */
  readonly failed?: ReactNode
  /** Called when the URL has expired, so that the parent component can request a new one. */
  readonly onImageExpired?: () => void
}

/** Shows an image. It fills its container, also while loading. For more control, use `useNetworkImage`. */
export const MockableImageWidget = memo(function MockableImageWidget(props: MockableImageWidgetProps) {
  const { source, sourceIfMissing, alt, priority, fit = 'cover', failed, onImageExpired } = props
  const picture = useNetworkImage(source, priority, onImageExpired)
  const isDebugged = useFeatureFlag('imageDebugOverlay')
  const isFailed = picture.status === 'failed'
  if (picture.status === 'failed' && picture.isMissing && sourceIfMissing && sourceIfMissing !== source)
    return <MockableImageWidget {...props} source={sourceIfMissing} />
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
        <div
          className={styles.failed}
          {...(alt && { role: 'img', 'aria-label': failed ? alt : commonTexts.notLoaded(alt) })}
        >
          {failed ?? <ImageOff size={32} aria-hidden="true" />}
        </div>
      )}
      {isDebugged && <ImageDebugOverlay source={source} picture={picture} />}
    </div>
  )
})
