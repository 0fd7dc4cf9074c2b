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
import { BackButtonHandlerStack } from './back_button'
import type { PageStackEntry } from './page_stack_entry'
import { Router } from './router'
import type { DependencyGetter, DependencyKey, DependencyScope } from './scope'
import { useObservableValue } from './state'

export const DependencyScopeContext = createContext<DependencyScope | undefined>(undefined)
export const PageStackEntryContext = createContext<PageStackEntry | undefined>(undefined)

/** Returns the function that gets the instance of a class from the page's scope or an outer one. */
export function useDependencyGetter(): DependencyGetter {
  const scope = useContext(DependencyScopeContext)
  if (!scope) throw new Error('The component is outside the app’s scope')
  return scope.get
}

/** Returns the instance of a class from the page's scope or an outer one. */
export function useDependency<T>(key: DependencyKey<T>): T {
  return useDependencyGetter()(key)
}

/** Provides a page's scope to components outside its element, such as its dialogs. */
export function PageContextProvider({
  page,
  children,
}: {
  readonly page: PageStackEntry | undefined
  readonly children: ReactNode
}) {
  return page ? <PageScopeProvider page={page}>{children}</PageScopeProvider> : children
}

function PageScopeProvider({ page, children }: { readonly page: PageStackEntry; readonly children: ReactNode }) {
  const root = useContext(DependencyScopeContext)
  const state = useObservableValue(page.state)
  return (
    <PageStackEntryContext value={page}>
      <DependencyScopeContext value={state.status === 'ready' ? state.scope : root}>{children}</DependencyScopeContext>
    </PageStackEntryContext>
  )
}

/**
 * Creates an instance for this component and disposes it on unmount. The instance is kept while another page covers
 * this one. An effect would dispose it then, since React runs the cleanup functions of hidden pages.
 */
export function useDisposable<T extends { dispose(): void }>(make: (get: DependencyGetter) => T): T {
  const get = useDependencyGetter()
  const [instance] = useState(() => make(get))
  useInsertionEffect(() => () => instance.dispose(), [instance])
  return instance
}

/** Runs once when the page opens. An effect would run again each time a page on top of this one closes. */
export function useOnPageOpen(work: () => void): void {
  const hasRun = useRef(false)
  useEffect(() => {
    if (hasRun.current) return
    hasRun.current = true
    work()
  })
}

export function useRouter(): Router {
  return useDependency(Router)
}

/**
 * Returns a function that tells whether this page is on top. Call it after an `await`, before opening another page,
 * since the user may have left this page.
 */
export function useCheckIfPageIsOnTop(): () => boolean {
  const page = useContext(PageStackEntryContext)
  const { pages } = useRouter()
  return useCallback(() => pages.value.at(-1) === page, [pages, page])
}

/**
 * Calls `guard` when the user goes back from this page. If it returns false, the page stays open. A guard that saves
 * first should call `close` and return false. If it returns true, pages that a link has opened on top meanwhile close,
 * too.
 */
export function usePageLeaveGuard(guard: (result: unknown) => boolean | Promise<boolean>): void {
  const page = useContext(PageStackEntryContext)
  const callGuard = useEffectEvent(guard)
  useEffect(() => {
    if (!page) return
    page.leaveGuard = result => callGuard(result)
    return () => {
      page.leaveGuard = undefined
    }
  }, [page])
}

/**
 * While active, the back button calls `handler` instead of closing the page. If there are several handlers, the back
 * button calls the newest one. `useInsertionEffect` adds the handler only once. `useEffect` would add it again when a
 * page on top of this one closes, which would make it the newest handler.
 */
export function useBackHandler(isActive: boolean, handler: () => void): void {
  const backButton = useDependency(BackButtonHandlerStack)
  const handle = useEffectEvent(handler)
  useInsertionEffect(() => (isActive ? backButton.add(() => handle()) : undefined), [backButton, isActive])
}
