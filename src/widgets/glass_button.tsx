import styles from './glass_button.module.css'
import { Icon } from './icon'

interface GlassButtonProps {
  readonly label: string
  /** Without it the button is disabled. */
  readonly onTap?: (() => void) | undefined
  readonly icon?: string
  readonly look?: 'outline' | 'frosted'
}

/** The see-through pill that lies on pictures, maps and glowing backgrounds. */
export function GlassButton({ label, onTap, icon, look = 'frosted' }: GlassButtonProps) {
  return (
    <button type="button" className={`${styles.button} ${styles[look]}`} disabled={!onTap} onClick={onTap}>
      {icon && <Icon path={icon} size={18} />}
      {label}
    </button>
  )
}
