import type { Plugin } from 'vite'

/** The oldest browsers that the app runs in: the last one of many phones. */
export const oldestBrowsers = ['chrome100', 'safari15.4']

/** Came with exactly those, and with Firefox 97. */
const oldestSign = 'window.AbortSignal && AbortSignal.prototype.throwIfAborted'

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

const tooOld = 'This phone’s browser is too old for Quarrow Cam. Update it, then open the app again.'
const look = 'margin:40vh auto 0;max-width:34ch;text-align:center;font:18px/1.5 sans-serif;color:#eee'

/**
 * Loads that file before the app, in browsers that need it. Those that are older still only get a sentence. All others
 * pay for two questions.
 */
export function olderPhones(): Plugin {
  return {
    name: 'older-phones',
    buildStart() {
      if (this.environment.mode === 'build') this.emitFile({ type: 'chunk', id: source, name: 'older_phones' })
    },
    transformIndexHtml: {
      order: 'post',
      handler: (html, { bundle }) => {
        const built = Object.values(bundle ?? {}).find(file => file.name === 'older_phones' && file.type === 'chunk')
        const address = `/${built?.fileName ?? source}`
        // Written into the page while that is read, it runs before the app's own module.
        const bring = `<script type="module" src="${address}"><\\/script>`
        // Whatever follows is text, and hidden: the app doesn't start.
        const refuse = `<body style="background:#1b1b1f"><p style="${look}">${tooOld}</p><plaintext hidden>`
        const ask = [
          `if (!(${oldestSign})) document.write('${refuse}')`,
          `else if (!(${broughtAbilities.join(' && ')})) document.write('${bring}')`,
        ]
        return html.replace(/<meta charset[^>]*>/, `$&\n    <script>\n${ask.join('\n')}\n    </script>`)
      },
    },
  }
}
