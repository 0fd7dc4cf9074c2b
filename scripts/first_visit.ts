import { readFileSync } from 'node:fs'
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
      if (needed.has(id)) return 'app'
      // One file for all, else each set of pages that share some would get one of its own.
      return isIcon(id) ? 'icons' : null
    },
  }
}

const isIcon = (id: string) => id.includes('/lucide-react/dist/esm/icons/')

function reachableFrom(starts: readonly string[], modules: Modules): Set<string> {
  const found = new Set(starts)
  // A set also visits what is added on the way.
  for (const id of found) {
    for (const next of modules.getModuleInfo(id)?.importedIds ?? []) if (!isIcon(next)) found.add(next)
  }
  // Their package names all of them in one file, which doesn't tell who uses which.
  const icons = new Set([...found].filter(isOwn).flatMap(iconsIn))
  for (const id of found) {
    for (const next of modules.getModuleInfo(id)?.importedIds ?? []) if (icons.has(fileOf(next))) found.add(next)
  }
  return found
}

const isOwn = (id: string) => /\/src\/.*\.tsx?$/.test(id)
const fileOf = (id: string) => (isIcon(id) ? id.replace(/^.*\/|\.\w+$/g, '') : '')

/** By the names of their files: `CircleCheck` stands in "circle-check". */
const iconsIn = (id: string): readonly string[] =>
  [...readFileSync(id, 'utf8').matchAll(/import \{([^}]*)\} from 'lucide-react'/g)].flatMap(([, names = '']) =>
    names.split(',').map(name =>
      name
        .replace(/ as .*/, '')
        .trim()
        .replace(/(?<=.)([A-Z]|\d+)/g, '-$1')
        .toLowerCase(),
    ),
  )
