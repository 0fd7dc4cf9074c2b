import { Dialog } from '@base-ui/react/dialog'
import { Children, type ReactNode } from 'react'
import text from '../../theme/text.module.css'
import { Button } from '../touch/button'
import styles from './dialog_frames.module.css'
import { breakableText } from './with_breaks'

interface PlainDialogProps {
  readonly title: ReactNode
  readonly actions: ReactNode
  /** With a field to type in, `top` leaves the room below to the keyboard. */
  readonly place?: 'middle' | 'top'
  /** A `CheckBox`, on a line of its own below the words. */
  readonly check?: ReactNode
  readonly children?: ReactNode
}

/**
 * The usual frame of a question: title, explanation, answers at the end. However long it is, the answers stay in sight.
 * A plain text among its children is the explanation, and is heard with the title.
 */
export function PlainDialog({ title, actions, place = 'middle', check, children }: PlainDialogProps) {
  return (
    <div className={styles.plain} data-place={place}>
      <div className={styles.text}>
        <Dialog.Title className={`${styles.title} ${text.headlineSmall}`}>{title}</Dialog.Title>
        {children && <div className={styles.content}>{Children.map(children, explained)}</div>}
        {check && <div className={styles.check}>{check}</div>}
      </div>
      <div className={styles.actions} data-foot>
        {actions}
      </div>
    </div>
  )
}

const explained = (child: ReactNode) =>
  typeof child === 'string' ? <Dialog.Description render={<span />}>{breakableText(child)}</Dialog.Description> : child

interface DialogTextButtonProps {
  readonly label: string
  readonly onPressed: () => void
  readonly isDisabled?: boolean
  /** For an answer that deletes. */
  readonly tone?: 'usual' | 'danger' | undefined
}

export function DialogTextButton({ label, onPressed, isDisabled = false, tone = 'usual' }: DialogTextButtonProps) {
  return (
    <Button className={tone === 'danger' ? styles.danger : ''} disabled={isDisabled} onClick={onPressed}>
      {label}
    </Button>
  )
}

interface GlassDialogProps {
  readonly title: string
  /** An icon, a ring that turns, or a photo. */
  readonly picture?: ReactNode
  readonly children?: ReactNode
  /** `DialogTextButton`s. One fills the width, several share it. */
  readonly actions?: ReactNode
}

/** The frosted frame, for dialogs over photos, maps and glowing backgrounds. The screen behind it blurs a little. */
export function GlassDialog({ title, picture, children, actions }: GlassDialogProps) {
  return (
    <div className={styles.glass} data-frame="glass">
      <div className={`${styles.text} ${styles.glassContent} ${text.bodyMedium}`}>
        {picture}
        <Dialog.Title className={`${styles.glassTitle} ${text.headlineSmall}`}>{title}</Dialog.Title>
        {Children.map(children, explained)}
      </div>
      {actions && (
        <div className={styles.glassActions} data-foot>
          {actions}
        </div>
      )}
    </div>
  )
}
