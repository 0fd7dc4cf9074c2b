import { findChromium, installPackages, run } from './tools.mjs'

installPackages()
const chromium = findChromium()
const cloud = { VITE_LOCAL_CLOUD: 'http://localhost:4412', VITE_LOCAL_MEDIA: 'http://localhost:4413' }
run('npx', ['vite', 'build', '--outDir', '.cache/bench', '--logLevel', 'error'], cloud)
run('npx', ['vite', 'build', 'bench/bare_page', '--outDir', '../../.cache/bare_page', '--logLevel', 'error'])
run('npx', ['tsx', 'bench/main.ts', ...process.argv.slice(2)], { CHROMIUM_PATH: chromium })
