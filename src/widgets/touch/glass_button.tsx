import { Icon, type IconComponent } from '../icons/icon'
import styles from './glass_button.module.css'

interface GlassButtonProps {
  readonly label: string
  /** If undefined, the button is disabled. */
  readonly onTap?: (() => void) | undefined
  readonly icon?: IconComponent
  /** `tinted` is like `frosted`, but without the blur, which is slow on old phones if the background moves. */
  readonly look?: 'outline' | 'frosted' | 'tinted'
}

/** Translucent button for use over photos, maps and bright backgrounds. */
export function GlassButton({ label, onTap, icon, look = 'frosted' }: GlassButtonProps) {
  return (
    <button type="button" className={`${styles.button} ${styles[look]}`} disabled={!onTap} onClick={onTap}>
      {icon && <Icon of={icon} size={18} />}
      {label}
    </button>
  )
}
