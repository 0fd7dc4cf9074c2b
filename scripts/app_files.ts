import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'

/** Larger ones wait until they are needed. */
const mostBytes = 300_000

/** Writes down which files the worker keeps for starts without a network, and the version that they make up. */
export function appFiles(): Plugin {
  return {
    name: 'app-files',
    apply: 'build',
    enforce: 'post',
    generateBundle(_, bundle) {
      const version = createHash('sha256')
      const files = ['/', '/icon.svg', '/manifest.webmanifest']
      for (const file of Object.values(bundle)) {
        const content = file.type === 'chunk' ? file.code : file.source
        if (file.fileName === 'index.html') version.update(content)
        else if (content.length <= mostBytes && !file.fileName.endsWith('.map')) files.push(`/${file.fileName}`)
      }
      // The page names the files that it begins with, and those name the others: it changes with any of them.
      const name = version.digest('hex').slice(0, 12)
      const source = `self.appVersion = ${JSON.stringify({ name, files })}\n`
      this.emitFile({ type: 'asset', fileName: 'files.js', source })
    },
  }
}
