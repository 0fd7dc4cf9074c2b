import { createHash } from 'node:crypto'
import type { Plugin, Rollup } from 'vite'

/** Where the build first lays code and styles. */
const draft = 'assets/draft'

/** How the build names its files: only pictures, fonts and the like carry a sign of their content. */
export const fileNames = {
  entryFileNames: `${draft}/[name].js`,
  chunkFileNames: `${draft}/[name].js`,
  assetFileNames: ({ names }: { readonly names: readonly string[] }) =>
    names.some(name => name.endsWith('.css')) ? `${draft}/[name][extname]` : 'assets/[name]-[hash][extname]',
}

export const contentOf = (file: Rollup.OutputAsset | Rollup.OutputChunk) =>
  file.type === 'chunk' ? file.code : file.source

export const signOf = (...contents: readonly (string | Uint8Array)[]) => {
  const hash = createHash('sha256')
  for (const content of contents) hash.update(content)
  return hash.digest('hex').slice(0, 12)
}

/**
 * Lays a version's code and styles into a folder of its own. In there they call each other by names that stay, so a
 * changed line changes one file, and the worker has only that one to fetch. With signs of their content in the names,
 * every file that names it would change as well, and those that name these.
 */
export function versionFolder(): Plugin {
  return {
    name: 'version-folder',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      // Behind what the build itself still writes into the files.
      order: 'post',
      handler(_, bundle) {
        const files = Object.values(bundle).filter(({ fileName }) => fileName.startsWith(draft))
        files.sort((one, other) => (one.fileName < other.fileName ? -1 : 1))
        const folder = `assets/${signOf(...files.flatMap(file => [file.fileName, contentOf(file)]))}`
        for (const file of files) {
          delete bundle[file.fileName]
          this.emitFile({ type: 'asset', fileName: file.fileName.replace(draft, folder), source: contentOf(file) })
        }
        const page = bundle['index.html']
        if (page?.type === 'asset') page.source = String(page.source).replaceAll(draft, folder)
      },
    },
  }
}
