import { CircleCheck, CircleExclamationPoint } from 'lucide-react'
import type { Model } from '../../models/camera/camera_type'
import { deviceTypeOf, is360Camera } from '../../models/camera/device_kind'
import { Feeder, TrailCamera, TrailCamera360, WeatherStation } from '../../widgets/icons/drawn_device_icons'
import { Icon, type IconShape } from '../../widgets/icons/icon'
import styles from './camera_series_icon_widget.module.css'

interface SeriesProps {
  readonly model: Model
  /** How it went, for steps that end with this device. */
  readonly badge?: 'success' | 'error'
}

/** A device as its maker draws it, large. */
export function CameraSeriesIconWidget({ model, badge }: SeriesProps) {
  return (
    <div className={styles.device}>
      <Icon of={shapeOf(model)} size={100} />
      {badge && (
        <span className={styles.badge} data-badge={badge}>
          <Icon of={badge === 'success' ? CircleCheck : CircleExclamationPoint} size={28} />
        </span>
      )}
    </div>
  )
}

/** The series look alike but for those that look all around. */
function shapeOf(model: Model): IconShape {
  const type = deviceTypeOf(model)
  if (type === 'feeder') return Feeder
  if (type === 'weatherStation') return WeatherStation
  return is360Camera(model) ? TrailCamera360 : TrailCamera
}
