import { Share2 } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { marked } from '../../kernel/labels'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import text from '../../theme/text.module.css'
import { groupThousands } from '../../utils/text'
import { Icon } from '../../widgets/icons/icon'
import styles from './camera_card.module.css'
import { camerasTexts as texts } from './cameras_texts'
import { lastSyncText, noticeOf } from './device_condition'
import { LatestImageWidget } from './latest_image_widget'
import { LiveViewButton } from './live_view_button'
import { StatusWidget } from './status_widget'

export interface CameraCardProps {
  readonly camera: AppCameraModel
  readonly layout: 'list' | 'item'
  /** Large words need lines of their own. */
  readonly textSize: 'usual' | 'large'
  readonly onOpen: (camera: AppCameraModel) => void
  readonly onImageExpired: () => void
}

/** One device of the list: a compact row, or a large picture with its condition below. */
export const CameraCard = memo(function CameraCard(props: CameraCardProps) {
  const { camera, layout, textSize, onOpen, onImageExpired } = props
  const { name, newPhotoCounter = 0 } = camera
  const notice = noticeOf(camera)
  return (
    <article
      className={styles.card}
      data-layout={layout}
      data-text={textSize}
      {...marked('deviceList_device_card', { value: name })}
    >
      <div className={styles.picture}>
        <LatestImageWidget
          camera={camera}
          size={layout === 'item' ? 'large' : 'small'}
          onImageExpired={onImageExpired}
        />
      </div>
      <div className={styles.name}>
        <h3 className={text.titleMedium} {...marked('deviceList_device_name', { value: name })}>
          {name}
        </h3>
        {camera.isForeign && (
          <span role="img" aria-label={texts.sharedWithYou}>
            <Icon of={Share2} size={16} />
          </span>
        )}
        {newPhotoCounter > 0 && (
          <span className={styles.counter} role="img" aria-label={texts.newPhotos(newPhotoCounter)}>
            {groupThousands(newPhotoCounter)}
          </span>
        )}
      </div>
      <StatusWidget camera={camera} />
      <span className={`${styles.notice} ${text.bodySmall}`} data-tone={notice?.tone}>
        {notice?.text ?? <LastSync camera={camera} />}
      </span>
      {deviceTypeOf(camera.model) === 'camera' && (
        <button
          type="button"
          className={styles.open}
          aria-label={texts.openGallery(name)}
          onClick={() => onOpen(camera)}
        />
      )}
      <LiveViewButton camera={camera} layout={layout} />
    </article>
  )
})

const minuteMs = 60_000
const thisMinute = () => Math.floor(Date.now() / minuteMs)

/** A card is drawn again only when its device changes; these words change with the clock. */
function LastSync({ camera }: { camera: AppCameraModel }) {
  const [, setMinute] = useState(thisMinute)
  useEffect(() => {
    const update = () => setMinute(thisMinute())
    update()
    const timer = setInterval(update, minuteMs)
    return () => clearInterval(timer)
  }, [])
  if (camera.statusIs === 'awaited') return <span className={styles.awaited} />
  return camera.statusIs === 'missing' ? texts.statusMissing : lastSyncText(camera.lastSyncTimestamp)
}
