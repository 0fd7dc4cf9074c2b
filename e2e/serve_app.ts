import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, type Plugin, preview } from 'vite'
import { cachePageOnlyCookie } from './chromium'

/**
 * Makes the service worker cache only the app's HTML page. Caching the whole app would take a quarter of each test's
 * time.
 */
const cacheOnlyPage: Plugin = {
  name: 'cache-only-page',
  configurePreviewServer({ middlewares }) {
    middlewares.use('/files.js', ({ headers }, response, next) => {
      if (!headers.cookie?.includes(cachePageOnlyCookie)) return next()
      response.setHeader('Content-Type', 'text/javascript')
      response.end(`self.appVersion = { name: 'page', files: { '/': '' }, later: {} }`)
    })
  },
}

/**
 * Serves the built app and the kit on two free ports. The kit is a collection of sample pages for tests of single
 * controls.
 */
export default async function serveApp(): Promise<() => Promise<void>> {
  const [app, kit] = await Promise.all([serve('.', process.env.APP_BUILD), serve('kit', process.env.KIT_BUILD)])
  Object.assign(process.env, { APP_URL: app.url, KIT_URL: kit.url })
  return async () => {
    await Promise.all([app.close(), kit.close()])
  }
}

/** Serves an existing build, or builds the app first. */
async function serve(root: string, existingBuild?: string) {
  const temporaryFolder = existingBuild ? undefined : await mkdtemp(join(tmpdir(), 'end_to_end_'))
  const outDir = temporaryFolder ?? join(process.cwd(), existingBuild ?? '')
  if (temporaryFolder) await build({ root, build: { outDir, emptyOutDir: true }, logLevel: 'warn' })
  const server = await preview({
    root,
    plugins: [cacheOnlyPage],
    build: { outDir },
    preview: { port: 0 },
    logLevel: 'warn',
  })
  return {
    url: server.resolvedUrls?.local[0],
    close: async () => {
      await server.close()
      if (temporaryFolder) await rm(temporaryFolder, { recursive: true })
    },
  }
}
