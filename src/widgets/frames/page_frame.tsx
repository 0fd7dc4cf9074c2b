import { type ReactNode, type RefObject, useRef } from 'react'
import { PullToRefresh } from '../touch/pull_to_refresh'
import { AppBar } from './app_bar'
import styles from './page_frame.module.css'

interface PageFrameProps {
  /** In plain words: the frame writes it in capitals. */
  readonly title: ReactNode
  /** What people have named stays as they typed it. */
  readonly isName?: boolean
  readonly hasBack?: boolean
  /** `BarAction`s, `IconButton`s or a `Menu`. */
  readonly actions?: ReactNode
  /** Between the bar and the content, such as a `ModeBanner`. */
  readonly banner?: ReactNode
  /** The page's main button, or a few. It stays in sight. */
  readonly bottom?: ReactNode
  /**
   * `fills` is for content that scrolls by itself, such as a long list or a map; `reads` for what has nothing to tap: the
   * arrow keys scroll it.
   */
  readonly content?: 'scrolls' | 'fills' | 'reads'
  readonly scroller?: RefObject<HTMLDivElement | null>
  /** Who pulls the page down at its top has it loaded anew. Never fails: whoever loads tells the user how it went. */
  readonly onRefresh?: () => Promise<void>
  readonly children: ReactNode
}

/** A page from its title to its foot. */
export function PageFrame(props: PageFrameProps) {
  const { title, isName, hasBack, actions, banner, bottom, content = 'scrolls', onRefresh, children } = props
  const own = useRef<HTMLDivElement>(null)
  const scroller = props.scroller ?? own
  return (
    <main className={styles.page}>
      <AppBar title={title} isName={isName} hasBack={hasBack}>
        {actions}
      </AppBar>
      {banner}
      <div className={styles.middle}>
        <div
          ref={scroller}
          className={styles.content}
          data-content={content === 'fills' ? 'fills' : 'scrolls'}
          tabIndex={content === 'reads' ? 0 : undefined}
        >
          {children}
        </div>
        {onRefresh && <PullToRefresh scroller={scroller} onRefresh={onRefresh} />}
      </div>
      {bottom && <footer className={styles.bottom}>{bottom}</footer>}
    </main>
  )
}
