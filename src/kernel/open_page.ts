import type { ComponentType, ReactNode } from 'react'
import { BehaviorSubject } from 'rxjs'
import { reportFault } from './faults'
import type { PageProps, Route, Shell } from './route'
import { type Flow, Scope } from './scope'
import type { Value } from './state'

type AnyPage = ComponentType<PageProps<unknown, unknown> & { readonly children?: ReactNode }>

type PageState =
  | { readonly status: 'loading' }
  | { readonly status: 'ready'; readonly Page: AnyPage; readonly scope: Scope }
  | { readonly status: 'failed' }

interface AnyPageModule {
  readonly default: AnyPage
  readonly binds?: (scope: Scope, argument: unknown) => unknown
}

/** A flow from its first page to its last. */
export interface OpenFlow {
  readonly flow: Flow
  readonly scope: Promise<Scope>
}

let lastId = 0

/** One page in the stack: its code arrives, its scope is made within that of the page below, its opener waits. */
export class OpenPage {
  readonly id = ++lastId
  /** Asked before the user leaves the page by going back; refuses with false. */
  guard: ((result: unknown) => boolean | Promise<boolean>) | undefined
  /** Set when the page has finished under another one. It closes with this result when the user returns to it. */
  finished: { readonly result: unknown } | undefined
  readonly scope: Promise<Scope>
  readonly #state = new BehaviorSubject<PageState>({ status: 'loading' })
  readonly #load: () => Promise<AnyPageModule>
  #own: Scope | undefined
  #isClosed = false
  #hasScope: (scope: Scope) => void = () => {}

  constructor(
    readonly path: string,
    readonly route: Route<never, never> | Shell,
    readonly argument: unknown,
    private readonly outer: Promise<Scope>,
    readonly settle: (result: unknown) => void,
    readonly flow?: OpenFlow,
  ) {
    // The router's signatures have matched argument and page; from here on they only travel together.
    this.#load = route.load as () => Promise<AnyPageModule>
    this.scope = new Promise(resolve => {
      this.#hasScope = resolve
    })
    void this.load()
  }

  get state(): Value<PageState> {
    return this.#state
  }

  /** Also the way to try again when the page's code didn't arrive. */
  async load(): Promise<void> {
    this.#state.next({ status: 'loading' })
    try {
      const [page, outer] = await Promise.all([this.#load(), this.outer])
      if (this.#isClosed) return
      const scope = page.binds || this.route.kind === 'shell' ? this.#makeScope(page.binds, outer) : outer
      this.#hasScope(scope)
      this.#state.next({ status: 'ready', Page: page.default, scope })
    } catch (error) {
      reportFault(`page ${this.path}`, error)
      // What was bound before the fault must not go on beside what the next try makes.
      this.#own?.dispose()
      this.#own = undefined
      this.#state.next({ status: 'failed' })
    }
  }

  dispose(): void {
    this.#isClosed = true
    this.#own?.dispose()
  }

  #makeScope(binds: AnyPageModule['binds'], outer: Scope): Scope {
    this.#own = new Scope(this.path, outer, this.route.kind === 'shell' ? 'home' : 'page')
    binds?.(this.#own, this.argument)
    return this.#own
  }
}
