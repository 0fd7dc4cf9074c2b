import type { ComponentType, ReactNode } from 'react'
import type { DependencyScope, MultiPageFlow } from './scope'

/** Props of every page: the argument from its opener, and a function that closes it with a result. */
export interface PageProps<Argument = void, Result = void> {
  readonly argument: Argument
  /** Closes this page. If another page is on top of it, it closes when the user returns to it. */
  readonly close: (result?: Result) => void
}

/**
 * Exports of a page's file. `registerPageDependencies` can add instances to the page's scope. Pages that are
 * opened from this page can use them, too.
 */
interface PageModule<Argument, Result> {
  readonly default: ComponentType<PageProps<Argument, Result>>
  readonly registerPageDependencies?: (scope: DependencyScope, argument: Argument) => unknown
}

/** A layout that stays while the page inside it changes, such as the home with its tabs. It has a scope of its own. */
export interface LayoutRoute {
  readonly kind: 'layout'
  readonly path: string
  readonly load: () => Promise<{
    readonly default: ComponentType<{ readonly children: ReactNode }>
    readonly registerPageDependencies?: (scope: DependencyScope) => unknown
  }>
}

export interface RouteDefinitionOptions {
  readonly enter?: 'slide' | 'fade' | 'none'
  /** Whether the page below stays visible, for example behind a banner. */
  readonly isTransparent?: boolean
  /** Path of the layout around the page, such as the home with its tabs. Ignored if the page covers another page. */
  readonly layoutPath?: string
  /** The flow that the page belongs to. Its scope is shared by the flow's pages and disposed after the last of them. */
  readonly flow?: MultiPageFlow
}

/**
 * Defines a page: its path, a function that loads its code, and the types of its argument and result. The code is
 * loaded when the page is first opened.
 */
export interface Route<Argument = void, Result = void> extends RouteDefinitionOptions {
  readonly kind: 'page'
  /** A path that begins with "./" is relative to the page it is opened from. */
  readonly path: string
  readonly load: () => Promise<PageModule<Argument, Result>>
}

export function defineRoute<Argument = void, Result = void>(
  path: string,
  load: () => Promise<PageModule<Argument, Result>>,
  options: RouteDefinitionOptions = {},
): Route<Argument, Result> {
  return { kind: 'page', path, load: once(load), ...options }
}

/**
 * Loads the code of a page before it's needed, so that it opens even if the connection is lost until then. Ignores
 * failures: the page loads again when it opens.
 */
export function preloadPage({ load }: { readonly load: () => Promise<unknown> }): void {
  load().catch(() => {})
}

export function defineLayoutRoute(path: string, load: LayoutRoute['load']): LayoutRoute {
  return { kind: 'layout', path, load: once(load) }
}

/**
 * Calls `load` only once and caches the module, since even an `import()` of a loaded module takes the browser a moment.
 * After a failure, the next call tries again.
 */
function once<T>(load: () => Promise<T>): () => Promise<T> {
  let loaded: Promise<T> | undefined
  return () => {
    loaded ??= load().catch(error => {
      loaded = undefined
      throw error
    })
    return loaded
  }
}

export function resolveRelativeRoutePath(path: string, opener: string): string {
  return path.startsWith('./') ? opener.slice(0, opener.lastIndexOf('/') + 1) + path.slice(2) : path
}
