import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** Where the user came from. Determines the names of analytics events. */
export type SharedAccessSource = 'camera' | 'profile'

export interface SharedAccessPageArgs {
  /** The device whose details are expanded when the page opens. */
  readonly camera?: AppCameraModel
  readonly source: SharedAccessSource
}

/** Lists the devices that the user shares, and those that others share with the user. */
export const sharedAccessRoute = defineRoute<SharedAccessPageArgs>(
  '/shared_access',
  () => import('./shared_access_page'),
)

export interface ShareDevicesPageArgs {
  readonly cameras: readonly AppCameraModel[]
  readonly source: SharedAccessSource
}

/** Shares devices with more people. Resolves to true if they were shared. */
export const shareDevicesRoute = defineRoute<ShareDevicesPageArgs, boolean>(
  '/share_access',
  () => import('./share_devices_page'),
)
