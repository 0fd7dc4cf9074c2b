import { Activity, type ReactNode, useCallback } from 'react'
import { Boundary } from './boundary'
import type { OpenPage } from './open_page'
import { PageContext, ScopeContext, useRouter } from './page_context'
import styles from './router_view.module.css'
import { useValue } from './state'

export interface RouterViewProps {
  /** Shown while a page's code is on its way. */
  readonly loading: ReactNode
  /** Shown when it didn't arrive, or when the page broke down. There is no way back from the lowest page. */
  readonly failed: (tryAgain: () => void, goBack: (() => void) | undefined) => ReactNode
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
  const failedHere = (tryAgain: () => void) => failed(tryAgain, router.isLowest(page) ? undefined : close)
  if (state.status === 'loading') return loading
  if (state.status === 'failed') return failedHere(() => void page.load())
  const { Page, scope } = state
  return (
    <PageContext value={page}>
      <ScopeContext value={scope}>
        <Boundary where={`page ${page.path}`} failed={failedHere}>
          <Page argument={page.argument} close={close}>
            {children}
          </Page>
        </Boundary>
      </ScopeContext>
    </PageContext>
  )
}
