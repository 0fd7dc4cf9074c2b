import { useActiveStatusEvents } from '../../domain/devices/status_events/use_active_status_events'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { MainBatteryIcon, SignalStrengthIcon } from '../../widgets/device_status/device_status_icons'
import styles from './live_signal_and_battery_icons.module.css'
import { LiveViewBloc } from './session/live_view_bloc'

/** The camera's signal and battery, updated during the live view. */
export function LiveSignalAndBatteryIcons({ camera }: { readonly camera: AppCameraModel }) {
  const status = useObservableValue(useDependency(LiveViewBloc).status)
  const events = useActiveStatusEvents(camera.id)
  const current = {
    ...camera,
    signal: status?.signalStrength ?? camera.signal,
    battery: status?.batteryLevelBar ?? camera.battery,
  }
  return (
    <div className={styles.status}>
      <SignalStrengthIcon camera={current} />
      <MainBatteryIcon camera={current} events={events} />
    </div>
  )
}
