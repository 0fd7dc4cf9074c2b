import type { Plugin } from 'vite'

/** Replaces Vite's helper module. Vite calls the second function for imports of which only some exports are used. */
const helper = `
  import { loadCode } from '/src/platform/load_code.ts'
  export const __vitePreload = loadCode
  export const __vitePreloadThunk = (load, files) => loadCode(load, files).then(use => use?.())
`

/**
 * Makes each `import()` of the built app load its files through `src/platform/load_code.ts` instead of Vite's preload
 * helper.
 */
export function preloadHelper(): Plugin {
  return {
    name: 'bring-code',
    apply: 'build',
    enforce: 'pre',
    load: { filter: { id: /^\0vite\/preload-helper\.js$/ }, handler: () => helper },
  }
}
