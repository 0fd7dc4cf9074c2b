import { ChevronDown } from 'lucide-react'
import { memo } from 'react'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import text from '../../../theme/text.module.css'
import { Icon } from '../../../widgets/icons/icon'
import styles from './camera_groups.module.css'

interface CameraGroupHeaderProps {
  readonly group: CameraGroupModel
  /** Number of the group's devices in the list. */
  readonly count: number
  readonly isOpen: boolean
  readonly onToggle: (group: CameraGroupModel) => void
}

/** The header of a group in the list. A tap collapses or expands the group. */
export const CameraGroupHeader = memo(function CameraGroupHeader(props: CameraGroupHeaderProps) {
  const { group, count, isOpen, onToggle } = props
  const title = `${group.name} (${count})`
  return (
    <button
      type="button"
      className={`${styles.header} ${text.titleMedium}`}
      disabled={count === 0}
      aria-expanded={isOpen}
      onClick={() => onToggle(group)}
      {...getTestIdAttributes('deviceList_group_header', { value: title })}
    >
      <span>{title}</span>
      {count > 0 && <Icon of={ChevronDown} className={styles.arrow} />}
    </button>
  )
})
