import { MockableImageWidget } from '../../media/mockable_image_widget'
import type { RequestPriority } from '../../media/request_priority'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import text from '../../theme/text.module.css'
import { TrailCameraIcon } from '../../widgets/icons/device_icons'
import { Icon } from '../../widgets/icons/icon'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { cameraLocationSetupTexts as texts } from './camera_location_setup_texts'
import styles from './set_camera_location_page.module.css'

interface CamerasWithoutLocationListProps {
  readonly cameras: readonly AppCameraModel[]
  readonly onPick: (camera: AppCameraModel) => void
}

/** Lists cameras with their latest photo, which helps users to recognize them. */
export function CamerasWithoutLocationList({ cameras, onPick }: CamerasWithoutLocationListProps) {
  return (
    <>
      <p className={`${styles.message} ${text.bodyLarge}`}>{texts.listMessage}</p>
      {cameras.map(camera => (
        <SettingRow
          key={camera.id}
          name={camera.name}
          lead={<LatestPhoto camera={camera} />}
          onOpen={() => onPick(camera)}
        />
      ))}
    </>
  )
}

const priority: RequestPriority = { group: 'home', order: 0 }

function LatestPhoto({
  camera: { imagePaths = [], thumbnailPaths = imagePaths },
}: {
  readonly camera: AppCameraModel
}) {
  const [photo] = thumbnailPaths
  return (
    <span className={styles.photo}>
      {photo ? (
        <MockableImageWidget source={photo} sourceIfMissing={imagePaths[0]} alt="" fit="small" priority={priority} />
      ) : (
        <Icon of={TrailCameraIcon} size={32} />
      )}
    </span>
  )
}
