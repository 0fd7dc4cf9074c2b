import type { ReactNode } from 'react'
import { Icon, type IconComponent } from '../icons/icon'
import styles from './instruction_content.module.css'

/**
 * Centered content of a page that tells the user to do something with a device: an `InstructionIcon` and a short text.
 */
export function InstructionContent({ children }: { readonly children: ReactNode }) {
  return <div className={styles.body}>{children}</div>
}

export function InstructionIcon({ of }: { readonly of: IconComponent }) {
  return <Icon of={of} size={72} />
}
