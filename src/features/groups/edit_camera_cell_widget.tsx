/*
 * Lays out a row's texts next to a button that deletes or removes the item. If the row can be
 * opened, the texts become a button as well; otherwise they are plain content.
 */
import { ChevronRight, type LucideProps } from 'lucide-react'
import type { ComponentType } from 'react'
import text from '../../theme/text.module.css'
import { Icon } from '../../widgets/icons/icon'
import { IconButton } from '../../widgets/touch/button'
import styles from './edit_camera_cell_widget.module.css'

interface EditCameraCellWidgetProps {
  readonly title: string
  readonly second?: string
  /** Undefined if nothing opens when the row is tapped. */
  readonly onEdit?: { readonly label: string; readonly onTap: () => void }
  readonly onDelete: { readonly label: string; readonly icon: ComponentType<LucideProps>; readonly onTap: () => void }
}

/** The content of a row with a group, or with a device in a group. */
export function EditCameraCellWidget({ title, second, onEdit, onDelete }: EditCameraCellWidgetProps) {
  // Shared by both variants below, so they can't differ in what they show.
  const content = (
    <>
      <span className={text.bodyLarge}>{title}</span>
      {second && <span className={`${styles.second} ${text.bodyMedium}`}>{second}</span>}
    </>
  )
  // The `aria-label` replaces the button's text for screen readers, so `second` is joined to it,
  // or dropped if it's missing. The delete button is a sibling, since HTML doesn't allow a button
  // inside another.
  return (
    <>
      {onEdit ? (
        <button
          type="button"
          className={styles.edit}
          aria-label={[onEdit.label, second].filter(Boolean).join(', ')}
          onClick={onEdit.onTap}
        >
          <span className={styles.words}>{content}</span>
          <Icon of={ChevronRight} />
        </button>
      ) : (
        <div className={styles.words}>{content}</div>
      )}
      <IconButton icon={onDelete.icon} aria-label={onDelete.label} onClick={onDelete.onTap} />
    </>
  )
}
