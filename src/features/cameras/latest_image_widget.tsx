import { mdiImageOffOutline, mdiPlayCircle, mdiSilo, mdiWeatherPartlyCloudy } from '@mdi/js'
import { MockableImageWidget } from '../../media/mockable_image_widget'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { Icon } from '../../widgets/icon'
import { camerasTexts as texts } from './cameras_texts'
import styles from './latest_image_widget.module.css'

interface LatestImageProps {
  readonly camera: AppCameraModel
  readonly size: 'small' | 'large'
  readonly onImageExpired: () => void
}

const priority: RequestPriority = { group: 'home', order: 0 }

const devices = { feeder: mdiSilo, weatherStation: mdiWeatherPartlyCloudy, camera: mdiImageOffOutline }

/** What the device saw last; a panorama's parts stand side by side. */
export function LatestImageWidget({ camera, size, onImageExpired }: LatestImageProps) {
  const large = camera.imagePaths ?? []
  const paths = size === 'small' ? (camera.thumbnailPaths ?? large) : large
  if (paths.length === 0) {
    const type = deviceTypeOf(camera.model)
    return (
      <span className={styles.none}>
        <Icon path={devices[type]} size={32} />
        {type === 'camera' && <span>{texts.noPictureYet}</span>}
      </span>
    )
  }
  // A small frame has room for one look.
  const shown = size === 'small' ? paths.slice(0, 1) : paths
  return (
    <span className={styles.parts} data-many={shown.length > 1}>
      {shown.map((path, index) => (
        <MockableImageWidget
          key={path}
          source={path}
          alt={index === 0 ? texts.latestPicture(camera.name) : ''}
          priority={priority}
          onImageExpired={onImageExpired}
        />
      ))}
      {camera.isVideo && <Icon path={mdiPlayCircle} size={size === 'small' ? 28 : 48} className={styles.play} />}
    </span>
  )
}
