import type { Plugin } from 'vite'

/** Replaces Vite's helper module. Vite calls the second function for imports of which only some exports are used. */
const helper = `
  import { bringCode } from '/src/platform/bring_code.ts'
  export const __vitePreload = bringCode
  export const __vitePreloadThunk = (load, files) => bringCode(load, files).then(use => use?.())
`

/**
 * Makes each `import()` of the built app load its files through `src/platform/bring_code.ts` instead of Vite's preload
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
