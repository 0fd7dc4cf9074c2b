// Starts the app with the local cloud for trying it by hand. Both run in this process, so that they end together.
import { existsSync } from 'node:fs'
import { endOnSignals, installPackages } from './tools.mjs'

installPackages()
endOnSignals()
const { register } = await import('tsx/esm/api')
register()
const { accounts, password } = await import('../local_cloud/accounts.ts')
const { newDevices } = await import('../local_cloud/world/new_devices.ts')
const { startCloud } = await import('../local_cloud/start_cloud.ts')
const { createServer } = await import('vite')

const defaultPort = 4401

/** Uses the default ports, or the next free ones. */
async function startCloudFrom(port) {
  try {
    return await startCloud({ cloud: port, media: port + 1 })
  } catch (error) {
    if (error.code !== 'EADDRINUSE') throw error
    return startCloudFrom(port + 2)
  }
}

const { url, mediaUrl } = await startCloudFrom(defaultPort)
process.env.VITE_LOCAL_CLOUD = url
process.env.VITE_LOCAL_MEDIA = mediaUrl
const { port } = new URL(url)
const app = await createServer({
  logLevel: 'warn',
  // Two development servers with the same cache would delete each other's prebundled packages.
  cacheDir: port === String(defaultPort) ? undefined : `node_modules/.vite/${port}`,
})
await app.listen()
const [address] = app.resolvedUrls.local
// The local cloud's form for payment cards only accepts messages from this URL.
process.env.APP_URL = address

console.log(`
The app          ${address}  (best at phone size)${existsSync('kit/index.html') ? `\nIts controls     ${address}kit/` : ''}
The local cloud  ${url}

Sign in with the password ${password} as
${Object.values(accounts)
  .map(({ email, about }) => `  ${email.padEnd(20)} ${about}`)
  .join('\n')}

Devices to add, with their codes at ${url}/new-devices
${newDevices
  .filter(({ refusal }) => !refusal)
  .map(({ imei, about }) => `  ${imei.padEnd(20)} ${about}`)
  .join('\n')}

Stop it with Ctrl+C.`)
