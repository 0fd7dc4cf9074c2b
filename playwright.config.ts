import { defineConfig } from '@playwright/test'

/** Journeys through the built app at phone size. They share one local cloud, so they run one after the other. */
export default defineConfig({
  testDir: 'e2e',
  workers: 1,
  timeout: 30_000,
  forbidOnly: Boolean(process.env.CI),
  reporter: [['list'], ['json', { outputFile: '.cache/journeys.json' }]],
  use: {
    baseURL: 'http://localhost:4400',
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    screenshot: 'only-on-failure',
    launchOptions: process.env.CHROMIUM_PATH ? { executablePath: process.env.CHROMIUM_PATH } : {},
  },
  webServer: [
    { command: 'npx tsx local_cloud/main.ts', url: 'http://localhost:4401/ping', reuseExistingServer: !process.env.CI },
    { command: 'npx vite preview', url: 'http://localhost:4400', reuseExistingServer: !process.env.CI },
  ],
})
