import { Dialog } from '@base-ui/react/dialog'
import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import styles from './dialog_frames.module.css'

interface PlainDialogProps {
  readonly title: string
  readonly actions: ReactNode
  readonly children?: ReactNode
}

/** The usual frame of a question: title, explanation, answers at the end. However long it is, the answers stay in sight. */
export function PlainDialog({ title, actions, children }: PlainDialogProps) {
  return (
    <div className={styles.plain}>
      <div className={styles.text}>
        <Dialog.Title className={`${styles.title} ${text.headlineSmall}`}>{title}</Dialog.Title>
        {children && <div className={styles.content}>{children}</div>}
      </div>
      <div className={styles.actions}>{actions}</div>
    </div>
  )
}

interface DialogTextButtonProps {
  readonly label: string
  readonly onPressed: () => void
  /** For an answer that deletes. */
  readonly tone?: 'usual' | 'danger'
}

export function DialogTextButton({ label, onPressed, tone = 'usual' }: DialogTextButtonProps) {
  return (
    <Button className={tone === 'danger' ? styles.danger : ''} onClick={onPressed}>
      {label}
    </Button>
  )
}

/** The frosted frame, for dialogs over pictures and maps. */
export function GlassDialog({ children, actions }: { children: ReactNode; actions: ReactNode }) {
  return (
    <div className={styles.glass}>
      <div className={`${styles.text} ${styles.glassContent}`}>{children}</div>
      <div className={styles.glassActions}>{actions}</div>
    </div>
  )
}
