import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { supportsLiveView } from '../../models/camera/device_kind'
import type { Model } from '../../models/camera/product_model_and_device_type'
import { compareVersions } from '../../utils/versions'

/**
 * For each older model, the last firmware version that limits live views to five minutes. Newer models don't have this
 * limit.
 */
const lastWithShortSessions = new Map<Model, string>([
  [408, '11.024.121'],
  [409, '10.039.113'],
  [508, '26.024.103'],
  [503, '30.024.102'],
  [509, '31.014.105'],
])

export function isFirmwareTooOldForLongerSessions({ model, firmware }: AppCameraModel): boolean {
  if (firmware === undefined || !supportsLiveView(model)) return true
  const last = lastWithShortSessions.get(model)
  return last !== undefined && compareVersions(firmware, last) <= 0
}

/** The maximum duration of a live view, in seconds. */
export const maxSessionSeconds = (camera: AppCameraModel): number =>
  isFirmwareTooOldForLongerSessions(camera) ? 300 : 900
