import { basename } from 'node:path'
import type { Plugin } from 'vite'
import { firstFiles } from './first_visit.ts'
import { contentOf, signOf } from './version_folder.ts'

/** Larger ones wait for a quiet moment on a good line, unless the app begins with them. */
const mostBytes = 300_000
/** Pictures, such as the flags of all countries, rare letters and licenses come when they are seen. */
const whenNeeded = /\.(map|svg)$|latin-ext|licenses/

/**
 * Writes down which files the worker keeps for starts without a network, each with a sign of its content, and the version
 * that they make up.
 */
export function appFiles(): Plugin {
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
        // Code first: what it works with is of no use alone.
        const inOrder = Object.values(bundle).sort((one, other) => Number(isCode(other)) - Number(isCode(one)))
        for (const file of inOrder) {
          const content = contentOf(file)
          const isKept = content.length <= mostBytes || firstFiles.includes(basename(file.fileName, '.js'))
          // The page names the folder of this version's code: it changes with any of it.
          if (file.fileName === 'index.html') name = signOf(content)
          else if (!whenNeeded.test(file.fileName)) (isKept ? files : later)[`/${file.fileName}`] = signOf(content)
        }
        const source = `self.appVersion = ${JSON.stringify({ name, files, later })}\n`
        this.emitFile({ type: 'asset', fileName: 'files.js', source })
      },
    },
  }
}
