// Builds the app into `dist/`. With `--local`, ignores the settings for a web host, and the app uses the local cloud.
// With `--source-maps`, also writes to `source_maps/` what the error tracking service needs to show the source code.
import { appendFileSync, copyFileSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { endOnSignals, installPackages } from './tools.mjs'

installPackages()
endOnSignals()
const { register } = await import('tsx/esm/api')
register()
const { build, loadEnv } = await import('vite')
const { findSettingProblems } = await import('./check_settings.ts')

const isLocal = process.argv.includes('--local')
const settings = isLocal ? {} : loadEnv('production', process.cwd(), ['VITE_', 'BUILD_NUMBER'])
const problems = isLocal ? [] : findSettingProblems(settings)
if (problems.length > 0) {
  console.error(`${problems.join('\n')}

Set them in the environment or in a file “.env”; SERVICES.md explains them.
To try the app with the local cloud: npm run build -- --local`)
  process.exit(1)
}
// `vite.config.ts` only reads it from the environment.
if (settings.BUILD_NUMBER) process.env.BUILD_NUMBER = settings.BUILD_NUMBER
const hasSourceMaps = process.argv.includes('--source-maps')
await build({
  logLevel: 'error',
  ...(isLocal ? {} : { envDir: process.cwd(), envPrefix: 'VITE_' }),
  build: { sourcemap: hasSourceMaps && 'hidden' },
})
console.log(`The app is in ${resolve('dist')}. To host it, see SERVICES.md.`)

if (hasSourceMaps) {
  rmSync('source_maps', { recursive: true, force: true })
  for (const map of readdirSync('dist', { recursive: true }).filter(name => name.endsWith('.map'))) {
    const target = join('source_maps', map)
    mkdirSync(dirname(target), { recursive: true })
    // The maps contain the source code, so they don't belong on the web host.
    renameSync(join('dist', map), target)
    // The service finds the map of a script by the script's last line.
    const script = map.slice(0, -'.map'.length)
    copyFileSync(join('dist', script), join('source_maps', script))
    appendFileSync(join('source_maps', script), `\n//# sourceMappingURL=${basename(map)}\n`)
  }
  console.log(`Its source maps are in ${resolve('source_maps')}.`)
}
