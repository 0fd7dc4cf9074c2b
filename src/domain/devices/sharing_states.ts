import * as z from 'zod/mini'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { SharingStateModel } from '../../models/camera/sharing_state_model'
import { defineUserPreference } from '../../storage/preference_store'

/** The people who have access to each of the user's devices, cached for use without a connection. */
export const cachedDeviceSharingStates = defineUserPreference(
  'sharing_states',
  z.optional(z.readonly(z.array(SharingStateModel))),
  undefined,
)

/**
 * Whether this list of people with access is about this device. The server may use either of the device's two IDs.
 */
export const isSameSharedDevice = (
  { physicalDeviceId }: SharingStateModel,
  { id, cloudId }: Pick<AppCameraModel, 'id' | 'cloudId'>,
): boolean => physicalDeviceId === id || physicalDeviceId === String(cloudId)
