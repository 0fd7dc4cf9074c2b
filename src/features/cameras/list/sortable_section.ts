import type { CameraListRow } from '../../../domain/devices/cameras_and_selected_groups'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'

/**
 * Rows that can be sorted among each other: either devices or groups. `group` is the group that contains the devices,
 * if there is one.
 */
interface SortableSection {
  readonly rows: readonly CameraListRow[]
  /**
   * The index of the section's first row in the whole list. Always 0 for groups: while a group is dragged, all groups
   * are collapsed, so the list contains only their headers.
   */
  readonly firstIndex: number
  readonly group?: CameraGroupModel
}

/**
 * Returns the rows among which the user can move a row: the other devices of the same group, or the other groups. In
 * a grouped list, devices without a group can't be sorted, so the result is undefined.
 */
export function findSortableSectionContainingRow(
  rows: readonly CameraListRow[],
  key: string,
): SortableSection | undefined {
  const at = rows.findIndex(row => row.key === key)
  const row = rows[at]
  if (!row) return undefined
  if (row.kind === 'group') {
    const groups = rows.filter(each => each.kind === 'group' && isCreatedByUser(each.group))
    return groups.includes(row) ? { rows: groups, firstIndex: 0 } : undefined
  }
  const headerAt = rows.findLastIndex((each, index) => index < at && each.kind === 'group')
  const header = rows[headerAt]
  const firstIndex = headerAt + 1
  const next = rows.findIndex((each, index) => index > at && each.kind === 'group')
  const members = rows.slice(firstIndex, next < 0 ? undefined : next)
  if (header?.kind !== 'group') return { rows: members, firstIndex }
  return isCreatedByUser(header.group) ? { rows: members, firstIndex, group: header.group } : undefined
}

const isCreatedByUser = ({ id }: CameraGroupModel): boolean => id >= 0
