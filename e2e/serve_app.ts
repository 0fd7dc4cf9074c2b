import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, preview } from 'vite'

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
  const server = await preview({ root, build: { outDir }, preview: { port: 0 }, logLevel: 'warn' })
  return {
    url: server.resolvedUrls?.local[0],
    close: async () => {
      await server.close()
      if (ownFolder) await rm(ownFolder, { recursive: true })
    },
  }
}
