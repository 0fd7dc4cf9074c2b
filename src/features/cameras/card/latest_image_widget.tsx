import { ImageOff } from 'lucide-react'
import { useState } from 'react'
import { MockableImageWidget } from '../../../media/mockable_image_widget'
import type { RequestPriority } from '../../../media/request_priority'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { isAskable, takesRequests } from '../../../models/camera/on_demand_offer'
import { Icon } from '../../../widgets/icons/icon'
import { useTurns } from '../../../widgets/states/use_turns'
import { camerasTexts as texts } from '../cameras_texts'
import { FeederSign, WeatherSign } from './device_sign'
import styles from './latest_image_widget.module.css'
import { PictureBadges } from './picture_badges'

interface LatestImageProps {
  readonly camera: AppCameraModel
  readonly size: 'small' | 'large'
  /** Whether the card shows how to get a new one. */
  readonly isOpen: boolean
  readonly onImageExpired: () => void
}

const priority: RequestPriority = { group: 'home', order: 0 }
const previewPriority: RequestPriority = { group: 'home', order: 1 }

/**
 * What the device saw last. The small or the former picture shows until the new one has come, which takes its time
 * outdoors; the parts of a panorama take turns.
 */
export function LatestImageWidget({ camera, size, isOpen, onImageExpired }: LatestImageProps) {
  const { imagePaths = [], thumbnailPaths = imagePaths } = camera
  const paths = size === 'large' ? imagePaths : thumbnailPaths.slice(0, 1)
  const former = useFormer(paths[0])
  const preview = (size === 'large' && thumbnailPaths.find(path => !paths.includes(path))) || former
  const turn = useTurns(paths.length)
  if (paths.length === 0) {
    const type = deviceTypeOf(camera.model)
    return (
      <span className={styles.none}>
        {type === 'feeder' && <FeederSign camera={camera} />}
        {type === 'weatherStation' && <WeatherSign weather={camera.weatherData} />}
        {type === 'camera' && camera.imagePaths && (
          <>
            <Icon of={ImageOff} size={32} />
            <span>{hasTaken(camera) ? texts.noPhotos : texts.noPhotoYet}</span>
            {isOpen && isAskable(camera) && takesRequests(camera.onDemandState) && <span>{texts.firstPhoto}</span>}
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
        <span key={path} className={styles.part} hidden={index !== turn % paths.length}>
          <MockableImageWidget
            source={path}
            alt={texts.latestPhoto(camera.name)}
            priority={priority}
            fit={size === 'large' ? 'cover' : 'small'}
            failed={preview ? <span /> : undefined}
            onImageExpired={onImageExpired}
          />
        </span>
      ))}
      <PictureBadges camera={camera} />
    </span>
  )
}

/** There were some, which somebody has deleted, or which are still on the camera. */
const hasTaken = ({ images = 0, videos = 0 }: AppCameraModel) => images + videos > 0

const pictureOf = (path: string | undefined) => path?.split('?')[0]

/** The last picture stays until the next one has come. Another signature alone doesn't make another picture. */
function useFormer(path: string | undefined): string | undefined {
  const [shown, setShown] = useState<{ readonly path?: string | undefined; readonly former?: string | undefined }>({
    path,
  })
  if (pictureOf(shown.path) === pictureOf(path)) return shown.former
  setShown({ path, former: shown.path })
  return shown.path
}
