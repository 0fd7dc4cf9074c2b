import { Activity, Component, type ReactNode, useCallback } from 'react'
import { reportFault } from './faults'
import type { OpenPage } from './open_page'
import { PageContext, ScopeContext, useRouter } from './page_context'
import styles from './router_view.module.css'
import { useValue } from './state'

export interface RouterViewProps {
  /** Shown while a page's code is on its way. */
  readonly loading: ReactNode
  /** Shown when it didn't arrive, or when the page broke down. */
  readonly failed: (tryAgain: () => void) => ReactNode
}

/** Draws the stack. Covered pages stay mounted but asleep: state kept, effects and subscriptions released. */
export function RouterView(props: RouterViewProps): ReactNode {
  const pages = useValue(useRouter().pages)
  const [bottom, ...others] = pages
  const isShell = bottom?.route.kind === 'shell'
  const inShell = isShell ? others[0] : undefined
  const drawn = inShell ? [bottom, ...others.slice(1)] : pages
  const lowestSeen = lowestSeenIndex(drawn)
  return drawn.map((page, index) =>
    page ? (
      <Activity key={page.id} mode={index < lowestSeen ? 'hidden' : 'visible'}>
        <div
          className={styles.page}
          data-enter={page.route.kind === 'page' ? (page.route.enter ?? 'slide') : 'none'}
          data-see-through={isSeeThrough(page)}
          inert={index < drawn.length - 1}
        >
          <PageHost page={page} {...props}>
            {page === bottom && inShell && <PageHost key={inShell.id} page={inShell} {...props} />}
          </PageHost>
        </div>
      </Activity>
    ) : null,
  )
}

function isSeeThrough(page: OpenPage | undefined): boolean {
  return page?.route.kind === 'page' && page.route.isSeeThrough === true
}

function lowestSeenIndex(pages: readonly (OpenPage | undefined)[]): number {
  let index = pages.length - 1
  while (index > 0 && isSeeThrough(pages[index])) index--
  return index
}

function PageHost({ page, loading, failed, children }: RouterViewProps & { page: OpenPage; children?: ReactNode }) {
  const router = useRouter()
  const state = useValue(page.state)
  const close = useCallback((result?: unknown) => router.close(page, result), [router, page])
  if (state.status === 'loading') return loading
  if (state.status === 'failed') return failed(() => void page.load())
  const { Page, scope } = state
  return (
    <PageContext value={page}>
      <ScopeContext value={scope}>
        <PageBoundary path={page.path} failed={failed}>
          <Page argument={page.argument} close={close}>
            {children}
          </Page>
        </PageBoundary>
      </ScopeContext>
    </PageContext>
  )
}

/** Keeps one broken page from taking the app down. */
class PageBoundary extends Component<{ path: string; failed: RouterViewProps['failed']; children: ReactNode }> {
  override state = { isBroken: false }

  static getDerivedStateFromError() {
    return { isBroken: true }
  }

  override componentDidCatch(error: unknown) {
    reportFault(`page ${this.props.path}`, error)
  }

  override render() {
    return this.state.isBroken ? this.props.failed(() => this.setState({ isBroken: false })) : this.props.children
  }
}
