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
import type { OpenPage } from './open_page'
import { Router } from './router'
import type { Get, Key, Scope } from './scope'
import { useValue } from './state'

export const ScopeContext = createContext<Scope | undefined>(undefined)
export const PageContext = createContext<OpenPage | undefined>(undefined)

/** The instance of a class that the page's scope, or an outer one, holds. */
export function useInstance<T>(key: Key<T>): T {
  const scope = useContext(ScopeContext)
  if (!scope) throw new Error(`${key.name} was asked for outside the app's scope`)
  return scope.get(key)
}

/** Gives what is drawn outside a page, such as its dialogs, the page's own instances. */
export function PageScope({ page, children }: { readonly page: OpenPage | undefined; readonly children: ReactNode }) {
  return page ? <ScopeOf page={page}>{children}</ScopeOf> : children
}

function ScopeOf({ page, children }: { readonly page: OpenPage; readonly children: ReactNode }) {
  const root = useContext(ScopeContext)
  const state = useValue(page.state)
  return (
    <PageContext value={page}>
      <ScopeContext value={state.status === 'ready' ? state.scope : root}>{children}</ScopeContext>
    </PageContext>
  )
}

/**
 * An instance for this component alone, made once and disposed with it. It lives on while the page sleeps under another
 * one, which ordinary effects don't.
 */
export function useOwn<T extends { dispose(): void }>(make: (get: Get) => T): T {
  const scope = useContext(ScopeContext)
  const [own] = useState(() => {
    if (!scope) throw new Error('An instance was asked for outside the app’s scope')
    return make(scope.get)
  })
  useInsertionEffect(() => () => own.dispose(), [own])
  return own
}

/** Does something when the page opens, and not again when it comes back from below another one, as effects do. */
export function useOpening(work: () => void): void {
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
 * Whether the user still looks at the page. To be asked before it leads on after a wait: they may have gone elsewhere, and
 * the router would open the next page there.
 */
export function useIsOnTop(): () => boolean {
  const page = useContext(PageContext)
  const { pages } = useRouter()
  return useCallback(() => pages.value.at(-1) === page, [pages, page])
}

/** Lets the page decide whether the user may go back; false keeps it open. */
export function useLeaveGuard(guard: (result: unknown) => boolean | Promise<boolean>): void {
  const page = useContext(PageContext)
  const ask = useEffectEvent(guard)
  useEffect(() => {
    if (!page) return
    page.guard = result => ask(result)
    return () => {
      page.guard = undefined
    }
  }, [page])
}

/**
 * While active, the back button does this instead of closing the page. It keeps its place while another page covers this
 * one, which ordinary effects wouldn't: they end when a page falls asleep.
 */
export function useBackHandler(isActive: boolean, handler: () => void): void {
  const backButton = useInstance(BackButton)
  const handle = useEffectEvent(handler)
  useInsertionEffect(() => (isActive ? backButton.add(() => handle()) : undefined), [backButton, isActive])
}
