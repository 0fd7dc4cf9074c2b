import type { ComponentPropsWithRef } from 'react'
import { Icon, type IconShape } from '../icons/icon'
import styles from './button.module.css'
import { Ring } from './ring'

interface ButtonProps extends ComponentPropsWithRef<'button'> {
  /** A page has one filled button; the others are quieter. */
  readonly look?: 'filled' | 'outlined' | 'text'
  /** For what deletes. */
  readonly tone?: 'usual' | 'danger'
  readonly icon?: IconShape | undefined
  /** Its work is under way: it keeps its size, shows a ring and takes no further tap. */
  readonly isWorking?: boolean
  /** Takes no tap for a while. Unlike one that is `disabled` it keeps the focus of who has just used it. */
  readonly isResting?: boolean
}

/** A button with words: a verb, one to three words. */
export function Button(props: ButtonProps) {
  const {
    look = 'text',
    tone,
    icon,
    isWorking = false,
    isResting = false,
    className = '',
    children,
    onClick,
    ...rest
  } = props
  return (
    <button
      type="button"
      {...rest}
      className={`${styles.button} ${className}`}
      data-look={look}
      data-tone={tone}
      data-working={isWorking}
      aria-busy={isWorking || undefined}
      aria-disabled={isResting || rest['aria-disabled'] || undefined}
      onClick={isWorking || isResting ? event => event.preventDefault() : onClick}
    >
      <span className={styles.label}>
        {icon && <Icon of={icon} size={20} />}
        {children}
      </span>
      {isWorking && <Ring isAtOnce className={styles.ring} />}
    </button>
  )
}

interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'children'> {
  readonly icon: IconShape
  readonly isFilled?: boolean
  /** What it does, for those who can't see it. */
  readonly 'aria-label': string
}

/** A round button for the few places where a word doesn't fit. */
export function IconButton({ icon, isFilled = false, className = '', ...rest }: IconButtonProps) {
  return (
    <button type="button" {...rest} className={`${styles.iconButton} ${className}`}>
      <Icon of={icon} isFilled={isFilled} />
    </button>
  )
}
