import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, type Plugin, preview } from 'vite'
import { keepsPage } from './chromium'

/** To keep the whole app on each new phone is a quarter of a journey's work. */
const littleToKeep: Plugin = {
  name: 'little-to-keep',
  configurePreviewServer({ middlewares }) {
    middlewares.use('/files.js', ({ headers }, response, next) => {
      if (!headers.cookie?.includes(keepsPage)) return next()
      response.setHeader('Content-Type', 'text/javascript')
      response.end(`self.appVersion = { name: 'page', files: { '/': '' }, later: {} }`)
    })
  },
}

/** Serves the built app to all journeys, and the kit's pages to those that try a part alone, each on any free port. */
export default async function serveApp(): Promise<() => Promise<void>> {
  const [app, kit] = await Promise.all([serve('.', process.env.APP_BUILD), serve('kit', process.env.KIT_BUILD)])
  Object.assign(process.env, { APP_URL: app.url, KIT_URL: kit.url })
  return async () => {
    await Promise.all([app.close(), kit.close()])
  }
}

/** Builds it first unless that has been done. */
async function serve(root: string, finished?: string) {
  const ownFolder = finished ? undefined : await mkdtemp(join(tmpdir(), 'journeys_'))
  const outDir = ownFolder ?? join(process.cwd(), finished ?? '')
  if (ownFolder) await build({ root, build: { outDir, emptyOutDir: true }, logLevel: 'warn' })
  const server = await preview({
    root,
    plugins: [littleToKeep],
    build: { outDir },
    preview: { port: 0 },
    logLevel: 'warn',
  })
  return {
    url: server.resolvedUrls?.local[0],
    close: async () => {
      await server.close()
      if (ownFolder) await rm(ownFolder, { recursive: true })
    },
  }
}
