import { readFileSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import { defaultClientConditions, type Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { contentSecurityPolicy } from './scripts/content_security_policy.ts'
import { initialChunkGroups } from './scripts/initial_chunks.ts'
import { licenses } from './scripts/licenses.ts'
import { oldBrowsers, oldestBrowsers } from './scripts/old_browsers.ts'
import { preloadHelper } from './scripts/preload_helper.ts'
import { serviceWorkerFiles } from './scripts/service_worker_files.ts'
import { fileNames, versionFolder } from './scripts/version_folder.ts'

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8')) as { version: string }

/** Adds the app's version and build number to the page. */
const appVersion: Plugin = {
  name: 'app-version',
  transformIndexHtml: () => {
    const attrs = { name: 'app-version', content: version, 'data-build': process.env.BUILD_NUMBER ?? '1' }
    return [{ tag: 'meta', attrs, injectTo: 'head' }]
  },
}

export default defineConfig({
  // Only `npm run build` reads the settings for a web host, from the file `.env` and the environment. Otherwise, trying
  // the app with the local cloud would use the real servers, where payments are real.
  envDir: false,
  envPrefix: 'VITE_LOCAL_',
  plugins: [
    react(),
    appVersion,
    oldBrowsers(),
    preloadHelper(),
    licenses(),
    versionFolder(),
    contentSecurityPolicy(),
    serviceWorkerFiles(),
  ],
  // By default, RxJS is loaded in a larger version for much older browsers.
  resolve: { conditions: ['es2015', ...defaultClientConditions] },
  // These packages load files by relative paths, so they can't be prebundled. Vite would also discover a package that
  // only a worker uses while the app is running, and reload the page.
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm', 'zxing-wasm'] },
  // A host name, not an IP address: the screen lock only provides keys to pages with a domain.
  server: { host: 'localhost', port: 4400 },
  preview: { host: 'localhost', port: 4400 },
  build: {
    target: oldestBrowsers,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { output: { ...fileNames, codeSplitting: { groups: initialChunkGroups() } } },
  },
  test: {
    include: ['src/**/*.test.{ts,tsx}', '{local_cloud,scripts}/**/*.test.ts'],
    silent: 'passed-only',
    setupFiles: ['./scripts/test_setup.ts'],
    // For busy machines.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Like the end-to-end tests: `npm test` lists the tests that only passed on retry.
    retry: 1,
    expect: { poll: { timeout: 20_000 } },
  },
})
