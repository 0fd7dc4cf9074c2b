import { ImageOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { MockableImageWidget } from '../../../media/mockable_image_widget'
import type { RequestPriority } from '../../../media/request_priority'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { canRequestPhotos, isReadyForPhotoOrVideoRequest } from '../../../models/camera/photo_and_video_request_rules'
import { Icon } from '../../../widgets/icons/icon'
import { useElapsedSlideshowSeconds } from '../../../widgets/states/use_elapsed_slideshow_seconds'
import { camerasTexts as texts } from '../cameras_texts'
import { FeederSummary, WeatherSummary } from './device_summary'
import styles from './latest_image_widget.module.css'
import { PhotoBadges } from './photo_badges'

interface LatestImageWidgetProps {
  readonly camera: AppCameraModel
  readonly size: 'small' | 'large'
  /** Whether the card is expanded. If there is no photo yet, an expanded card also explains how to get one. */
  readonly isOpen: boolean
  readonly onImageExpired: () => void
}

const priority: RequestPriority = { group: 'home', order: 0 }
const previewPriority: RequestPriority = { group: 'home', order: 1 }
const previousPhotoMs = 1000

/**
 * A device's latest photo. Until it's loaded, its thumbnail or, for a moment, the previous photo is shown. The parts of a
 * panorama are shown in turn.
 */
export function LatestImageWidget({ camera, size, isOpen, onImageExpired }: LatestImageWidgetProps) {
  const { imagePaths = [], thumbnailPaths = imagePaths } = camera
  const paths = size === 'large' ? imagePaths : thumbnailPaths.slice(0, 1)
  const previous = usePreviousPath(paths[0], [...imagePaths, ...thumbnailPaths])
  const preview = (size === 'large' && thumbnailPaths.find(path => !paths.includes(path))) || previous
  const elapsedSeconds = useElapsedSlideshowSeconds(paths.length)
  if (paths.length === 0) {
    const type = deviceTypeOf(camera.model)
    return (
      <span className={styles.none}>
        {type === 'feeder' && <FeederSummary camera={camera} />}
        {type === 'weatherStation' && <WeatherSummary weather={camera.weatherData} />}
        {type === 'camera' && camera.imagePaths && (
          <>
            <Icon of={ImageOff} size={32} />
            <span>{hasMediaOnCard(camera) ? texts.noPhotos : texts.noPhotoYet}</span>
            {isOpen && canRequestPhotos(camera) && isReadyForPhotoOrVideoRequest(camera) && (
              <span>{texts.firstPhoto}</span>
            )}
          </>
        )}
      </span>
    )
  }
  return (
    <span className={styles.parts}>
      {preview && (
        <span className={styles.part}>
          <MockableImageWidget
            source={preview}
            alt=""
            fit={size === 'large' ? 'cover' : 'small'}
            priority={previewPriority}
          />
        </span>
      )}
      {paths.map((path, index) => (
        <span key={path} className={styles.part} hidden={index !== elapsedSeconds % paths.length}>
          <MockableImageWidget
            source={path}
            sourceIfMissing={imagePaths[index]}
            alt={texts.latestPhoto(camera.name)}
            priority={priority}
            fit={size === 'large' ? 'cover' : 'small'}
            failed={preview ? <span /> : undefined}
            onImageExpired={onImageExpired}
          />
        </span>
      ))}
      <PhotoBadges camera={camera} />
    </span>
  )
}

/** Whether there are photos or videos on the camera's memory card, even if the gallery has none of them. */
const hasMediaOnCard = ({ images = 0, videos = 0 }: AppCameraModel) => images + videos > 0

const withoutSignature = (path: string | undefined) => path?.split('?')[0]

/**
 * Returns the path that was shown before, as a preview while the new one is loading. It may belong to the same photo, for
 * example after the user has switched to large photos. If it's none of `photoPaths`, it's the previous photo, and
 * disappears after a moment: on a slow connection, the user would take it for the new one. If only the signature in the
 * URL has changed, it's still the same path.
 */
function usePreviousPath(path: string | undefined, photoPaths: readonly string[]): string | undefined {
  const [shown, setShown] = useState<{ readonly path?: string | undefined; readonly previous?: string | undefined }>({
    path,
  })
  if (withoutSignature(shown.path) !== withoutSignature(path)) setShown({ path, previous: shown.path })
  const { previous } = shown
  const isOtherPhoto =
    previous !== undefined && !photoPaths.some(each => withoutSignature(each) === withoutSignature(previous))
  useEffect(() => {
    if (!isOtherPhoto) return
    const timer = setTimeout(() => setShown(({ path }) => ({ path })), previousPhotoMs)
    return () => clearTimeout(timer)
  }, [isOtherPhoto])
  return previous
}
