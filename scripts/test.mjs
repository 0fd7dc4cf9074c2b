// Everything that must hold before a change lands. What fails is shown, and the rest goes on: one run tells all.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import { endOnSignals, installChromium, installPackages, start } from './tools.mjs'

installPackages()
installChromium()
endOnSignals()
mkdirSync('.cache', { recursive: true })
// Of this run alone: another one may go on beside it.
const folder = mkdtempSync('.cache/test_')
const unitResults = `${folder}/unit.json`
const journeyResults = `${folder}/journeys.json`

const failed = []
process.on('exit', () => {
  if (failed.length === 0) rmSync(folder, { recursive: true, force: true })
})

async function check(name, tool, args, options) {
  const startMs = Date.now()
  const { code, said } = await start(tool, args, options)
  if (code !== 0) failed.push(name)
  if (code !== 0 && said) console.log(`\n${said.trim()}\n`)
  console.log(`  ${code === 0 ? '✓' : '✘'} ${name} (${((Date.now() - startMs) / 1000).toFixed(1)}s)`)
}

const builds = { APP_BUILD: `${folder}/app`, KIT_BUILD: `${folder}/kit` }
const build = (name, root, outDir) =>
  check(name, 'vite', [
    'build',
    root,
    '--bypass-lock',
    '--logLevel',
    'warn',
    '--outDir',
    resolve(outDir),
    '--emptyOutDir',
  ])
await Promise.all([
  build('build', '.', builds.APP_BUILD),
  build('build of the kit', 'kit', builds.KIT_BUILD),
  check('types', 'tsc', ['--noEmit', '-p', '.']),
  check('style', 'biome', ['ci', '--error-on-warnings', '.']),
  check('imports', 'node', ['scripts/check_imports.mjs']),
  check('unit tests', 'vitest', ['run', '--reporter=minimal', '--reporter=json', `--outputFile=${unitResults}`]),
])
if (!failed.some(name => name.startsWith('build'))) {
  await check('older phones', 'tsx', ['scripts/check_abilities.ts', builds.APP_BUILD])
  await check('journeys', 'playwright', ['test', '--reporter=list,json', '--output', `${folder}/journeys`], {
    env: { ...builds, PLAYWRIGHT_JSON_OUTPUT_FILE: journeyResults },
    isShown: true,
  })
}

/** Of a step that fell over before it could say anything, or for another reason than its tests, one thing has failed. */
function count(name, path, read) {
  const hasFailed = failed.includes(name)
  try {
    const { passed, failed } = read(JSON.parse(readFileSync(path, 'utf8')))
    return { passed, failed: Math.max(failed, hasFailed ? 1 : 0) }
  } catch {
    return { passed: 0, failed: hasFailed ? 1 : 0 }
  }
}
const unit = count('unit tests', unitResults, results => ({
  passed: results.numPassedTests,
  failed: results.numFailedTests,
}))
const journeys = count('journeys', journeyResults, ({ stats }) => ({
  passed: stats.expected + stats.flaky,
  failed: stats.unexpected,
}))
const others = failed.filter(name => name !== 'unit tests' && name !== 'journeys')
if (failed.length > 0) {
  console.log(`\nFailed: ${failed.join(', ')}. Pictures of failed journeys are in ${folder}/journeys.`)
}
console.log(`${unit.passed + journeys.passed} passed, ${unit.failed + journeys.failed + others.length} failed`)
process.exit(failed.length === 0 ? 0 : 1)
