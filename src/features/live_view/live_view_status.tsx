import { useChangedEvents } from '../../domain/devices/use_changed_events'
import { LiveViewBloc } from '../../domain/live_view/live_view_bloc'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { SignalStrength } from '../../models/camera/device_status'
import { SignalExcellent, SignalFair, SignalGood, SignalNo, SignalPoor } from '../../widgets/icons/assets/status'
import { batterySign } from '../../widgets/icons/battery_sign'
import { Icon, type IconShape } from '../../widgets/icons/icon'
import styles from './live_view_status.module.css'
import { liveViewTexts as texts } from './live_view_texts'

const signals: Record<SignalStrength, IconShape> = {
  excellent: SignalExcellent,
  good: SignalGood,
  fair: SignalFair,
  poor: SignalPoor,
  notAvailable: SignalNo,
  unknown: SignalNo,
}

/** The camera's signal and battery, renewed while it is watched. */
export function LiveViewStatus({ camera }: { readonly camera: AppCameraModel }) {
  const status = useValue(useInstance(LiveViewBloc).status)
  const signal = status?.signalStrength ?? camera.signal
  const isReportedLow = useChangedEvents(camera.id).includes('lowBattery')
  const battery = batterySign(status?.batteryLevelBar ?? camera.battery, isReportedLow)
  return (
    <div className={styles.status}>
      <span role="img" aria-label={texts.signal[signal]}>
        <Icon of={signals[signal]} />
      </span>
      <span role="img" aria-label={texts.battery(battery.says)} data-low={battery.isLow} className={styles.battery}>
        <Icon of={battery.icon} />
      </span>
    </div>
  )
}
