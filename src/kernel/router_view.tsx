import { Activity, type ReactNode, useCallback, useLayoutEffect, useReducer, useRef, useState } from 'react'
import { ErrorBoundary } from './error_boundary'
import { DependencyScopeContext, PageStackEntryContext, useRouter } from './page_context'
import { usePageFocusManagement } from './page_focus'
import type { PageStackEntry } from './page_stack_entry'
import styles from './router_view.module.css'
import { useObservableValue } from './state'

interface RouterViewProps {
  /** Shown while a page's code is loading. */
  readonly loading: ReactNode
  /** Shown if the code didn't load or the page threw an error. `goBack` is undefined on the first page. */
  readonly failed: (tryAgain: () => void, goBack: (() => void) | undefined) => ReactNode
}

/**
 * Renders the stack of open pages. A page stays visible until the next page has slid in over it. Then React's
 * `Activity` hides it: the page keeps its state, but its effects and subscriptions end.
 */
export function RouterView(props: RouterViewProps): ReactNode {
  const pages = useObservableValue(useRouter().pages)
  const [arrived] = useState(() => new WeakSet<PageStackEntry>())
  const [, renderAgain] = useReducer((times: number) => times + 1, 0)
  const onArrival = useCallback(
    (page: PageStackEntry) => {
      if (arrived.has(page)) return
      arrived.add(page)
      renderAgain()
    },
    [arrived],
  )

  const [bottom, ...others] = pages
  const pageInLayout = bottom?.route.kind === 'layout' ? others[0] : undefined
  const layers = bottom && pageInLayout ? [bottom, ...others.slice(1)] : pages
  const lowestVisible = layers.findLastIndex(page => arrived.has(page) && !isSeeThrough(page))
  const top = layers.length - 1
  // The page below only becomes inert when the new page has slid in, to avoid a style recalculation during the
  // animation. Until then, the new page already takes all taps.
  const lowestInteractive = layers[top] && !arrived.has(layers[top]) ? top - 1 : top
  return layers.map((page, index) => (
    <Activity key={page.id} mode={index < lowestVisible ? 'hidden' : 'visible'}>
      <Layer
        page={page}
        shown={page === bottom && pageInLayout ? pageInLayout : page}
        isOnTop={index === top}
        isInert={index < lowestInteractive}
        hasArrived={arrived.has(page)}
        onArrival={onArrival}
      >
        <PageHost page={page} inside={page === bottom ? pageInLayout : undefined} {...props}>
          {page === bottom && pageInLayout && <PageHost key={pageInLayout.id} page={pageInLayout} {...props} />}
        </PageHost>
      </Layer>
    </Activity>
  ))
}

interface LayerProps {
  readonly page: PageStackEntry
  /** The page that the user sees: `page` itself or, if that is a layout around other pages, the page inside it. */
  readonly shown: PageStackEntry
  readonly isOnTop: boolean
  readonly isInert: boolean
  readonly hasArrived: boolean
  readonly onArrival: (page: PageStackEntry) => void
  readonly children: ReactNode
}

/**
 * Container of one page in the stack. The page slides in once its code has loaded. It isn't animated again when the
 * page above it is closed.
 */
function Layer({ page, shown, isOnTop, isInert, hasArrived, onArrival, children }: LayerProps) {
  const layer = useRef<HTMLDivElement>(null)
  usePageFocusManagement(layer, shown, isOnTop)
  const isLoading = useObservableValue(page.state, ({ status }) => status === 'loading')
  const enter = page.route.kind === 'page' ? (page.route.enter ?? 'slide') : 'none'
  useLayoutEffect(() => {
    const isStill = layer.current?.getAnimations().length === 0
    if (!isLoading && isStill) onArrival(page)
  }, [page, isLoading, onArrival])
  return (
    <div
      ref={layer}
      className={styles.page}
      data-enter={hasArrived ? 'none' : isLoading ? 'late' : enter}
      data-see-through={isSeeThrough(page)}
      inert={isInert}
      onAnimationEnd={({ target }) => target === layer.current && onArrival(page)}
    >
      {children}
    </div>
  )
}

const isSeeThrough = ({ route }: PageStackEntry): boolean => route.kind === 'page' && route.isTransparent === true

interface PageHostProps extends RouterViewProps {
  readonly page: PageStackEntry
  /** If `page` is a layout, such as the home with its tabs: the page inside it. */
  readonly inside?: PageStackEntry | undefined
  readonly children?: ReactNode
}

function PageHost({ page, inside, loading, failed, children }: PageHostProps) {
  const router = useRouter()
  const state = useObservableValue(page.state)
  const close = useCallback((result?: unknown) => router.closeFinished(page, result), [router, page])
  // Error message that replaces a page that can't be loaded or fails. It has a background, even if the page has none.
  const failedHere = (tryAgain: () => void) => (
    <div className={styles.failed}>{failed(tryAgain, router.isLowest(page) ? undefined : close)}</div>
  )
  if (state.status === 'loading') return loading
  if (state.status === 'failed') {
    return failedHere(() => {
      void page.load()
      // The page and the layout around it often fail to load for the same reason, so one tap retries both.
      if (inside?.state.value.status === 'failed') void inside.load()
    })
  }
  const { Page, scope } = state
  return (
    <PageStackEntryContext value={page}>
      <DependencyScopeContext value={scope}>
        <ErrorBoundary where={`page ${page.path}`} failed={failedHere}>
          <Page argument={page.argument} close={close}>
            {children}
          </Page>
        </ErrorBoundary>
      </DependencyScopeContext>
    </PageStackEntryContext>
  )
}
