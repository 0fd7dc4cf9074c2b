import { installPackages, ports, start, waitFor } from './tools.mjs'

installPackages()
const cloud = `http://localhost:${ports.cloud}`
start('npx', ['tsx', 'local_cloud/main.ts'], { quiet: true })
start('npx', ['vite', '--logLevel', 'warn'])
await Promise.all([waitFor(`${cloud}/ping`), waitFor(`http://localhost:${ports.app}`)])
const { password, accounts } = await (await fetch(`${cloud}/control/accounts`)).json()
console.log(`
The app is at  http://localhost:${ports.app}  (best at phone size)

Sign in with the password ${password} as
${accounts.map(({ email, about }) => `  ${email.padEnd(20)} ${about}`).join('\n')}

Stop it with Ctrl+C.`)
