import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export interface SettingsPageArgs {
  readonly camera: AppCameraModel
}

export interface SettingsResult {
  /** The device, including the changes that the user has made on the page. */
  readonly camera: AppCameraModel
  /** Whether the user's groups, or the devices in them, have changed. */
  readonly groupsChanged: boolean
}

export const deviceSettingsRoute = defineRoute<SettingsPageArgs, SettingsResult>(
  '/settings',
  () => import('./settings_page'),
)
