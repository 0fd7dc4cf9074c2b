import { useActiveStatusEvents } from '../../domain/devices/status_events/use_active_status_events'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  FeedSensorBatteryIcon,
  HopperLevelIcon,
  MainBatteryIcon,
  SignalStrengthIcon,
} from '../../widgets/device_status/device_status_icons'
import styles from './feeder_status_icons.module.css'

/** Compact status of a feeder: signal, batteries and how full the hopper is. */
export function FeederStatusIcons({ feeder }: { readonly feeder: AppCameraModel }) {
  const events = useActiveStatusEvents(feeder.id)
  return (
    <span className={styles.signs}>
      <SignalStrengthIcon camera={feeder} />
      <MainBatteryIcon camera={feeder} events={events} />
      <FeedSensorBatteryIcon camera={feeder} events={events} />
      <HopperLevelIcon camera={feeder} events={events} />
    </span>
  )
}
