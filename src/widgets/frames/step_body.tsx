import type { ReactNode } from 'react'
import { Icon, type IconShape } from '../icons/icon'
import styles from './step_body.module.css'

/** For somebody who does one thing after the other with their hands: a `StepImage` and few words, in the middle. */
export function StepBody({ children }: { readonly children: ReactNode }) {
  return <div className={styles.body}>{children}</div>
}

export function StepImage({ of }: { readonly of: IconShape }) {
  return <Icon of={of} size={72} className={styles.image} />
}
