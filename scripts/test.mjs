// Everything that must hold before a change lands. What fails is shown, and the rest goes on: one run tells all.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { relative, resolve } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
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
function readTests(step, path, read) {
  let tests = []
  try {
    tests = read(JSON.parse(readFileSync(path, 'utf8')))
  } catch {}
  const failures = tests.filter(({ result }) => result === 'failed')
  return { tests, passed: tests.length - failures.length, failed: failures.length || (failed.includes(step) ? 1 : 0) }
}

const resultOfUnit = ({ status, failureMessages }) =>
  status === 'failed' ? 'failed' : failureMessages.length > 0 ? 'second try' : 'passed'
const unit = readTests('unit tests', unitResults, ({ testResults }) =>
  testResults.flatMap(({ name, assertionResults }) =>
    assertionResults
      .filter(({ status }) => status === 'passed' || status === 'failed')
      .map(each => ({
        name: `${relative('.', name)} › ${each.fullName}`,
        result: resultOfUnit(each),
        error: each.failureMessages[0],
      })),
  ),
)

const resultsOfJourneys = { expected: 'passed', unexpected: 'failed', flaky: 'second try' }
const specsOf = ({ suites = [], specs = [] }) => [...specs, ...suites.flatMap(specsOf)]
const journeys = readTests('journeys', journeyResults, report =>
  specsOf(report).flatMap(({ file, title, tests }) =>
    tests
      .filter(({ status }) => status in resultsOfJourneys)
      .map(({ status, results }) => ({
        name: `e2e/${file} › ${title}`,
        result: resultsOfJourneys[status],
        error: results[0]?.error?.message,
      })),
  ),
)

// Last of all, where it is still read when the rest has been cut off.
for (const { name, result, error = '' } of [...unit.tests, ...journeys.tests]) {
  if (result === 'passed') continue
  const lines = stripVTControlCharacters(error).trim().split('\n').slice(0, 12)
  console.log(
    `\n${result === 'failed' ? '✘' : 'Passed only with the second try:'} ${name}\n    ${lines.join('\n    ')}`,
  )
}
const others = failed.filter(name => name !== 'unit tests' && name !== 'journeys')
if (failed.length > 0) {
  console.log(`\nFailed: ${failed.join(', ')}. Pictures of failed journeys are in ${folder}/journeys.`)
}
console.log(`${unit.passed + journeys.passed} passed, ${unit.failed + journeys.failed + others.length} failed`)
process.exit(failed.length === 0 ? 0 : 1)
