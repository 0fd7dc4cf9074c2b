import * as z from 'zod/mini'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { userChoice } from '../../../storage/choices'
import { fewDevices } from './view_modes'

/** The devices whose cards show what they can do. */
export const openedCards = userChoice('expand_devices', z.array(z.string()), [])

/** Those that the user has folded up though they stand open by themselves. */
export const foldedCards = userChoice('folded_devices', z.array(z.string()), [])

/** Where there is room, the newest device shows what it can do: who has just begun needn't look for it. */
export function standsOpen(cameras: readonly AppCameraModel[]): string | undefined {
  if (cameras.length > fewDevices) return undefined
  return cameras.toSorted((one, other) => other.cloudId - one.cloudId)[0]?.id
}
