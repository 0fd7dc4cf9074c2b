import * as z from 'zod/mini'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { defineUserPreference } from '../../../storage/preference_store'
import { maxDevicesForLargePhotos } from './view_modes'

export const expandedDeviceCardsPreference = defineUserPreference('expand_devices', z.array(z.string()), [])

/** Devices whose cards would be expanded by default, but which the user has collapsed. */
export const collapsedDeviceCardsPreference = defineUserPreference('folded_devices', z.array(z.string()), [])

/** With few devices, the newest one is expanded by default, so that new users see its actions. */
export function getDefaultExpandedDeviceId(cameras: readonly AppCameraModel[]): string | undefined {
  if (cameras.length > maxDevicesForLargePhotos) return undefined
  return cameras.toSorted((one, other) => other.cloudId - one.cloudId)[0]?.id
}
