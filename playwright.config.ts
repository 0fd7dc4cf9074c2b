import { defineConfig } from '@playwright/test'

// Other ports let a second run go on beside the first; the app must have been built for them.
const { APP_PORT = '4400', CLOUD_PORT = '4401', BUILD_DIR = 'dist', CHROMIUM_PATH, CI } = process.env

/** Journeys through the built app at phone size. They share one local cloud, so they run one after the other. */
export default defineConfig({
  testDir: 'e2e',
  workers: 1,
  timeout: 30_000,
  forbidOnly: Boolean(CI),
  reporter: [['list'], ['json', { outputFile: '.cache/journeys.json' }]],
  use: {
    baseURL: `http://localhost:${APP_PORT}`,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    screenshot: 'only-on-failure',
    launchOptions: CHROMIUM_PATH ? { executablePath: CHROMIUM_PATH } : {},
  },
  webServer: [
    { command: 'npx tsx local_cloud/main.ts', url: `http://localhost:${CLOUD_PORT}/ping`, reuseExistingServer: !CI },
    {
      command: `npx vite preview --bypass-lock --port ${APP_PORT} --outDir ${BUILD_DIR}`,
      url: `http://localhost:${APP_PORT}`,
      reuseExistingServer: !CI,
    },
  ],
})
