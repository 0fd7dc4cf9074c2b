import { defineConfig } from '@playwright/test'
import { ports } from './e2e/ports'

const { CHROMIUM_PATH, CI } = process.env
const appUrl = `http://localhost:${ports.app}`
const cloudUrl = `http://localhost:${ports.cloud}`
const buildFolder = `.cache/journeys_${ports.app}`

/** Journeys through the built app at phone size. They share one local cloud, so they run one after the other. */
export default defineConfig({
  testDir: 'e2e',
  workers: 1,
  timeout: 30_000,
  forbidOnly: Boolean(CI),
  reporter: [['list'], ['json', { outputFile: '.cache/journeys.json' }]],
  use: {
    baseURL: appUrl,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    screenshot: 'only-on-failure',
    launchOptions: CHROMIUM_PATH ? { executablePath: CHROMIUM_PATH } : {},
  },
  webServer: [
    {
      command: 'npx tsx local_cloud/main.ts',
      env: { CLOUD_PORT: ports.cloud, MEDIA_PORT: ports.media },
      url: `${cloudUrl}/ping`,
    },
    {
      command: `npx vite build --logLevel warn --outDir ${buildFolder} && npx vite preview --bypass-lock --port ${ports.app} --outDir ${buildFolder}`,
      env: { VITE_LOCAL_CLOUD: cloudUrl, VITE_LOCAL_MEDIA: `http://localhost:${ports.media}` },
      url: appUrl,
      timeout: 180_000,
    },
  ],
})
