import { endOnSignals, installChromium, installPackages } from './tools.mjs'

installPackages()
installChromium()
endOnSignals()
const { register } = await import('tsx/esm/api')
register()
await import('./take_screens.ts')
