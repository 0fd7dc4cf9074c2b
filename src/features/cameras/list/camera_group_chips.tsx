import { useLayoutEffect, useRef } from 'react'
import type { GroupContainer } from '../../../domain/devices/group_container'
import { marked } from '../../../kernel/labels'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import { camerasTexts as texts } from '../cameras_texts'
import styles from './camera_groups.module.css'

interface CameraGroupChipsProps {
  readonly container: GroupContainer
  /** Called without a group for all of them. */
  readonly onSelected: (group?: CameraGroupModel) => void
}

/** Lets the chip before it look in. */
const startPx = 48

/** Picks the groups that are shown. */
export function CameraGroupChips({ container, onSelected }: CameraGroupChipsProps) {
  const { allGroups, selectedGroups } = container
  // A single one is the same as all.
  const groups = allGroups.length > 1 ? allGroups : []
  const line = useRef<HTMLFieldSetElement>(null)
  // Who comes back to some of their cameras must see at once why the others are missing.
  useLayoutEffect(() => {
    const picked = line.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    if (line.current && picked) line.current.scrollLeft = picked.offsetLeft - startPx
  }, [])
  return (
    <fieldset ref={line} className={styles.chips} aria-label={texts.groups}>
      <Chip label={texts.all} isPicked={selectedGroups.length === 0} onTap={() => onSelected()} />
      {groups.map(group => (
        <Chip
          key={group.id}
          label={group.name}
          isPicked={selectedGroups.includes(group)}
          onTap={() => onSelected(group)}
        />
      ))}
    </fieldset>
  )
}

function Chip({ label, isPicked, onTap }: { label: string; isPicked: boolean; onTap: () => void }) {
  return (
    <button
      type="button"
      className={styles.chip}
      aria-pressed={isPicked}
      onClick={onTap}
      {...marked('deviceList_group_chip', { value: label })}
    >
      <span>{label}</span>
    </button>
  )
}
