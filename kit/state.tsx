import type { ReactNode } from 'react'
import styles from './kit_page.module.css'

/** A control in one state, with a caption. */
export function State({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <figure className={styles.state} style={{ marginInline: 0 }}>
      <figcaption>{name}</figcaption>
      {children}
    </figure>
  )
}

/** For content that extends to both edges of the screen. */
export function Bleed({ children }: { readonly children: ReactNode }) {
  return <div style={{ marginInline: -16 }}>{children}</div>
}
