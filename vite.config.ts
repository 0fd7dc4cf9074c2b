import { readFileSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { appFiles } from './scripts/app_files.ts'
import { bringCode } from './scripts/bring_code.ts'
import { firstFilesGroups } from './scripts/first_visit.ts'
import { licenses } from './scripts/licenses.ts'
import { olderPhones, oldestBrowsers } from './scripts/older_phones.ts'
import { pagePolicy } from './scripts/page_policy.ts'
import { fileNames, versionFolder } from './scripts/version_folder.ts'

const { version } = JSON.parse(readFileSync(new URL('package.json', import.meta.url), 'utf8')) as { version: string }

/** The page tells which app it is. */
const appVersion: Plugin = {
  name: 'app-version',
  transformIndexHtml: () => {
    const attrs = { name: 'app-version', content: version, 'data-build': process.env.BUILD_NUMBER ?? '1' }
    return [{ tag: 'meta', attrs, injectTo: 'head' }]
  },
}

export default defineConfig({
  plugins: [react(), appVersion, olderPhones(), bringCode(), licenses(), versionFolder(), pagePolicy(), appFiles()],
  // They find their files beside themselves. One that a worker alone uses would be found only while the app runs, and
  // then the page loads anew in the user's hands.
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm', 'zxing-wasm'] },
  // By its name: keys of the phone's lock aren't given to a bare address.
  server: { host: 'localhost', port: 4400 },
  preview: { host: 'localhost', port: 4400 },
  build: {
    target: oldestBrowsers,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { output: { ...fileNames, codeSplitting: { groups: firstFilesGroups() } } },
  },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'local_cloud/**/*.test.ts'],
    silent: 'passed-only',
    setupFiles: ['./scripts/test_setup.ts'],
    // For machines with much else to do.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // As for the journeys: told at the end of `npm test`.
    retry: 1,
    expect: { poll: { timeout: 20_000 } },
  },
})
