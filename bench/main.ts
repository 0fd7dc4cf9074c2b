// Prints how the built app feels on an old phone. Every figure comes from a real browser.
import { mkdtempSync, rmSync } from 'node:fs'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { startCloud } from '../local_cloud/start_cloud'
import { benchCameras } from './cameras'
import { benchDecode } from './decode'
import { benchFirstVisit } from './first_visit'
import { benchGallery } from './gallery'
import { serveFolder } from './host'
import { benchMap } from './map'
import { startBrowser } from './phone'
import { benchPhoto } from './photo'
import { benchStation } from './station'

const benches = {
  first: benchFirstVisit,
  decode: benchDecode,
  cameras: benchCameras,
  gallery: benchGallery,
  photo: benchPhoto,
  map: benchMap,
  station: benchStation,
}

/** Builds a page and serves it. */
async function open(root: string) {
  const outDir = mkdtempSync(join(tmpdir(), 'bench_'))
  process.on('exit', () => rmSync(outDir, { recursive: true }))
  await build({ root, build: { outDir, emptyOutDir: true }, logLevel: 'error' })
  return serveFolder(outDir)
}

const isBusy = (loadavg()[0] ?? 0) > availableParallelism() / 2
const only = process.argv[2] ?? ''
const chosen = Object.entries(benches).filter(([name]) => name.startsWith(only))
if (chosen.length === 0) throw new Error(`There is no part “${only}”, only ${Object.keys(benches).join(', ')}`)
const [cloud, app, decodePage, kit] = await Promise.all([
  startCloud(),
  open('.'),
  open('bench/decode_page'),
  open('kit'),
])
const browser = await startBrowser()
console.log('Processor slowed 4 times. Slow line: 300 ms latency, 200 KB/s. Of several rounds the middle one.')
for (const [, bench] of chosen) await bench({ browser, cloud, app, decodePage, kit })
if (isBusy) console.log('\nThis machine has much else to do: on a quiet one the times are shorter.')
await browser.close()
process.exit()
