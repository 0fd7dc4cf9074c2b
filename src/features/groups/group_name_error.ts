import type { CameraGroupModel } from '../../models/camera/camera_group_model'

export const maxGroupNameLength = 24

/** Why a group can't have this name. The current name of the group is always allowed. */
export function getCameraGroupNameError(
  name: string,
  groups: readonly CameraGroupModel[],
  current?: CameraGroupModel,
): 'short' | 'taken' | undefined {
  const trimmed = name.trim()
  if (trimmed === current?.name) return undefined
  if (trimmed.length < 2) return 'short'
  return groups.some(group => group.name === trimmed) ? 'taken' : undefined
}
