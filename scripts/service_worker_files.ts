import { basename } from 'node:path'
import type { Plugin } from 'vite'
import { initialChunks } from './initial_chunks.ts'
import { contentOf, hashOf } from './version_folder.ts'

/**
 * Files up to this size are cached at once, like all initial chunks. Larger ones are cached later, when the app is idle
 * on a good connection. An update also caches at once those that the previous version had.
 */
const maxInitialBytes = 300_000
/**
 * Files that the service worker doesn't cache in advance: source maps, country flags, fonts for rare letters, licenses,
 * and parts of SQLite that the app doesn't use.
 */
const notCachedAhead = /\.(map|svg)$|latin-ext|licenses|sqlite3-(worker1|opfs-async-proxy)/

/**
 * Writes `files.js`, which tells the service worker which files to cache for offline starts. It contains a hash of
 * each file, and a name for this version of the app.
 */
export function serviceWorkerFiles(): Plugin {
  return {
    name: 'app-files',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const files: Record<string, string> = { '/': '', '/icon.svg': '', '/manifest.webmanifest': '' }
        const later: Record<string, string> = {}
        let name = ''
        const isCode = ({ fileName }: { readonly fileName: string }) => fileName.endsWith('.js')
        // Scripts first: the other files are useless without them.
        const sortedFiles = Object.values(bundle).sort((one, other) => Number(isCode(other)) - Number(isCode(one)))
        for (const file of sortedFiles) {
          const content = contentOf(file)
          const isInitial = content.length <= maxInitialBytes || initialChunks.includes(basename(file.fileName, '.js'))
          // `index.html` contains the name of the folder with this version's code. That name is a hash of the code. So
          // the hash of `index.html` changes whenever any code changes.
          if (file.fileName === 'index.html') name = hashOf(content)
          else if (!notCachedAhead.test(file.fileName))
            (isInitial ? files : later)[`/${file.fileName}`] = hashOf(content)
        }
        const source = `self.appVersion = ${JSON.stringify({ name, files, later })}\n`
        this.emitFile({ type: 'asset', fileName: 'files.js', source })
      },
    },
  }
}
