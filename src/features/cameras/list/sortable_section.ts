import type { CameraRow } from '../../../domain/devices/group_container'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'

/** Rows that can trade places with each other, and the group that they belong to, if they are devices of one. */
interface SortableSection {
  readonly rows: readonly CameraRow[]
  /** Of the section's first row in the whole list. Groups stand apart from each other. */
  readonly firstIndex: number
  readonly group?: CameraGroupModel
}

/** Devices are sorted within their group, groups among themselves. What is in no group has no order of its own. */
export function sectionOf(rows: readonly CameraRow[], key: string): SortableSection | undefined {
  const at = rows.findIndex(row => row.key === key)
  const row = rows[at]
  if (!row) return undefined
  if (row.kind === 'group') {
    const groups = rows.filter(each => each.kind === 'group' && isReal(each.group))
    return groups.includes(row) ? { rows: groups, firstIndex: 0 } : undefined
  }
  const headerAt = rows.findLastIndex((each, index) => index < at && each.kind === 'group')
  const header = rows[headerAt]
  const firstIndex = headerAt + 1
  const next = rows.findIndex((each, index) => index > at && each.kind === 'group')
  const members = rows.slice(firstIndex, next < 0 ? undefined : next)
  if (header?.kind !== 'group') return { rows: members, firstIndex }
  return isReal(header.group) ? { rows: members, firstIndex, group: header.group } : undefined
}

const isReal = ({ id }: CameraGroupModel): boolean => id >= 0
