import { accounts, password } from './accounts'
import { startCloud } from './start_cloud'

const { url, mediaUrl } = await startCloud({
  cloud: Number(process.env.CLOUD_PORT ?? 4401),
  media: Number(process.env.MEDIA_PORT ?? 4402),
})
console.log(`local cloud: ${url}, media: ${mediaUrl}. Sign in with the password ${password} as`)
for (const { email, about } of Object.values(accounts)) console.log(`  ${email.padEnd(20)} ${about}`)
