import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { isAtRest } from '../../../models/camera/feeder_state'
import { feederCardTexts as texts } from './feeder_card_texts'

/** Measuring needs no motor and little power, and goes on with a measurement that is under way. */
export type FeederWork = 'feed' | 'measure'

/** What keeps a feeder from doing something now. Asked all the same, it might do so later, and a second time. */
export function hindranceOf(
  { name, battery, feederDeviceState = 'connected' }: AppCameraModel,
  events: readonly ChangedEvent[],
  work: FeederWork,
): string | undefined {
  if (work === 'feed' && (battery === 'unknown' || battery === 'level5')) return texts.batteryTooLow(name)
  if (events.includes('pendingFW')) return texts.updating(name)
  if (work === 'feed' && events.includes('feederNoMotorDetected')) return texts.noMotor(name)
  if (feederDeviceState === 'disconnected') return texts.noSignal(name)
  if (work === 'measure' && feederDeviceState === 'gettingFeedLevel') return undefined
  return isAtRest(feederDeviceState) ? undefined : texts.busy(name)
}
