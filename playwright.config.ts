import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'
import { chromiumOptions } from './e2e/chromium'

/** End-to-end tests of the built app at phone size. Each worker has its own local cloud. */
export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/serve_app.ts',
  // More workers than processors, since the tests mostly wait.
  workers: Math.max(6, availableParallelism() + 1),
  fullyParallel: true,
  // For busy machines. A test that passes usually takes a few seconds.
  timeout: 180_000,
  expect: { timeout: 30_000 },
  // A busy machine may stall for a moment. `npm test` lists the tests that only passed on retry.
  retries: 1,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    // The time zone of most cameras in the local cloud, so that days begin at the same time for them and the phone.
    timezoneId: 'America/Chicago',
    screenshot: 'only-on-failure',
    launchOptions: chromiumOptions,
  },
})
