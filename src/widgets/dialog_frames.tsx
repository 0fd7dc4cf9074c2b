import Button from '@mui/material/Button'
import type { ReactNode } from 'react'
import text from '../theme/text.module.css'
import styles from './dialog_frames.module.css'

interface PlainDialogProps {
  readonly title: string
  readonly actions: ReactNode
  readonly children?: ReactNode
}

/** The usual frame of a question: title, explanation, answers at the end. */
export function PlainDialog({ title, actions, children }: PlainDialogProps) {
  return (
    <div className={styles.plain}>
      <h2 className={`${styles.title} ${text.headlineSmall}`}>{title}</h2>
      {children && <div className={styles.content}>{children}</div>}
      <div className={styles.actions}>{actions}</div>
    </div>
  )
}

export function DialogTextButton({ label, onPressed }: { label: string; onPressed: () => void }) {
  return (
    <Button color="inherit" onClick={onPressed}>
      {label}
    </Button>
  )
}

/** The frosted frame, for dialogs over pictures and maps. */
export function GlassDialog({ children, actions }: { children: ReactNode; actions: ReactNode }) {
  return (
    <div className={styles.glass}>
      <div className={`${styles.glassContent} ${text.bodyMedium}`}>{children}</div>
      <div className={styles.glassActions}>{actions}</div>
    </div>
  )
}
