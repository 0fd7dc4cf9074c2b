import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'
import { chromiumOptions } from './e2e/chromium'

/** Journeys through the built app at phone size. Each worker has a cloud of its own. */
export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/serve_app.ts',
  // They wait more than they work.
  workers: Math.max(6, availableParallelism() + 1),
  fullyParallel: true,
  // For machines with much else to do; a journey that works takes a few seconds.
  timeout: 180_000,
  expect: { timeout: 30_000 },
  // A machine may stall for a moment. What needed the second try is told at the end of `npm test`.
  retries: 1,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    screenshot: 'only-on-failure',
    launchOptions: chromiumOptions,
  },
})
