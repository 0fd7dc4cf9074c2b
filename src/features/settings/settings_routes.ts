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
