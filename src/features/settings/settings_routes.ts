import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export interface SettingsPageArgs {
  readonly camera: AppCameraModel
}

export interface SettingsResult {
  /** As it is after what the user has changed. */
  readonly camera: AppCameraModel
  /** Or what is in them. */
  readonly groupsChanged: boolean
}

export const settingsRoute = route<SettingsPageArgs, SettingsResult>('/settings', () => import('./settings_page'))

export interface ShareCameraArgs {
  readonly camera: AppCameraModel
}

/** Gives true when it was shared with somebody. */
export const shareCameraRoute = route<ShareCameraArgs, boolean>(
  '/settings_share_camera_access',
  () => import('./share_camera_page'),
)
