// Builds the app into `dist/`. With `--local`, settings that are missing point to the local cloud.
import { resolve } from 'node:path'
import { endOnSignals, installPackages } from './tools.mjs'

installPackages()
endOnSignals()
const { register } = await import('tsx/esm/api')
register()
const { build, loadEnv } = await import('vite')
const { getLocalServerUrls: localCloudOf, parseBuildTimeSettings: readSettings } = await import(
  '../src/kernel/build_time_settings.ts'
)

const missing = []
const env = loadEnv('production', process.cwd())
readSettings(env, localCloudOf(env), name => missing.push(name))
if (missing.length > 0 && !process.argv.includes('--local')) {
  console.error(`These settings are missing:

${missing.map(name => `  ${name}`).join('\n')}

Set them in the environment or in a file “.env”; src/kernel/build_time_settings.ts explains each one.
To try the app with the local cloud: npm run build -- --local`)
  process.exit(1)
}
await build({ logLevel: 'error' })
console.log(`The app is in ${resolve('dist')}. To host it, see README.md, “Hosting”.`)
