import { useChangedEvents } from '../../domain/devices/use_changed_events'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { FeedSensorBatterySign, HopperSign, MainBatterySign, SignalSign } from '../../widgets/device_signs/device_signs'
import styles from './feeder_signs.module.css'

/** Compact status of a feeder: signal, batteries and how full the hopper is. */
export function FeederSigns({ feeder }: { readonly feeder: AppCameraModel }) {
  const events = useChangedEvents(feeder.id)
  return (
    <span className={styles.signs}>
      <SignalSign camera={feeder} />
      <MainBatterySign camera={feeder} events={events} />
      <FeedSensorBatterySign camera={feeder} events={events} />
      <HopperSign camera={feeder} events={events} />
    </span>
  )
}
