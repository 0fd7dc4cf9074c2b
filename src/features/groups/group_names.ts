import type { CameraGroupModel } from '../../models/camera/camera_group_model'

export const longestName = 24

/** What keeps a name from being given to a group. The group that has it already may keep it. */
export function nameFault(
  name: string,
  groups: readonly CameraGroupModel[],
  own?: CameraGroupModel,
): 'short' | 'taken' | undefined {
  const wanted = name.trim()
  if (wanted === own?.name) return undefined
  if (wanted.length < 2) return 'short'
  return groups.some(group => group.name === wanted) ? 'taken' : undefined
}
