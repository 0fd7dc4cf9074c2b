import { Icon, type IconShape } from '../icons/icon'
import styles from './glass_button.module.css'

interface GlassButtonProps {
  readonly label: string
  /** Without it the button is disabled. */
  readonly onTap?: (() => void) | undefined
  readonly icon?: IconShape
  /** `tinted` is frosted without the blur, which costs an old phone much over a moving ground. */
  readonly look?: 'outline' | 'frosted' | 'tinted'
}

/** The see-through pill that lies on pictures, maps and glowing backgrounds. */
export function GlassButton({ label, onTap, icon, look = 'frosted' }: GlassButtonProps) {
  return (
    <button type="button" className={`${styles.button} ${styles[look]}`} disabled={!onTap} onClick={onTap}>
      {icon && <Icon of={icon} size={18} />}
      {label}
    </button>
  )
}
