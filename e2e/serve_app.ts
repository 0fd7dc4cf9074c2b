import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, preview } from 'vite'

/** Serves the built app to all journeys, on any free port. Builds it first unless that has been done. */
export default async function serveApp(): Promise<() => Promise<void>> {
  const ownFolder = process.env.APP_BUILD ? undefined : await mkdtemp(join(tmpdir(), 'journeys_'))
  const outDir = ownFolder ?? process.env.APP_BUILD
  if (ownFolder) await build({ build: { outDir, emptyOutDir: true }, logLevel: 'warn' })
  const app = await preview({ build: { outDir }, preview: { port: 0 }, logLevel: 'warn' })
  process.env.APP_URL = app.resolvedUrls?.local[0]
  return async () => {
    await app.close()
    if (ownFolder) await rm(ownFolder, { recursive: true })
  }
}
