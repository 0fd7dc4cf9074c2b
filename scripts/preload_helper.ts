import type { Plugin } from 'vite'

/**
 * Replaces the module that Vite calls for each dynamic `import()`. It calls the second function if the importing code uses
 * only some of the module's exports.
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
