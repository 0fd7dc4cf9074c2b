import type { AppCameraModel } from './app_camera_model'
import { getLiveViewSecondsLeftInPlan } from './camera_subscription'
import { is360Camera } from './device_kind'
import type { SignalStrength } from './device_status'

const networkLevels: Record<SignalStrength, number> = {
  unknown: 0,
  notAvailable: 0,
  poor: 1,
  fair: 2,
  good: 3,
  excellent: 4,
}

interface Measured {
  readonly battery?: number | undefined
  readonly freeSpace?: number | undefined
  readonly solar?: number | undefined
}

/**
 * Returns how the phone is held. The screen's size is only the second choice, since some browsers don't swap width and
 * height when the phone is turned.
 */
function phoneOrientation(): 'Landscape' | 'Portrait' | undefined {
  if (typeof screen === 'undefined') return undefined
  const { orientation, width, height } = screen as Partial<Screen>
  const isLandscape = orientation ? orientation.type.startsWith('landscape') : (width ?? 0) > (height ?? 0)
  return isLandscape ? 'Landscape' : 'Portrait'
}

/** Analytics properties of a device. `measured` contains values that are newer than those in `camera`. */
export function deviceInfoProperties(camera: AppCameraModel | undefined, measured: Measured = {}) {
  const freeSpace = measured.freeSpace ?? camera?.sdCardFreeSpace
  const orientation = phoneOrientation()
  return {
    'Device IMEI': camera?.id ?? '',
    Model: camera?.modelName ?? '',
    'Device Type': camera ? (is360Camera(camera.model) ? '360 degree' : 'Non 360 degree') : '',
    'Device Battery level': measured.battery ?? camera?.batteryPercentage ?? '',
    'Storage Level': freeSpace === undefined ? '' : Math.trunc(Math.min(100, Math.max(0, 100 - freeSpace))),
    'Solar Battery Level': measured.solar ?? camera?.solar ?? '',
    'Live View Seconds Left': camera?.subscription ? getLiveViewSecondsLeftInPlan(camera.subscription) : '',
    'Network level': networkLevels[camera?.signal ?? 'unknown'],
    'Camera S/W version': camera?.firmware ?? '',
    ...(orientation && { 'Device Orientation': orientation }),
    'User Type': camera?.isForeign ? 'Sharer' : 'Owner',
  }
}
