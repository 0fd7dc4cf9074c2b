import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { isAtRest } from '../../../models/camera/feeder_state'
import { feederCardTexts as texts } from './feeder_card_texts'

/** `measure` needs no motor and little power, and can continue a measurement that is in progress. */
export type FeederWork = 'feed' | 'measure'

/** A message why the feeder can't do this now. If it were requested anyway, the feeder might do it later, or twice. */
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
  return isAtRest(feederDeviceState) ? undefined : texts.busy(name)
}
