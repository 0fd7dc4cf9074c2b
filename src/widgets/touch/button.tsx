import type { ComponentPropsWithRef } from 'react'
import { Icon, type IconComponent } from '../icons/icon'
import styles from './button.module.css'
import { Spinner } from './spinner'

interface ButtonProps extends ComponentPropsWithRef<'button'> {
  /** Use `filled` for the main button of a page only. */
  readonly look?: 'filled' | 'outlined' | 'text'
  /** `danger` is for actions that delete something. */
  readonly tone?: 'usual' | 'danger'
  readonly icon?: IconComponent | undefined
  /** Whether the action is in progress. The button then shows a spinner and ignores taps. */
  readonly isWorking?: boolean
  /** Whether the button ignores taps for a while. Unlike a `disabled` button, it keeps the focus. */
  readonly ignoresTaps?: boolean
}

/** Button with a label of one to three words, including a verb. */
export function Button(props: ButtonProps) {
  const {
    look = 'text',
    tone,
    icon,
    isWorking = false,
    ignoresTaps = false,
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
      aria-disabled={ignoresTaps || rest['aria-disabled'] || undefined}
      onClick={isWorking || ignoresTaps ? event => event.preventDefault() : onClick}
    >
      <span className={styles.label}>
        {icon && <Icon of={icon} size={20} />}
        {children}
      </span>
      {isWorking && <Spinner isImmediate className={styles.ring} />}
    </button>
  )
}

interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'children'> {
  readonly icon: IconComponent
  readonly isFilled?: boolean
  readonly 'aria-label': string
  /** Test ID of the icon, for end-to-end tests. */
  readonly iconKey?: string
}

/** Round button with an icon, for places without space for a label. */
export function IconButton({ icon, isFilled = false, iconKey, className = '', ...rest }: IconButtonProps) {
  return (
    <button type="button" {...rest} className={`${styles.iconButton} ${className}`}>
      <Icon of={icon} isFilled={isFilled} data-testid={iconKey} />
    </button>
  )
}
