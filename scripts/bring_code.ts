import type { Plugin } from 'vite'

/** In its place: the second one is for imports of which only a part is used. */
const helper = `
  import { bringCode } from '/src/platform/bring_code.ts'
  export const __vitePreload = bringCode
  export const __vitePreloadThunk = (load, files) => bringCode(load, files).then(use => use?.())
`

/** Has `src/platform/bring_code.ts` do what the build's own helper does before each `import()`. */
export function bringCode(): Plugin {
  return {
    name: 'bring-code',
    apply: 'build',
    enforce: 'pre',
    load: { filter: { id: /^\0vite\/preload-helper\.js$/ }, handler: () => helper },
  }
}
