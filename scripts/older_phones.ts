import type { Plugin } from 'vite'

/** The oldest browsers that the app runs in: the last one of many phones. */
export const oldestBrowsers = ['chrome100', 'safari15.4']

/** What the app uses and some of them lack. `src/platform/older_phones.ts` brings it. */
export const broughtAbilities = [
  'URL.canParse',
  'AbortSignal.any',
  'AbortSignal.timeout',
  'Array.prototype.toReversed',
  'Array.prototype.toSorted',
  'Array.prototype.toSpliced',
  'Array.prototype.with',
]

const source = 'src/platform/older_phones.ts'

/** Loads that file before the app, in browsers that need it. All others pay only for the question. */
export function olderPhones(): Plugin {
  return {
    name: 'older-phones',
    buildStart() {
      if (this.environment.mode === 'build') this.emitFile({ type: 'chunk', id: source, name: 'older_phones' })
    },
    transformIndexHtml: {
      order: 'post',
      handler: (_, { bundle }) => {
        const built = Object.values(bundle ?? {}).find(file => file.name === 'older_phones' && file.type === 'chunk')
        const address = `/${built?.fileName ?? source}`
        // Written into the page while that is read, it runs before the app's own module.
        const load = `document.write('<script type="module" src="${address}"><\\/script>')`
        return [
          { tag: 'script', children: `if (!(${broughtAbilities.join(' && ')})) ${load}`, injectTo: 'head-prepend' },
        ]
      },
    },
  }
}
