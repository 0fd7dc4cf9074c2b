import { defineRoute } from '../../kernel/route'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'

/** The page with the user's groups. Resolves to whether the groups have changed. */
export const cameraGroupsRoute = defineRoute<void, boolean>('/my_groups', () => import('./my_groups_page'))

export const editCameraGroupRoute = defineRoute<{ readonly group: CameraGroupModel }>(
  '/edit_group',
  () => import('./edit_group_page'),
)
