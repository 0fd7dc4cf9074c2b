// Runs all checks that must pass before a change is merged. A failure doesn't stop the others, so one run shows them
// all.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { relative, resolve } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { endOnSignals, installChromium, installPackages, start } from './tools.mjs'

installPackages()
installChromium()
endOnSignals()
mkdirSync('.cache', { recursive: true })
// Creates a folder for this run only, because another test run may be in progress.
const folder = mkdtempSync('.cache/test_')
const unitResults = `${folder}/unit.json`
const endToEndResults = `${folder}/end_to_end.json`

const failed = []
process.on('exit', () => {
  if (failed.length === 0) rmSync(folder, { recursive: true, force: true })
})

async function check(name, tool, args, options) {
  const startMs = Date.now()
  const { code, output } = await start(tool, args, options)
  if (code !== 0) failed.push(name)
  if (code !== 0 && output) console.log(`\n${output.trim()}\n`)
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
  await check('browser support', 'tsx', ['scripts/check_browser_support.ts', builds.APP_BUILD])
  await check('end-to-end tests', 'playwright', ['test', '--reporter=list,json', '--output', `${folder}/end_to_end`], {
    env: { ...builds, PLAYWRIGHT_JSON_OUTPUT_FILE: endToEndResults },
    isShown: true,
  })
}

/**
 * Reads the results of a step's tests. If the step failed although no test did, for example because it crashed, this
 * counts as one failed test.
 */
function readTests(step, path, read) {
  let tests = []
  try {
    tests = read(JSON.parse(readFileSync(path, 'utf8')))
  } catch {}
  const failures = tests.filter(({ result }) => result === 'failed')
  return { tests, passed: tests.length - failures.length, failed: failures.length || (failed.includes(step) ? 1 : 0) }
}

const resultOfUnit = ({ status, failureMessages }) =>
  status === 'failed' ? 'failed' : failureMessages.length > 0 ? 'retried' : 'passed'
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

const endToEndStatuses = { expected: 'passed', unexpected: 'failed', flaky: 'retried' }
const specsOf = ({ suites = [], specs = [] }) => [...specs, ...suites.flatMap(specsOf)]
const endToEnd = readTests('end-to-end tests', endToEndResults, report =>
  specsOf(report).flatMap(({ file, title, tests }) =>
    tests
      .filter(({ status }) => status in endToEndStatuses)
      .map(({ status, results }) => ({
        name: `e2e/${file} › ${title}`,
        result: endToEndStatuses[status],
        error: results[0]?.error?.message,
      })),
  ),
)

// Failures come last, so that they're still visible when long output is cut off.
for (const { name, result, error = '' } of [...unit.tests, ...endToEnd.tests]) {
  if (result === 'passed') continue
  const lines = stripVTControlCharacters(error).trim().split('\n').slice(0, 12)
  console.log(`\n${result === 'failed' ? '✘' : 'Passed only on retry:'} ${name}\n    ${lines.join('\n    ')}`)
}
const others = failed.filter(name => name !== 'unit tests' && name !== 'end-to-end tests')
if (failed.length > 0) {
  console.log(`\nFailed: ${failed.join(', ')}. Screenshots of failed end-to-end tests are in ${folder}/end_to_end.`)
}
console.log(`${unit.passed + endToEnd.passed} passed, ${unit.failed + endToEnd.failed + others.length} failed`)
process.exit(failed.length === 0 ? 0 : 1)
