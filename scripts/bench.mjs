import { findChromium, installPackages, run } from './tools.mjs'

installPackages()
const chromium = findChromium()
run('npx', ['vite', 'build', '--logLevel', 'error'])
run('npx', ['vite', 'build', 'bench/bare_page', '--outDir', '../../.cache/bare_page', '--logLevel', 'error'])
run('npx', ['tsx', 'bench/main.ts', ...process.argv.slice(2)], { CHROMIUM_PATH: chromium })
