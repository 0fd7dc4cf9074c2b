import type { DeviceType } from '../../models/camera/device_kind'
import { deviceIcons } from './device_icons'
import styles from './map_center_device_pin.module.css'

/** A pin over the map's center. Its tip marks the device's location. */
export function MapCenterDevicePin({ type }: { readonly type: DeviceType }) {
  const Shape = deviceIcons[type]
  return (
    <svg className={styles.pin} viewBox="0 0 48 60" width={48} height={60} aria-hidden="true">
      <path d="M24 59C20 50 3 40 3 23a21 21 0 0 1 42 0c0 17-17 27-21 36z" className={styles.shape} />
      <Shape x={12} y={11} size={24} />
    </svg>
  )
}
