import { resolve } from 'node:path'

interface Modules {
  readonly getModuleInfo: (id: string) => { readonly importedIds: readonly string[] } | null
}

const firstPages = ['src/main.ts', 'src/features/sign_in/launch_page.tsx'].map(file => resolve(file))

/**
 * Puts everything that the first visit needs into one file: on a slow line each further one costs a journey. What comes
 * later stays parted as its pages need it.
 */
export function firstVisitGroup() {
  let needed: Set<string> | undefined
  return {
    debugName: 'first visit',
    name: (id: string, modules: Modules) => {
      needed ??= reachableFrom(firstPages, modules)
      return needed.has(id) ? 'app' : null
    },
  }
}

function reachableFrom(starts: readonly string[], modules: Modules): Set<string> {
  const found = new Set(starts)
  // A set also visits what is added on the way.
  for (const id of found) for (const next of modules.getModuleInfo(id)?.importedIds ?? []) found.add(next)
  return found
}
