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

/**
 * Makes each `import()` of the built app load its files through `src/platform/load_code.ts` instead of Vite's preload
 * helper.
 */
export function preloadHelper(): Plugin {
  return {
    name: 'load-code',
    apply: 'build',
    enforce: 'pre',
    load: { filter: { id: /^\0vite\/preload-helper\.js$/ }, handler: () => helper },
  }
}
