import type { Plugin } from 'vite'

/**
 * Replaces the module with the functions that the built code calls for each dynamic `import()`: `__vitePreloadThunk`
 * if the importing code uses only some of the module's exports, otherwise `__vitePreload`.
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
