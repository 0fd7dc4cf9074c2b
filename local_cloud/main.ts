import { flagsFamily } from './families/flags'
import { type Family, ok } from './family'
import { Faults } from './faults'
import { serve } from './server'

const cloudPort = Number(process.env.CLOUD_PORT ?? 4401)

const faults = new Faults()
const flags = flagsFamily()

const control: Family = {
  'GET /ping': () => ok(),
  'POST /control/reset': () => {
    faults.reset()
    flags.reset()
    return ok()
  },
}

await serve(cloudPort, faults, [control, faults.family, flags.family])
console.log(`local cloud: http://localhost:${cloudPort}`)
