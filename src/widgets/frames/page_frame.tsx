import { type ReactNode, type RefObject, useRef } from 'react'
import { PullToRefresh } from '../touch/pull_to_refresh'
import { AppBar } from './app_bar'
import styles from './page_frame.module.css'

interface PageFrameProps {
  /** Text is shown in capitals. */
  readonly title: ReactNode
  /** Whether the title is a name given by a user. Names aren't capitalized. */
  readonly isName?: boolean
  readonly hasBack?: boolean
  /** `AppBarButton`s, `IconButton`s or a `Menu`. */
  readonly actions?: ReactNode
  /** Shown between the top bar and the content, such as a `ModeBanner`. */
  readonly banner?: ReactNode
  /** The page's main button or buttons. They are always visible. */
  readonly bottom?: ReactNode
  /**
   * `fills` is for content that scrolls on its own, such as a long list or a map. `reads` is for content without
   * controls: it can get the focus itself, so that the arrow keys scroll it.
   */
  readonly content?: 'scrolls' | 'fills' | 'reads'
  readonly scroller?: RefObject<HTMLDivElement | null>
  /**
   * Reloads the page when the user pulls it down. This function must show errors to the user itself, and never reject.
   */
  readonly onRefresh?: () => Promise<unknown>
  readonly children: ReactNode
}

/** Layout of a page with top bar, content and bottom buttons. */
export function PageFrame(props: PageFrameProps) {
  const { title, isName, hasBack, actions, banner, bottom, content = 'scrolls', onRefresh, children } = props
  const defaultScroller = useRef<HTMLDivElement>(null)
  const scroller = props.scroller ?? defaultScroller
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
