import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { isFeederIdle } from '../../../models/camera/feeder_state'
import { feederCardTexts as texts } from './feeder_card_texts'

/**
 * What the feeder is asked to do. Measuring needs no motor and little power, so it may be possible when feeding isn't.
 */
export type FeederCommandType = 'feed' | 'measure'

/**
 * Returns the reason why the feeder can't feed or measure now, or undefined if it can. If the request were sent anyway,
 * the feeder might carry it out later, or twice.
 */
export function getFeederBlockedReason(
  { name, battery, feederDeviceState = 'connected' }: AppCameraModel,
  events: readonly ChangedEvent[],
  work: FeederCommandType,
): string | undefined {
  if (work === 'feed' && (battery === 'unknown' || battery === 'level5')) return texts.batteryTooLow(name)
  if (events.includes('pendingFW')) return texts.updating(name)
  if (work === 'feed' && events.includes('feederNoMotorDetected')) return texts.noMotor(name)
  if (feederDeviceState === 'disconnected') return texts.noSignal(name)
  if (work === 'measure' && feederDeviceState === 'gettingFeedLevel') return undefined
  return isFeederIdle(feederDeviceState) ? undefined : texts.busy(name)
}
