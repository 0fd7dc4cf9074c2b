import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { feederCardTexts as texts } from './feeder_card_texts'

/** What keeps a feeder from feeding now. Asked all the same, it might do so later, and a second time. */
export function hindranceOf(
  { name, battery, feederDeviceState = 'connected' }: AppCameraModel,
  events: readonly ChangedEvent[],
): string | undefined {
  if (battery === 'unknown' || battery === 'level5') return texts.batteryTooLow(name)
  if (events.includes('pendingFW')) return texts.updating(name)
  if (events.includes('feederNoMotorDetected')) return texts.noMotor(name)
  if (feederDeviceState === 'disconnected') return texts.noSignal(name)
  return feederDeviceState === 'connected' ? undefined : texts.busy(name)
}
