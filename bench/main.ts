// Prints how the built app does on a slow phone. Every figure comes from a real browser.
import { preview } from 'vite'
import { startCloud } from '../local_cloud/start_cloud'
import { benchCameras } from './cameras'
import { benchDecode } from './decode'
import { benchFirstVisit } from './first_visit'
import { benchGallery } from './gallery'
import { benchMap } from './map'
import { startBrowser } from './phone'

const only = process.argv[2] ?? ''
const app = await preview({ build: { outDir: '.cache/bench' }, preview: { port: 4410 }, logLevel: 'error' })
const bare = await preview({
  configFile: false,
  build: { outDir: '.cache/bare_page' },
  preview: { port: 4411 },
  logLevel: 'error',
})
const cloud = await startCloud({ cloud: 4412, media: 4413 })
const browser = await startBrowser()
const appUrl = 'http://localhost:4410'
const benches = {
  first: () => benchFirstVisit(browser, appUrl, 'http://localhost:4411'),
  decode: async () => benchDecode(),
  cameras: () => benchCameras(browser, appUrl),
  gallery: () => benchGallery(browser, appUrl),
  map: () => benchMap(browser, 4414, 'http://localhost:4412'),
}
for (const [name, bench] of Object.entries(benches)) if (name.startsWith(only)) await bench()
await browser.close()
cloud.stop()
await Promise.all([app.close(), bare.close()])
process.exit()
