import { installPackages, ports, start, waitFor } from './tools.mjs'

installPackages()
start('npx', ['tsx', 'local_cloud/main.ts'])
start('npx', ['vite', '--logLevel', 'warn'])
await Promise.all([waitFor(`http://localhost:${ports.cloud}/ping`), waitFor(`http://localhost:${ports.app}`)])
console.log(`
The app is at  http://localhost:${ports.app}  (best at phone size)
Stop it with Ctrl+C.`)
