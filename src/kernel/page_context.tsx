import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useInsertionEffect,
  useRef,
  useState,
} from 'react'
import { BackButton } from './back_button'
import type { PageInstance } from './page_instance'
import { Router } from './router'
import type { Get, InstanceKey, Scope } from './scope'
import { useValue } from './state'

export const ScopeContext = createContext<Scope | undefined>(undefined)
export const PageContext = createContext<PageInstance | undefined>(undefined)

/** Returns the instance of a class from the page's scope or an outer one. */
export function useInstance<T>(key: InstanceKey<T>): T {
  const scope = useContext(ScopeContext)
  if (!scope) throw new Error(`${key.name} was asked for outside the app's scope`)
  return scope.get(key)
}

/** Provides a page's scope to components outside its element, such as its dialogs. */
export function PageScope({
  page,
  children,
}: {
  readonly page: PageInstance | undefined
  readonly children: ReactNode
}) {
  return page ? <ScopeOf page={page}>{children}</ScopeOf> : children
}

function ScopeOf({ page, children }: { readonly page: PageInstance; readonly children: ReactNode }) {
  const root = useContext(ScopeContext)
  const state = useValue(page.state)
  return (
    <PageContext value={page}>
      <ScopeContext value={state.status === 'ready' ? state.scope : root}>{children}</ScopeContext>
    </PageContext>
  )
}

/**
 * Creates an instance for this component and disposes it on unmount. The instance is kept while another page covers
 * this one. An effect would dispose it then, since React runs the cleanup functions of hidden pages.
 */
export function useDisposable<T extends { dispose(): void }>(make: (get: Get) => T): T {
  const scope = useContext(ScopeContext)
  const [own] = useState(() => {
    if (!scope) throw new Error('An instance was asked for outside the app’s scope')
    return make(scope.get)
  })
  useInsertionEffect(() => () => own.dispose(), [own])
  return own
}

/** Runs once when the page opens. An effect would run again each time the page is uncovered. */
export function useOnOpen(work: () => void): void {
  const hasBegun = useRef(false)
  useEffect(() => {
    if (hasBegun.current) return
    hasBegun.current = true
    work()
  })
}

export function useRouter(): Router {
  return useInstance(Router)
}

/**
 * Returns a function that tells whether this page is on top. Check it after an `await`, before opening another page: the
 * user may be somewhere else by then, and the router would open it there.
 */
export function useIsOnTop(): () => boolean {
  const page = useContext(PageContext)
  const { pages } = useRouter()
  return useCallback(() => pages.value.at(-1) === page, [pages, page])
}

/** Calls `guard` before the user leaves the page with back. False keeps the page open. */
export function useLeaveGuard(guard: (result: unknown) => boolean | Promise<boolean>): void {
  const page = useContext(PageContext)
  const ask = useEffectEvent(guard)
  useEffect(() => {
    if (!page) return
    page.leaveGuard = result => ask(result)
    return () => {
      page.leaveGuard = undefined
    }
  }, [page])
}

/**
 * While active, the back button calls `handler` instead of closing the page. The back button always calls the newest
 * handler. This one keeps its place in that order while another page covers this page. If an effect added it, it would
 * become the newest one again when the page is uncovered.
 */
export function useBackHandler(isActive: boolean, handler: () => void): void {
  const backButton = useInstance(BackButton)
  const handle = useEffectEvent(handler)
  useInsertionEffect(() => (isActive ? backButton.add(() => handle()) : undefined), [backButton, isActive])
}
