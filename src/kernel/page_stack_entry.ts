import type { ComponentType, ReactNode } from 'react'
import { BehaviorSubject } from 'rxjs'
import { markAsUrgent } from '../platform/urgent_downloads'
import { reportError } from './error_reporting'
import type { LayoutRoute, PageProps, Route } from './route'
import { DependencyScope, type MultiPageFlow } from './scope'
import type { ObservableValue } from './state'

type AnyPage = ComponentType<PageProps<unknown, unknown> & { readonly children?: ReactNode }>

type PageState =
  | { readonly status: 'loading' }
  | { readonly status: 'ready'; readonly Page: AnyPage; readonly scope: DependencyScope }
  | { readonly status: 'failed' }

interface AnyPageModule {
  readonly default: AnyPage
  readonly registerPageDependencies?: (scope: DependencyScope, argument: unknown) => unknown
}

/** A flow that is open, with the scope shared by its pages. */
export interface ActiveMultiPageFlow {
  readonly flow: MultiPageFlow
  readonly scope: Promise<DependencyScope>
}

let lastId = 0

/** One page in the stack of open pages. Loads the page's code and creates its dependency scope. */
export class PageStackEntry {
  readonly id = ++lastId
  /** Called before the user goes back from this page. If it returns false, the page stays open. */
  leaveGuard: ((result: unknown) => boolean | Promise<boolean>) | undefined
  /**
   * Set when the page has finished its task while another page was on top of it. It closes with this result when the
   * user returns to it.
   */
  finished: { readonly result: unknown } | undefined
  readonly scope: Promise<DependencyScope>
  readonly #state = new BehaviorSubject<PageState>({ status: 'loading' })
  readonly #load: () => Promise<AnyPageModule>
  #ownScope: DependencyScope | undefined
  #isClosed = false
  #resolveScope: (scope: DependencyScope) => void = () => {}

  constructor(
    readonly path: string,
    readonly route: Route<never, never> | LayoutRoute,
    readonly argument: unknown,
    private readonly outer: Promise<DependencyScope>,
    readonly resolveResult: (result: unknown) => void,
    readonly flow?: ActiveMultiPageFlow,
  ) {
    // This cast is safe: the router's functions only accept an argument whose type matches the page.
    this.#load = route.load as () => Promise<AnyPageModule>
    this.scope = new Promise(resolve => {
      this.#resolveScope = resolve
    })
    void this.load()
  }

  get state(): ObservableValue<PageState> {
    return this.#state
  }

  /** Loads the page's code. Call this again to retry after a failure. */
  async load(): Promise<void> {
    this.#state.next({ status: 'loading' })
    try {
      const [page, outer] = await Promise.all([markAsUrgent(this.#load()), this.outer])
      if (this.#isClosed) return
      const scope =
        page.registerPageDependencies || this.route.kind === 'layout'
          ? this.#makeScope(page.registerPageDependencies, outer)
          : outer
      this.#resolveScope(scope)
      this.#state.next({ status: 'ready', Page: page.default, scope })
    } catch (error) {
      reportError(`page ${this.path}`, error)
      // Dispose everything that was created for the page before the error, since the next attempt creates it again.
      this.#ownScope?.dispose()
      this.#ownScope = undefined
      this.#state.next({ status: 'failed' })
    }
  }

  dispose(): void {
    this.#isClosed = true
    this.#ownScope?.dispose()
  }

  #makeScope(
    registerPageDependencies: AnyPageModule['registerPageDependencies'],
    outer: DependencyScope,
  ): DependencyScope {
    this.#ownScope = new DependencyScope(this.path, outer, this.route.kind === 'layout' ? 'home' : 'page')
    registerPageDependencies?.(this.#ownScope, this.argument)
    return this.#ownScope
  }
}
