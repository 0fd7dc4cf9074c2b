import { BehaviorSubject } from 'rxjs'
import type { BackButtonHandlerStack } from './back_button'
import { type ActiveMultiPageFlow, PageStackEntry } from './page_stack_entry'
import { type LayoutRoute, type Route, type RouteDefinitionOptions, resolveRelativeRoutePath } from './route'
import { DependencyScope, type MultiPageFlow } from './scope'
import type { ObservableValue } from './state'

/** The rest parameters with which a page gets its argument. Empty if the page needs none. */
type ArgumentParameters<Argument> = [Argument] extends [void]
  ? []
  : undefined extends Argument
    ? [argument?: Argument]
    : [argument: Argument]

/**
 * The stack of open pages. It's only kept in memory and not in the URL, since the arguments of pages can contain
 * functions. Some paths end with a slash, so that relative paths such as `./media_details` are appended to them.
 */
export class Router {
  readonly #pages = new BehaviorSubject<readonly PageStackEntry[]>([])
  readonly #rootScope: Promise<DependencyScope>
  readonly #removeBackHandler = new Map<PageStackEntry, () => void>()
  readonly #pagesWithRunningGuard = new Set<PageStackEntry>()

  constructor(
    root: DependencyScope,
    private readonly backButton: BackButtonHandlerStack,
    private readonly layouts: readonly LayoutRoute[] = [],
  ) {
    this.#rootScope = Promise.resolve(root)
  }

  /**
   * The open pages, bottom first. The first entry can be a layout around pages, such as the home page with its tabs.
   */
  get pages(): ObservableValue<readonly PageStackEntry[]> {
    return this.#pages
  }

  get paths(): readonly string[] {
    return this.#pages.value.filter(page => page.route.kind === 'page').map(page => page.path)
  }

  get currentRoutePath(): string {
    return this.paths.at(-1) ?? '/'
  }

  /** Whether the top page is asking the user if they want to leave it, or is still saving before it closes. */
  get isAskingToLeave(): boolean {
    const top = this.#pages.value.at(-1)
    return top !== undefined && this.#pagesWithRunningGuard.has(top)
  }

  isLowest(page: PageStackEntry): boolean {
    return this.#pages.value.find(({ route }) => route.kind === 'page') === page
  }

  /** Opens a page on top. Resolves to its result, or to undefined if the user goes back. */
  push<Argument, Result>(
    route: Route<Argument, Result>,
    ...args: ArgumentParameters<NoInfer<Argument>>
  ): Promise<Result | undefined> {
    return new Promise(resolve => {
      this.#show([...this.#pages.value, ...this.#open(route, args[0], this.#pages.value, resolve as Settle)])
    })
  }

  /**
   * Replaces the top page with a new page. The code that waits for the top page's result then gets the new page's
   * result.
   */
  replace<Argument, Result>(route: Route<Argument, Result>, ...args: ArgumentParameters<NoInfer<Argument>>): void {
    const top = this.#pages.value.at(-1)
    const below = top && this.isLowest(top) ? this.#openLayoutOf(route) : this.#pages.value.slice(0, -1)
    const opened = this.#open(route, args[0], below, top?.resolveResult ?? ignore, top)
    this.#show([...below, ...opened])
  }

  /** Closes all pages and opens this one. If the new page belongs to the open layout, the layout stays open. */
  navigate<Argument, Result>(route: Route<Argument, Result>, ...args: ArgumentParameters<NoInfer<Argument>>): void {
    const previous = this.#pages.value
    const kept = this.#openLayoutOf(route)
    const opened = this.#open(route, args[0], kept, ignore)
    this.#show([...kept, ...opened])
    for (const page of previous.toReversed()) if (!kept.includes(page)) page.resolveResult(page.finished?.result)
  }

