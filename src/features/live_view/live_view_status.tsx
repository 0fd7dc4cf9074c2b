import { useChangedEvents } from '../../domain/devices/use_changed_events'
import { LiveViewBloc } from '../../domain/live_view/live_view_bloc'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { BatteryLevel, SignalStrength } from '../../models/camera/device_status'
import {
  Battery5,
  Battery25,
  Battery55,
  Battery75,
  Battery100,
  BatteryNo,
  SignalExcellent,
  SignalFair,
  SignalGood,
  SignalNo,
  SignalPoor,
} from '../../widgets/icons/assets/status'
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

const batteries: Record<BatteryLevel, IconShape> = {
  level75: Battery100,
  level55: Battery75,
  level45: Battery55,
  level25: Battery25,
  level15: Battery5,
  level5: Battery5,
  unknown: BatteryNo,
}

/** The camera's signal and battery, renewed while it is watched. */
export function LiveViewStatus({ camera }: { readonly camera: AppCameraModel }) {
  const status = useValue(useInstance(LiveViewBloc).status)
  const signal = status?.signalStrength ?? camera.signal
  const isReportedLow = useChangedEvents(camera.id).includes('lowBattery')
  const battery = isReportedLow ? 'level5' : (status?.batteryLevelBar ?? camera.battery)
  return (
    <div className={styles.status}>
      <span role="img" aria-label={texts.signal[signal]}>
        <Icon of={signals[signal]} />
      </span>
      <span
        role="img"
        aria-label={texts.battery[battery]}
        data-low={battery === 'level5' || battery === 'level15'}
        className={styles.battery}
      >
        <Icon of={batteries[battery]} />
      </span>
    </div>
  )
}
