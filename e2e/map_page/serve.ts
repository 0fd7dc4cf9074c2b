import react from '@vitejs/plugin-react'
import { build, preview } from 'vite'

/** Builds the page that holds nothing but a map, and shows it at an address of its own. */
export async function serveMapPage(port: number, cloudUrl: string) {
  const outDir = `../../.cache/map_page_${port}`
  const root = 'e2e/map_page'
  await build({
    configFile: false,
    root,
    base: './',
    logLevel: 'error',
    plugins: [react()],
    define: { 'import.meta.env.VITE_LOCAL_CLOUD': JSON.stringify(cloudUrl) },
    build: { outDir, emptyOutDir: true, target: 'es2022', chunkSizeWarningLimit: 3000 },
  })
  const server = await preview({ configFile: false, root, build: { outDir }, preview: { port }, logLevel: 'error' })
  return { url: `http://localhost:${port}`, close: () => server.close() }
}