  /** Closes the top page without calling its guard. */
  pop(result?: unknown): void {
    const top = this.#pages.value.at(-1)
    if (top && this.#canPop) this.close(top, result)
  }

  /** Closes the top page unless its guard refuses. Resolves to whether it was closed. */
  async maybePop(result?: unknown): Promise<boolean> {
    const top = this.#pages.value.at(-1)
    if (!top || !this.#canPop || this.isAskingToLeave) return false
    this.#pagesWithRunningGuard.add(top)
    try {
      if (top.leaveGuard && !(await top.leaveGuard(result))) return false
    } finally {
      this.#pagesWithRunningGuard.delete(top)
    }
    this.close(top, result)
    return true
  }

  /** Closes pages until `isWanted` accepts the top one. The bottom page always stays. */
  popUntil(isWanted: (path: string) => boolean): void {
    while (this.#canPop && !isWanted(this.currentRoutePath)) this.pop()
  }

  /** Closes a page and all above it. Does nothing if it is closed already. The bottom page always stays. */
  close(page: PageStackEntry, result?: unknown): void {
    const at = this.#pages.value.indexOf(page) + (this.isLowest(page) ? 1 : 0)
    if (at <= 0 || at === this.#pages.value.length) return
    const closed = this.#pages.value.slice(at)
    this.#show(this.#pages.value.slice(0, at))
    for (const each of closed.toReversed()) each.resolveResult(each === page ? result : each.finished?.result)
  }

  /**
   * Closes a page that has finished its task. If the user has opened other pages on top of it, it closes when the
   * user returns to it. Closing it earlier would also close the pages above it.
   */
  closeFinished(page: PageStackEntry, result?: unknown): void {
    if (this.#pages.value.at(-1) === page) this.close(page, result)
    else page.finished = { result }
  }

  /** Closes all pages of the flow. The opener of its first page gets the result. */
  finishFlow(flow: MultiPageFlow, result?: unknown): void {
    const first = this.#firstOf(flow)
    if (first) this.close(first, result)
  }

  #firstOf(flow: MultiPageFlow): PageStackEntry | undefined {
    return this.#pages.value.find(page => page.flow?.flow === flow)
  }

  #layoutOf({ layoutPath }: RouteDefinitionOptions): LayoutRoute | undefined {
    return this.layouts.find(({ path }) => path === layoutPath)
  }

  /** Returns the open layout if the route belongs to it. Otherwise, the layout closes, and the result is empty. */
  #openLayoutOf(route: RouteDefinitionOptions): readonly PageStackEntry[] {
    const layout = this.#layoutOf(route)
    return this.#pages.value.slice(0, 1).filter(lowest => lowest.route === layout)
  }

  get #canPop(): boolean {
    return this.paths.length > 1
  }

  #open<A, R>(
    route: Route<A, R>,
    argument: unknown,
    below: readonly PageStackEntry[],
    settle: Settle,
    replaced?: PageStackEntry,
  ) {
    const opened: PageStackEntry[] = []
    const layout = below.length === 0 ? this.#layoutOf(route) : undefined
    if (layout) opened.push(new PageStackEntry(layout.path, layout, undefined, this.#rootScope, ignore))
    const pageBelow = opened[0] ?? below.at(-1)
    const path = resolveRelativeRoutePath(route.path, replaced?.path ?? pageBelow?.path ?? '/')
    const surroundingScope = pageBelow?.scope ?? this.#rootScope
    const flow = route.flow && this.#flowOf(route.flow, [replaced, pageBelow], surroundingScope)
    const outer = flow && pageBelow?.flow !== flow ? flow.scope : surroundingScope
    opened.push(new PageStackEntry(path, route as unknown as Route<never, never>, argument, outer, settle, flow))
    return opened
  }

  #closeIfFinished(): void {
    const top = this.#pages.value.at(-1)
    if (top?.finished) this.close(top, top.finished.result)
  }

  /**
   * Returns the open flow that a new page joins. Starts a new flow if neither the replaced page nor the page below
   * belongs to `flow`.
   */
  #flowOf(
    flow: MultiPageFlow,
    before: readonly (PageStackEntry | undefined)[],
    outer: Promise<DependencyScope>,
  ): ActiveMultiPageFlow {
    const open = before.find(page => page?.flow?.flow === flow)?.flow
    return open ?? { flow, scope: outer.then(scope => new DependencyScope(flow.name, scope, flow)) }
  }

  #show(pages: readonly PageStackEntry[]): void {
    const previous = this.#pages.value
    this.#pages.next(pages)
    const endedFlows = new Set<ActiveMultiPageFlow>()
    for (const page of previous.toReversed()) {
      if (pages.includes(page)) continue
      this.#removeBackHandler.get(page)?.()
      this.#removeBackHandler.delete(page)
      page.dispose()
      if (page.flow && !pages.some(({ flow }) => flow === page.flow)) endedFlows.add(page.flow)
    }
    for (const { scope } of endedFlows) void scope.then(each => each.dispose())
    // The page that is now on top may have finished its task while it was covered. Close it after a moment: the code
    // that has just received the result of another page may open a new page first.
    if (pages.at(-1)?.finished) setTimeout(() => this.#closeIfFinished())
    // The bottom page gets no handler, so that the back button leaves the app there.
    for (const page of pages.filter(({ route }) => route.kind === 'page').slice(1)) {
      if (this.#removeBackHandler.has(page)) continue
      this.#removeBackHandler.set(
        page,
        this.backButton.add(() => void this.maybePop()),
      )
    }
  }
}

type Settle = (result: unknown) => void
const ignore: Settle = () => {}
