import { useLayoutEffect, useRef } from 'react'
import type { GroupContainer } from '../../../domain/devices/cameras_and_selected_groups'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import { camerasTexts as texts } from '../cameras_texts'
import styles from './camera_groups.module.css'

interface CameraGroupChipsProps {
  readonly container: GroupContainer
  /** Called with the group that the user has tapped, or without one if all should be shown. */
  readonly onSelected: (group?: CameraGroupModel) => void
}

/** The distance of the first selected chip from the edge, so that a part of the previous chip stays visible. */
const startPx = 48

/** Chips to select the groups that are shown. */
export function CameraGroupChips({ container, onSelected }: CameraGroupChipsProps) {
  const { allGroups, selectedGroups } = container
  // If there is only one group, leave out its chip: the group contains all devices, just like the chip "All".
  const groups = allGroups.length > 1 ? allGroups : []
  const chips = useRef<HTMLFieldSetElement>(null)
  // Scrolls to the first selected group, so that the user sees at once why other devices are missing.
  useLayoutEffect(() => {
    const selected = chips.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    if (chips.current && selected) chips.current.scrollLeft = selected.offsetLeft - startPx
  }, [])
  return (
    <fieldset ref={chips} className={styles.chips} aria-label={texts.groups}>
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
      {...getTestIdAttributes('deviceList_group_chip', { value: label })}
    >
      <span>{label}</span>
    </button>
  )
}
