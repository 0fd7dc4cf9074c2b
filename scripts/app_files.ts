import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { firstFiles } from './first_visit.ts'

/** Larger ones wait for a quiet moment on a good line, unless the app begins with them. */
const mostBytes = 300_000
/** Pictures, such as the flags of all countries, rare letters and licenses come when they are seen. */
const whenNeeded = /\.(map|svg)$|latin-ext|licenses/

/** Writes down which files the worker keeps for starts without a network, and the version that they make up. */
export function appFiles(): Plugin {
  return {
    name: 'app-files',
    apply: 'build',
    enforce: 'post',
    generateBundle(_, bundle) {
      const version = createHash('sha256')
      const files = ['/', '/icon.svg', '/manifest.webmanifest']
      const later: string[] = []
      for (const file of Object.values(bundle)) {
        const content = file.type === 'chunk' ? file.code : file.source
        const isFirst = file.type === 'chunk' && firstFiles.includes(file.name)
        const isKept = isFirst || content.length <= mostBytes
        if (file.fileName === 'index.html') version.update(content)
        else if (!whenNeeded.test(file.fileName)) (isKept ? files : later).push(`/${file.fileName}`)
      }
      // The page names the files that it begins with, and those name the others: it changes with any of them.
      const name = version.digest('hex').slice(0, 12)
      const source = `self.appVersion = ${JSON.stringify({ name, files, later })}\n`
      this.emitFile({ type: 'asset', fileName: 'files.js', source })
    },
  }
}
