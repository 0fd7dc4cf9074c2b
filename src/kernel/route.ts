import type { ComponentType, ReactNode } from 'react'
import type { Flow, Scope } from './scope'

/** What every page gets: what its opener handed over, and the way to close with a result. */
export interface PageProps<Argument = void, Result = void> {
  readonly argument: Argument
  /** Closes this page, and with it whatever still lies on top of it. */
  readonly close: (result?: Result) => void
}

/** What a page's file exports. Its binds live as long as the page, for it and for the pages opened from it. */
interface PageModule<Argument, Result> {
  readonly default: ComponentType<PageProps<Argument, Result>>
  readonly binds?: (scope: Scope, argument: Argument) => unknown
}

/** A frame that stays while the page inside it changes, such as the home with its tabs. What it holds lives as long. */
export interface Shell {
  readonly kind: 'shell'
  readonly path: string
  readonly load: () => Promise<{
    readonly default: ComponentType<{ readonly children: ReactNode }>
    readonly binds?: (scope: Scope) => unknown
  }>
}

export interface RouteLook {
  readonly enter?: 'slide' | 'fade' | 'none'
  /** The page below stays painted, as behind a banner. */
  readonly isSeeThrough?: boolean
  /** The path of the shell that shows it inside when it lies at the bottom of the stack. */
  readonly tabOf?: string
  /** The pages that it belongs together with. What they share lives from the first to the last of them. */
  readonly flow?: Flow
}

/** A page's typed address. The page itself loads when it is first opened. */
export interface Route<Argument = void, Result = void> extends RouteLook {
  readonly kind: 'page'
  /** A path that begins with "./" lies beside the page it is opened from. */
  readonly path: string
  readonly load: () => Promise<PageModule<Argument, Result>>
}

export function route<Argument = void, Result = void>(
  path: string,
  load: () => Promise<PageModule<Argument, Result>>,
  look: RouteLook = {},
): Route<Argument, Result> {
  return { kind: 'page', path, load: once(load), ...look }
}

export function shell(path: string, load: Shell['load']): Shell {
  return { kind: 'shell', path, load: once(load) }
}

/** What has been loaded is there at once the next time, without the moment that the browser takes to find it again. */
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

export function resolvePath(path: string, opener: string): string {
  return path.startsWith('./') ? opener.slice(0, opener.lastIndexOf('/') + 1) + path.slice(2) : path
}
