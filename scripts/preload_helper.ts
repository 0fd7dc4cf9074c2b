import type { Plugin } from 'vite'

/**
 * The code that replaces Vite's preload helper. For each dynamic `import()`, the built code calls one of these
 * functions: `__vitePreloadThunk` if only some exports of the imported module are used, otherwise `__vitePreload`.
 */
const helper = `
  import { importModuleWithRecovery } from '/src/platform/load_code.ts'
  export const __vitePreload = importModuleWithRecovery
  export const __vitePreloadThunk = (load, files) => importModuleWithRecovery(load, files).then(use => use?.())
`

/** Files of optional services, which some users block in their browser. */
const optionalFiles = /\/loader-module-core\.js$/

/**
 * Makes each `import()` of the built app load its files through `src/platform/load_code.ts` instead of Vite's preload
 * helper. Vite lists no files for a module without imports, so its own file is added.
 */
export function preloadHelper(): Plugin {
  return {
    name: 'load-code',
    apply: 'build',
    enforce: 'pre',
    config: () => ({
      build: {
        modulePreload: {
          resolveDependencies: (file, needed) => (needed.length > 0 || optionalFiles.test(file) ? needed : [file]),
        },
      },
    }),
    load: { filter: { id: /^\0vite\/preload-helper\.js$/ }, handler: () => helper },
  }
}
