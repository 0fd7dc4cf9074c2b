import * as z from 'zod/mini'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { SharingStateModel } from '../../models/camera/sharing_state_model'
import { userChoice } from '../../storage/choices'

/** With whom the user shares which devices: the cloud's last word, for the time without a signal. */
export const sharingStates = userChoice('sharing_states', z.optional(z.readonly(z.array(SharingStateModel))), undefined)

/** The cloud calls a device by either of its names. */
export const isStateOf = (
  { physicalDeviceId }: SharingStateModel,
  { id, cloudId }: Pick<AppCameraModel, 'id' | 'cloudId'>,
): boolean => physicalDeviceId === id || physicalDeviceId === String(cloudId)
