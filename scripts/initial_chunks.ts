import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'

interface Modules {
  readonly getModuleInfo: (id: string) => { readonly importedIds: readonly string[] } | null
}

/**
 * The chunks that load first, with the pages they are for. Each chunk contains everything its pages need, except what
 * earlier chunks already contain. There are only a few chunks, because each additional file makes the start slower on a
 * bad connection or an old phone.
 */
const pagesByChunk = {
  /** The launch page, which everybody sees at the first visit. */
  app: ['main.ts', 'features/sign_in/launch_page.tsx'],
  login: ['features/sign_in/login_page.tsx'],
  /** Menus and dialogs, which are used before and after signing in. */
  controls: ['features/sign_in/help_menu.tsx', 'widgets/frames/dialog_frames.tsx'],
  /** The home page, which opens at every start if somebody is signed in. */
  home: ['app/home/home_page.tsx', 'features/cameras/cameras_page.tsx'],
  /** Pages that may open automatically after the home page. */
  openings: readdirSync('src/features', { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('_startup_prompt.ts'))
    .map(file => `features/${file}`),
}

export const initialChunks = Object.keys(pagesByChunk)

/** Chunk groups for the bundler: a few chunks for the first pages. The rest stays split by page. */
export function initialChunkGroups() {
  let chunkOf: Map<string, string> | undefined
  const groups = initialChunks.map((chunk, index) => ({
    name: (id: string, modules: Modules) => {
      chunkOf ??= assignModules(modules)
      return chunkOf.get(id) === chunk ? chunk : null
    },
    debugName: chunk,
    // A chunk also includes its dependencies, unless a chunk with a higher priority has them.
    priority: initialChunks.length - index,
  }))
  return [
    ...groups,
    // One chunk for all other icons. Otherwise each set of pages that shares some icons would get its own chunk.
    { name: 'icons', test: isIcon },
    // One chunk for all modules that at least ten pages share.
    { name: 'common', minShareCount: 10 },
  ]
}

function assignModules(modules: Modules): Map<string, string> {
  const chunkOf = new Map<string, string>()
  for (const [chunk, pages] of Object.entries(pagesByChunk)) {
    const starts = pages.map(page => resolve('src', page))
    for (const id of reachableFrom(starts, modules)) if (!chunkOf.has(id)) chunkOf.set(id, chunk)
  }
  return chunkOf
}

const isIcon = (id: string) => id.includes('/lucide-react/dist/esm/icons/')

function reachableFrom(starts: readonly string[], modules: Modules): Set<string> {
  const found = new Set(starts)
  // The loop also visits the modules that it adds to the set.
  for (const id of found) {
    for (const next of modules.getModuleInfo(id)?.importedIds ?? []) if (!isIcon(next)) found.add(next)
  }
  // The icon package exports all icons from one file, so the import graph doesn't show which module uses which icon.
  const icons = new Set([...found].filter(isAppModule).flatMap(iconsIn))
  for (const id of found) {
    for (const next of modules.getModuleInfo(id)?.importedIds ?? []) if (icons.has(nameOfIcon(next))) found.add(next)
  }
  return found
}

const isAppModule = (id: string) => /\/src\/.*\.tsx?$/.test(id)
const nameOfIcon = (id: string) => (isIcon(id) ? id.replace(/^.*\/|\.\w+$/g, '') : '')

/** The file names of the icons that a module imports, such as `circle-check` for `CircleCheck`. */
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
