import type { Plugin } from 'vite'

/** The oldest supported browser versions. Many old phones can't install newer ones. */
export const oldestBrowsers = ['chrome100', 'safari15.4']

/**
 * JavaScript expression that checks whether the browser is supported. The oldest supported versions of Chrome and
 * Safari were the first ones with this feature. Firefox has had it since version 97.
 */
const supportCheck = 'window.AbortSignal && AbortSignal.prototype.throwIfAborted'

/** Features that the app uses and some supported browsers lack. `src/platform/older_phones.ts` polyfills them. */
export const polyfilledFeatures = [
  'URL.canParse',
  'AbortSignal.any',
  'AbortSignal.timeout',
  'Array.prototype.toReversed',
  'Array.prototype.toSorted',
  'Array.prototype.toSpliced',
  'Array.prototype.with',
]

const polyfillsFile = 'src/platform/older_phones.ts'

const unsupportedMessage = 'This phone’s browser is too old for Quarrow Cam. Update it, then open the app again.'
const messageStyle = 'margin:40vh auto 0;max-width:34ch;text-align:center;font:18px/1.5 sans-serif;color:#eee'

/**
 * Adds two quick checks to the start of the app. Browsers that need polyfills load them first. Unsupported browsers
 * only show a message.
 */
export function oldBrowsers(): Plugin {
  return {
    name: 'older-phones',
    buildStart() {
      if (this.environment.mode === 'build') this.emitFile({ type: 'chunk', id: polyfillsFile, name: 'older_phones' })
    },
    transformIndexHtml: {
      order: 'post',
      handler: (html, { bundle }) => {
        const polyfillsChunk = Object.values(bundle ?? {}).find(
          file => file.name === 'older_phones' && file.type === 'chunk',
        )
        const address = `/${polyfillsChunk?.fileName ?? polyfillsFile}`
        // `document.write` adds this script above the app's own script, so the polyfills run first.
        const loadPolyfills = `<script type="module" src="${address}"><\\/script>`
        // `<plaintext hidden>` turns the rest of the page into hidden text, so the app doesn't start.
        const showUnsupported = `<body style="background:#1b1b1f"><p style="${messageStyle}">${unsupportedMessage}</p><plaintext hidden>`
        const checks = [
          `if (!(${supportCheck})) document.write('${showUnsupported}')`,
          `else if (!(${polyfilledFeatures.join(' && ')})) document.write('${loadPolyfills}')`,
        ]
        return html.replace(/<meta charset[^>]*>/, `$&\n    <script>\n${checks.join('\n')}\n    </script>`)
      },
    },
  }
}
