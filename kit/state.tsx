import type { ReactNode } from 'react'
import styles from './kit_page.module.css'

/** A piece in one of its states, with what the state is called. */
export function State({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <figure className={styles.state} style={{ marginInline: 0 }}>
      <figcaption>{name}</figcaption>
      {children}
    </figure>
  )
}

/** For what reaches from one edge of the screen to the other. */
export function Bleed({ children }: { readonly children: ReactNode }) {
  return <div style={{ marginInline: -16 }}>{children}</div>
}
