import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'

interface Modules {
  readonly getModuleInfo: (id: string) => { readonly importedIds: readonly string[] } | null
}

/**
 * Each is one file, with all that its pages need and the files before it don't have. On a slow line each further file
 * costs a journey, and on an old phone each costs a moment.
 */
const pagesOfFiles = {
  /** The first visit. */
  app: ['main.ts', 'features/sign_in/launch_page.tsx'],
  login: ['features/sign_in/login_page.tsx'],
  /** What menus and dialogs are made of, at home as before it. */
  controls: ['features/sign_in/help_menu.tsx', 'widgets/frames/dialog_frames.tsx'],
  /** What opens whenever somebody is signed in. */
  home: ['app/home/home_page.tsx', 'features/cameras/cameras_page.tsx'],
  /** What may open by itself then. */
  openings: readdirSync('src/features', { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('_entry_step.ts'))
    .map(file => `features/${file}`),
}

export const firstFiles = Object.keys(pagesOfFiles)

/** Puts what opens first into a few files. What comes later stays parted as its pages need it. */
export function firstFilesGroups() {
  let fileOf: Map<string, string> | undefined
  const groups = firstFiles.map((file, index) => ({
    name: (id: string, modules: Modules) => {
      fileOf ??= shareOut(modules)
      return fileOf.get(id) === file ? file : null
    },
    debugName: file,
    // Each takes along what it needs, unless one before it has that.
    priority: firstFiles.length - index,
  }))
  return [
    ...groups,
    // One file for all other icons, else each set of pages that share some would get one of its own.
    { name: 'icons', test: isIcon },
    // The same for what a tenth of all pages share.
    { name: 'common', minShareCount: 10 },
  ]
}

function shareOut(modules: Modules): Map<string, string> {
  const fileOf = new Map<string, string>()
  for (const [file, pages] of Object.entries(pagesOfFiles)) {
    const starts = pages.map(page => resolve('src', page))
    for (const id of reachableFrom(starts, modules)) if (!fileOf.has(id)) fileOf.set(id, file)
  }
  return fileOf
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
    for (const next of modules.getModuleInfo(id)?.importedIds ?? []) if (icons.has(nameOfIcon(next))) found.add(next)
  }
  return found
}

const isOwn = (id: string) => /\/src\/.*\.tsx?$/.test(id)
const nameOfIcon = (id: string) => (isIcon(id) ? id.replace(/^.*\/|\.\w+$/g, '') : '')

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
