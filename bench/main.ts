// Prints how the built app does on a slow phone. Every figure comes from a real browser.
import { preview } from 'vite'
import { benchFirstVisit } from './first_visit'
import { startBrowser } from './phone'

const only = process.argv[2] ?? ''
const app = await preview({ preview: { port: 4410 }, logLevel: 'error' })
const bare = await preview({
  configFile: false,
  build: { outDir: '.cache/bare_page' },
  preview: { port: 4411 },
  logLevel: 'error',
})
const browser = await startBrowser()
const benches = {
  first: () => benchFirstVisit(browser, 'http://localhost:4410', 'http://localhost:4411'),
}
for (const [name, bench] of Object.entries(benches)) if (name.startsWith(only)) await bench()
await browser.close()
await Promise.all([app.close(), bare.close()])
process.exit()
