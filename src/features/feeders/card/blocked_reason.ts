import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { isFeederIdle } from '../../../models/camera/feeder_state'
import { feederCardTexts as texts } from './feeder_card_texts'

/** What the feeder is asked to do. `measure` needs no motor and little power, so fewer problems prevent it. */
export type FeederWork = 'feed' | 'measure'

/** Returns why the feeder can't feed or measure now. If it were requested anyway, the feeder might do it later, or twice. */
export function blockedReasonOf(
  { name, battery, feederDeviceState = 'connected' }: AppCameraModel,
  events: readonly ChangedEvent[],
  work: FeederWork,
): string | undefined {
  if (work === 'feed' && (battery === 'unknown' || battery === 'level5')) return texts.batteryTooLow(name)
  if (events.includes('pendingFW')) return texts.updating(name)
  if (work === 'feed' && events.includes('feederNoMotorDetected')) return texts.noMotor(name)
  if (feederDeviceState === 'disconnected') return texts.noSignal(name)
  if (work === 'measure' && feederDeviceState === 'gettingFeedLevel') return undefined
  return isFeederIdle(feederDeviceState) ? undefined : texts.busy(name)
}
