import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

/** Where somebody came from, by which reports tell the ways apart. */
export type SharedAccessSource = 'camera' | 'profile'

export interface SharedAccessArgs {
  /** The one that it's about, which is open already. */
  readonly camera?: AppCameraModel
  readonly source: SharedAccessSource
}

/** With whom the user shares which devices, and what others share with them. */
export const sharedAccessRoute = route<SharedAccessArgs>('/shared_access', () => import('./shared_access_page'))

export interface ShareAccessArgs {
  readonly cameras: readonly AppCameraModel[]
  readonly source: SharedAccessSource
}

/** Lets more people see devices. Gives true when they were shared with somebody. */
export const shareAccessRoute = route<ShareAccessArgs, boolean>('/share_access', () => import('./share_access_page'))
